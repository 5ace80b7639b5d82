/*
 * Writes PNG files in two ways. write() compresses the whole picture in memory and stores it as
 * one IDAT chunk, while writeRgb() filters and compresses row by row and stores the output in as
 * many chunks as it takes. Both go through File, which puts the signature and IHDR first and IEND
 * last. Both check the buffer size before File is made, since making it empties whatever the path
 * held.
 */
#include "data/art/png.h"

#include "base/files.h"

#include <fstream>
#include <stdexcept>
#include <zlib.h>

namespace vh::png {

namespace {

constexpr std::uint8_t signature[8] = {137, 'P', 'N', 'G', 13, 10, 26, 10};
constexpr std::size_t batchBytes = 1 << 20;  // the largest chunk of a streamed picture

// The values are the colour types that PNG defines for IHDR.
enum class ColorType : std::uint8_t { Rgb = 2, Rgba = 6 };

// Most significant byte first, as PNG stores its numbers: 258 becomes 0, 0, 1, 2.
void be32(Bytes& bytes, std::uint32_t value) {
    for (int shift = 24; shift >= 0; shift -= 8) bytes.push_back(static_cast<std::uint8_t>(value >> shift));
}

// A picture on its way to disk. Whoever does not reach close() leaves no file.
class File {
  public:
    File(const std::filesystem::path& file, std::int32_t width, std::int32_t height, ColorType type)
        : path(file), out(file, std::ios::binary | std::ios::trunc) {
        if (!out) throw std::runtime_error("cannot open " + utf8(path));
        put(signature);
        Bytes header;
        be32(header, static_cast<std::uint32_t>(width));
        be32(header, static_cast<std::uint32_t>(height));
        // Eight bits a channel and the colour type, then the only compression and filter methods
        // PNG defines, and no interlacing.
        header.insert(header.end(), {8, static_cast<std::uint8_t>(type), 0, 0, 0});
        chunk("IHDR", header);
    }
    File(const File&) = delete;
    File& operator=(const File&) = delete;
    ~File() {
        if (closed) return;
        // Windows does not delete a file that is still open. The error code keeps remove() from
        // throwing out of a destructor that may run during another exception.
        out.close();
        std::error_code ignored;
        std::filesystem::remove(path, ignored);
    }

    void chunk(std::string_view type, ByteView data) {
        Bytes length, check;
        // The length counts the data alone, but the checksum covers the type as well.
        be32(length, static_cast<std::uint32_t>(data.size()));
        uLong crc = crc32(0, viewOf(type).data(), static_cast<uInt>(type.size()));
        // For a null pointer crc32 returns its starting value and forgets the type, so empty data
        // as in IEND must not reach it.
        if (!data.empty()) crc = crc32(crc, data.data(), static_cast<uInt>(data.size()));
        be32(check, static_cast<std::uint32_t>(crc));
        put(length), put(viewOf(type)), put(data), put(check);
    }

    // A small picture reaches the disk only here, so a full disk shows here too.
    void close() {
        chunk("IEND", {});
        out.close();
        // put() checks nothing, but a failed stream stays failed, so one test after the flush
        // covers each write before it. A throw here leaves `closed` false, and the destructor
        // removes the file.
        if (!out) throw std::runtime_error("write failed: " + utf8(path));
        closed = true;
    }

  private:
    void put(ByteView bytes) {
        out.write(reinterpret_cast<const char*>(bytes.data()), static_cast<std::streamsize>(bytes.size()));
    }

    std::filesystem::path path;
    std::ofstream out;
    bool closed = false;
};

struct Deflater {
    z_stream stream{};
    Deflater() {
        if (deflateInit(&stream, 6) != Z_OK) throw std::runtime_error("png::writeRgb: zlib init failed");
    }
    // The state inside zlib points back to its z_stream, and a copy would end that state twice.
    Deflater(const Deflater&) = delete;
    Deflater& operator=(const Deflater&) = delete;
    ~Deflater() { deflateEnd(&stream); }

    // Takes all of `input` and writes what the compressor gives back for it, in chunks.
    void feed(ByteView input, int flush, File& file, Bytes& batch) {
        // zlib declares its input as non-const but does not write to it.
        stream.next_in = const_cast<Bytef*>(input.data());
        stream.avail_in = static_cast<uInt>(input.size());
        do {
            stream.next_out = batch.data();
            stream.avail_out = static_cast<uInt>(batch.size());
            // When the output ends exactly with the batch, one more call finds nothing to do and
            // returns Z_BUF_ERROR. That is harmless, so only Z_STREAM_ERROR counts.
            if (deflate(&stream, flush) == Z_STREAM_ERROR)
                throw std::runtime_error("png::writeRgb: zlib failed");
            const std::size_t produced = batch.size() - stream.avail_out;
            // zlib holds back small input, so many rows produce nothing yet and get no chunk.
            if (produced > 0) file.chunk("IDAT", ByteView(batch).first(produced));
        } while (stream.avail_out == 0);
    }
};

bool holds(ByteView pixels, std::int32_t width, std::int32_t height, std::uint64_t channels) {
    // The signs are tested first because a negative side would turn into a huge unsigned one. With
    // four channels the product of two positive sides still fits 64 bits.
    return width > 0 && height > 0 &&
           pixels.size() == static_cast<std::uint64_t>(width) * static_cast<std::uint64_t>(height) * channels;
}

}  // namespace

void write(const std::filesystem::path& file, std::int32_t width, std::int32_t height, ByteView rgba) {
    if (!holds(rgba, width, height, 4)) throw std::runtime_error("png::write: buffer size mismatch");

    const std::size_t rowBytes = static_cast<std::size_t>(width) * 4;
    Bytes rows;
    // One more byte a row for the filter type: a picture of 2 x 2 grows from 16 to 18 bytes.
    rows.reserve(rgba.size() + static_cast<std::size_t>(height));
    for (std::size_t at = 0; at < rgba.size(); at += rowBytes) {
        rows.push_back(0);  // no filter
        rows.insert(rows.end(), rgba.data() + at, rgba.data() + at + rowBytes);
    }

    uLongf size = compressBound(static_cast<uLong>(rows.size()));
    Bytes packed(size);
    // `size` goes in as the room available and comes out as the bytes used.
    if (compress2(packed.data(), &size, rows.data(), static_cast<uLong>(rows.size()), 9) != Z_OK)
        throw std::runtime_error("png::write: zlib compress failed");
    packed.resize(size);

    // Opened only now, so a failed compression leaves an older file at this path untouched.
    File out(file, width, height, ColorType::Rgba);
    out.chunk("IDAT", packed);
    out.close();
}

void writeRgb(const std::filesystem::path& file, std::int32_t width, std::int32_t height, ByteView rgb) {
    if (!holds(rgb, width, height, 3)) throw std::runtime_error("png::writeRgb: buffer size mismatch");

    File out(file, width, height, ColorType::Rgb);
    Deflater deflater;
    Bytes batch(batchBytes);
    const std::size_t rowBytes = static_cast<std::size_t>(width) * 3;
    Bytes row(1 + rowBytes);
    row[0] = 1;  // each byte less the one a pixel before it
    for (std::size_t at = 0; at < rgb.size(); at += rowBytes) {
        const ByteView source = rgb.subspan(at, rowBytes);
        // The first pixel has no left neighbour and is stored as it is. Differences wrap at 256: a
        // 5 after a 10 becomes 251.
        for (std::size_t i = 0; i < rowBytes; ++i)
            row[1 + i] = static_cast<std::uint8_t>(source[i] - (i < 3 ? 0 : source[i - 3]));
        deflater.feed(row, Z_NO_FLUSH, out, batch);
    }
    // Drains what the compressor still holds, and so must come before close() writes IEND.
    deflater.feed({}, Z_FINISH, out, batch);
    out.close();
}

}  // namespace vh::png
