/*
 * Makes one chunk from a piece of data, behind a header that says what was done to it. The payload
 * is packed by the chosen method, stored if that does not shrink it, and only then scrambled if
 * asked. The LZ77 packer finds repeats through chains of earlier places whose next two bytes share
 * a hash.
 */
#include "demo/writers/compression.h"

#include "demo/writers/writers.h"

#include <array>
#include <stdexcept>
#include <zlib.h>

namespace vh::demo {
namespace {

// Literals and references of 2 to 17 bytes into a window of 4096, eight to a flag byte. The window's first
// byte is slot 1, because a reference to slot 0 ends the data.
Bytes lz77(ByteView in) {
    constexpr std::size_t window = 4096, longest = 17;
    constexpr int tries = 32;  // earlier places looked at for each byte
    std::array<std::int64_t, 4096> newest;
    newest.fill(-1);
    std::vector<std::int64_t> older(in.size(), -1);
    const auto hash = [&](std::size_t at) { return (in[at] << 4 ^ in[at + 1]) & 4095; };
    const auto remember = [&](std::size_t at) {
        if (at + 1 >= in.size()) return;
        older[at] = newest[hash(at)];
        newest[hash(at)] = static_cast<std::int64_t>(at);
    };

    Bytes out;
    std::size_t flags = 0;
    int bit = 8;
    // Each group of eight items gets its flag byte in front, filled from the lowest bit as they
    // arrive.
    const auto item = [&](bool reference) {
        if (bit == 8) {
            flags = out.size();
            out.push_back(0);
            bit = 0;
        }
        out[flags] = static_cast<std::uint8_t>(out[flags] | reference << bit++);
    };

    for (std::size_t at = 0; at < in.size();) {
        std::size_t best = 0, from = 0;
        std::int64_t place = at + 1 < in.size() ? newest[hash(at)] : -1;
        for (int i = 0; i < tries && place >= 0 && at - place < window; ++i, place = older[place]) {
            // Place 4095, for one, would fall on slot 0 and read as the end.
            if ((place + 1) % window == 0) continue;
            std::size_t length = 0;
            // A match may run past `at` into what it repeats itself: one literal and a reference
            // of 3 make four equal bytes.
            while (length < longest && at + length < in.size() && in[place + length] == in[at + length])
                ++length;
            if (length > best) best = length, from = place;
        }
        if (best < 2) {
            item(false);
            out.push_back(in[at]);
            best = 1;
        } else {
            item(true);
            // A match of 5 bytes at place 0 gives slot 1 and 5 - 2 = 3, the word 0x13.
            const std::size_t word = (from + 1) % window << 4 | (best - 2);
            out.push_back(static_cast<std::uint8_t>(word));
            out.push_back(static_cast<std::uint8_t>(word >> 8));
        }
        // Bytes inside a match are remembered too, so that later matches can start there.
        for (std::size_t i = 0; i < best; ++i) remember(at + i);
        at += best;
    }
    item(true);
    out.insert(out.end(), 2, 0);
    return out;
}

Bytes zlib(ByteView in) {
    // The installation is written far more often than it is stored, and a third more on the disk costs
    // nobody.
    uLongf size = compressBound(in.size());
    // The bound is the worst case; compress2 then puts the true length in `size`.
    Bytes out(size);
    if (compress2(out.data(), &size, in.data(), in.size(), Z_BEST_SPEED) != Z_OK)
        throw std::runtime_error("zlib could not pack a chunk");
    out.resize(size);
    return out;
}

}  // namespace

Bytes packChunk(ByteView bytes, Method method, bool scrambled) {
    Bytes payload = method == Method::Lz77 ? lz77(bytes) : method == Method::Zlib ? zlib(bytes) : Bytes();
    // Empty input and payloads of equal size end up stored as well.
    if (payload.empty() || payload.size() >= bytes.size()) {
        method = Method::Stored;
        payload.assign(bytes.begin(), bytes.end());
    }
    // Keeps the length, so the choice above still holds. Byte 3 with value 0x41 becomes (0x41 ^ 3)
    // + 3 = 0x45; a reader subtracts first.
    if (scrambled)
        for (std::size_t i = 0; i < payload.size(); ++i)
            payload[i] = static_cast<std::uint8_t>((payload[i] ^ i) + i);

    Writer out;
    out.text("SQSH");
    out.u8(2);
    out.u8(static_cast<int>(method));
    out.u8(scrambled);
    out.u32(payload.size());
    out.u32(bytes.size());
    out.u32(0);
    out.add(payload);
    return std::move(out.bytes);
}

}  // namespace vh::demo
