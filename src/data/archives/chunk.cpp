#include "data/archives/chunk.h"

#include <algorithm>
#include <cstring>
#include <stdexcept>
#include <string>
#include <zlib.h>

namespace vh::hpi {

namespace {

enum Method : std::uint8_t { Stored, Lz77, Zlib };
constexpr const char* sizeMismatch = "LZ77 size mismatch";

std::uint64_t mostUnpacked(const ChunkHeader& header) {
    switch (header.method) {
        case Stored:
            return header.packedSize;
        case Lz77:
            return 9 * std::uint64_t{header.packedSize} + 18;
        default:
            return 1032 * std::uint64_t{header.packedSize} + 64;
    }
}

void inflateInto(ByteView payload, std::span<std::uint8_t> out) {
    uLongf produced = static_cast<uLongf>(out.size());
    const int code = uncompress(out.data(), &produced, payload.data(), static_cast<uLong>(payload.size()));
    if (code != Z_OK || produced != out.size())
        throw std::runtime_error("zlib uncompress failed (rc=" + std::to_string(code) + ")");
}

// References name places in a ring of 4,096 bytes, which begins as zeros and is written from place 1 on. It
// always holds the end of the output, so the bytes are taken from there. Returns how many bytes came out.
std::size_t unpackLz77(ByteView payload, std::span<std::uint8_t> out) {
    constexpr std::size_t ring = 4096;
    const std::uint8_t* in = payload.data();
    const std::uint8_t* const end = in + payload.size();
    std::size_t done = 0;
    while (in != end) {
        unsigned flags = *in++;
        for (int bit = 0; bit < 8; ++bit, flags >>= 1) {
            if ((flags & 1) == 0) {
                if (in == end) return done;
                if (done == out.size()) throw std::runtime_error(sizeMismatch);
                out[done++] = *in++;
                continue;
            }
            if (end - in < 2) return done;
            const unsigned word = in[0] | static_cast<unsigned>(in[1]) << 8;
            in += 2;
            const std::size_t place = word >> 4;
            if (place == 0) return done;
            std::size_t count = (word & 15) + 2;
            if (count > out.size() - done) throw std::runtime_error(sizeMismatch);
            const std::size_t back = (done - place) % ring + 1;
            for (; done < back && count > 0; --count) out[done++] = 0;
            for (; count > 0; --count, ++done) out[done] = out[done - back];
        }
    }
    return done;
}

}  // namespace

ChunkHeader readChunkHeader(std::span<const std::uint8_t, ChunkHeader::length> bytes, std::uint64_t offset,
                            std::uint64_t room, std::uint64_t limit) {
    if (std::memcmp(bytes.data(), "SQSH", 4) != 0)
        throw std::runtime_error("expected SQSH chunk at offset " + std::to_string(offset));
    ChunkHeader header;
    header.method = bytes[5];
    header.scrambled = bytes[6] != 0;
    header.packedSize = u32At(bytes, 7);
    header.unpackedSize = header.method == Stored ? header.packedSize : u32At(bytes, 11);
    if (header.packedSize > room) throw std::runtime_error("SQSH chunk overruns archive");
    if (header.method > Zlib)
        throw std::runtime_error("unsupported SQSH compression method " + std::to_string(header.method));
    if (header.unpackedSize > std::min(limit, mostUnpacked(header)))
        throw std::runtime_error("SQSH chunk claims an impossible size");
    return header;
}

void unpackChunk(const ChunkHeader& header, std::span<std::uint8_t> payload, Bytes& out) {
    if (header.scrambled)
        for (std::size_t i = 0; i < payload.size(); ++i)
            payload[i] = static_cast<std::uint8_t>((payload[i] - i) ^ i);
    const std::size_t start = out.size();
    if (header.method == Stored) {
        out.insert(out.end(), payload.begin(), payload.end());
        return;
    }
    out.resize(start + header.unpackedSize);
    const std::span<std::uint8_t> place = std::span(out).subspan(start);
    if (header.method == Zlib) inflateInto(payload, place);
    else if (unpackLz77(payload, place) != place.size()) throw std::runtime_error(sizeMismatch);
}

}  // namespace vh::hpi
