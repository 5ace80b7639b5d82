/*
 * Decodes GAF files into sequences of frames with four bytes a pixel, or walks them without a
 * palette to check them and learn their layout. decode() reads the entry table and passes each
 * wanted entry to a Decoder, which reads frame headers, draws raw or run-length data through a Pen
 * and lays the parts of composed frames onto one canvas. One Decoder serves the whole file because
 * its budget of memory and work spans all sequences. A damaged sequence is dropped and the others
 * kept, unless none is left or the budget is exceeded. decodedSize() estimates the result from
 * headers alone.
 */
#include "data/art/gaf.h"

#include "base/files.h"
#include "base/report.h"
#include "platform/large_results.h"

#include <algorithm>
#include <cstring>
#include <optional>

namespace vh::gaf {
namespace {

struct Header {
    std::uint16_t width, height;
    std::int16_t xOffset, yOffset;
    std::uint8_t transparent, encoding, parts, auxByte;
    std::uint32_t data;  // of a composed frame: the offsets of its parts
};

// The one fault that costs the whole file. After any other the rest of it is still good.
struct TooLarge : std::runtime_error {
    TooLarge() : std::runtime_error("GAF decodes too large") {}
};

// Writes the runs of one row. What lies beyond its end is dropped, so a row of width 0 checks the codes and
// draws nothing.
struct Pen {
    // The row must have room for 4 * width bytes, and `inks` must outlive the pen, which holds a
    // reference.
    std::uint8_t* row;
    std::size_t width;
    const std::array<Color, 256>& inks;
    std::size_t x = 0;

    void skip(std::size_t count) { x += count; }
    void repeat(std::uint8_t index, std::size_t count) {
        // With width 10 and x at 8, a run of 5 draws columns 8 and 9 and leaves x at 13. From then
        // on `end` is below x, so later runs draw nothing.
        const std::size_t end = std::min(x + count, width);
        for (std::size_t i = x; i < end; ++i) std::memcpy(row + 4 * i, &inks[index], 4);
        x += count;
    }
    void copy(ByteView indexes) {
        const std::size_t end = std::min(x + indexes.size(), width);
        for (std::size_t i = x; i < end; ++i) std::memcpy(row + 4 * i, &inks[indexes[i - x]], 4);
        x += indexes.size();
    }
};

void drawRuns(ByteView codes, Pen pen) {
    const auto take = [&codes](std::size_t count) {
        // A run that asks for more bytes than its row has left is damage; without this check it
        // would read on into the next row.
        if (count > codes.size()) throw std::runtime_error("RLE run past its scanline");
        const ByteView taken = codes.first(count);
        codes = codes.subspan(count);
        return taken;
    };
    while (!codes.empty()) {
        const std::uint8_t code = take(1)[0];
        // The low bits choose the kind of run. Code 11 has bit 0 set and skips 11 >> 1 = 5 pixels.
        // Code 14 has only bit 1 of the two and repeats the next byte (14 >> 2) + 1 = 4 times.
        // Code 8 has neither and copies the next (8 >> 2) + 1 = 3 bytes.
        const std::size_t count = (code >> 2) + std::size_t{1};
        if (code & 1) pen.skip(code >> 1);
        else if (code & 2) pen.repeat(take(1)[0], count);
        else pen.copy(take(count));
    }
}

void keyOut(Bytes& pixels, Color key) {
    // The colour is compared, not the index, so pixels of another index with the same colour are
    // cleared as well. Only alpha changes.
    for (std::size_t i = 0; i < pixels.size(); i += 4)
        if (pixels[i] == key.red && pixels[i + 1] == key.green && pixels[i + 2] == key.blue)
            pixels[i + 3] = 0;
}

class Decoder {
  public:
    // Without a palette every check is made and no pixel.
    Decoder(ByteView file, const Palette* palette, int keyIndex) : bytes(file), draws(palette != nullptr) {
        if (!draws) return;
        inks = palette->colors;
        // A negative index leaves `key` empty, which turns keying off. Any other must be below
        // 256, the size of the table.
        if (keyIndex >= 0) key = inks[static_cast<std::size_t>(keyIndex)];
        // Full alpha in every ink lets lay() tell drawn pixels from transparent ones by alpha
        // alone.
        for (Color& ink : inks) ink.alpha = 255;
    }

    std::string nameOf(std::uint64_t entry) const {
        need(bytes, entry, 40, "entry header");
        return textAt(bytes, entry + 8, 32);
    }

    Sequence sequence(std::uint64_t entry) {
        // nameOf() checks the 40 bytes of the entry header, so it must run before the flag and the
        // frame count are read. Initialisers in braces run in the order written.
        Sequence sequence{.name = nameOf(entry), .frames = {}, .entryFlag = bytes[entry + 2]};
        const std::uint64_t frames = u16At(bytes, entry);
        need(bytes, entry + 40, 8 * frames, "frame pointers");
        for (std::uint64_t at = entry + 40; at < entry + 40 + 8 * frames; at += 8) {
            Frame& decoded = sequence.frames.emplace_back(frame(u32At(bytes, at)));
            const std::uint32_t duration = u32At(bytes, at + 4);
            // A duration of 0 becomes 1 and one of 70000 becomes 300. `rawDuration` keeps the low
            // 16 bits, 4464 for the latter.
            decoded.duration = static_cast<std::int32_t>(std::clamp(duration, 1u, 300u));
            decoded.rawDuration = static_cast<std::uint16_t>(duration);
            if (key) keyOut(decoded.pixels, *key);
        }
        return sequence;
    }

  private:
    Frame frame(std::uint64_t at) {
        const Header header = headerAt(at);
        return header.parts == 0 ? plain(header) : composed(header);
    }

    Header headerAt(std::uint64_t at) const {
        need(bytes, at, 24, "frame header");
        // The values fill Header by position, so their order must match its fields. Bytes 12 to 15
        // and 20 to 23 are passed over.
        return {u16At(bytes, at),     u16At(bytes, at + 2), i16At(bytes, at + 4),
                i16At(bytes, at + 6), bytes[at + 8],        bytes[at + 9],
                bytes[at + 10],       bytes[at + 11],       u32At(bytes, at + 16)};
    }

    // Frames may share their data, so a small file can ask for any amount of memory and, with long rows of
    // codes that draw nothing, of time.
    void charge(std::uint64_t cost) {
        // The budget is 2^30, with pixel bytes and bytes of run-length rows counted alike. Frames
        // of no size cost nothing there, so the number of images has a limit of its own.
        constexpr std::uint64_t most = std::uint64_t{1} << 30;
        spent += cost;
        if (spent > most || images > 65536) throw TooLarge();
    }

    Frame blank(const Header& header) {
        const std::size_t size = std::size_t{4} * header.width * header.height;
        ++images;
        // Charged before the pixels are allocated, and without a palette too, so outline() holds a
        // file to the same budget as load().
        charge(size);
        Frame frame;
        frame.width = header.width;
        frame.height = header.height;
        frame.xOffset = header.xOffset;
        frame.yOffset = header.yOffset;
        frame.encoding = header.encoding;
        frame.auxByte = header.auxByte;
        if (draws) {
            platform::reserveLarge(frame.pixels, size);
            frame.pixels.resize(size);
        }
        return frame;
    }

    Frame plain(const Header& header) {
        Frame frame = blank(header);
        // Each frame names its own transparent index, so it changes a copy of the inks and leaves
        // the shared table whole.
        std::array<Color, 256> frameInks = inks;
        frameInks[header.transparent] = {};
        // Without a palette the width is 0, which also keeps the row offset 4 * y * width at 0 in
        // the empty pixel buffer.
        const std::size_t width = draws ? header.width : 0;
        std::uint64_t at = header.data;
        if (header.encoding == 0) {
            const std::size_t size = std::size_t{header.width} * header.height;
            need(bytes, at, size, "raw pixel data");
            // Raw rows follow each other without gaps, so the whole image can be drawn as one long
            // row.
            if (draws) Pen{frame.pixels.data(), size, frameInks}.copy(bytes.subspan(at, size));
        } else if (header.encoding == 1) {
            for (std::size_t y = 0; y < header.height; ++y) {
                need(bytes, at, 2, "RLE line header");
                const std::size_t length = u16At(bytes, at);
                need(bytes, at + 2, length, "RLE line data");
                charge(2 + length);
                drawRuns(bytes.subspan(at + 2, length),
                         {frame.pixels.data() + 4 * y * width, width, frameInks});
                // The next row begins where this one ends; its place is known only from the
                // lengths before it.
                at += 2 + length;
            }
        } else {
            throw std::runtime_error("unknown GAF encoding " + std::to_string(header.encoding));
        }
        return frame;
    }

    Frame composed(const Header& header) {
        Frame frame = blank(header);
        need(bytes, header.data, std::uint64_t{4} * header.parts, "subframe pointers");
        for (std::uint64_t i = 0; i < header.parts; ++i) {
            const Header part = headerAt(u32At(bytes, header.data + 4 * i));
            // One level of parts is allowed, which also turns away a frame that lists itself as a
            // part.
            if (part.parts != 0) throw std::runtime_error("GAF subframe with subframes of its own");
            const Frame drawn = plain(part);
            // Parts are laid in file order, so a later one covers those before it.
            if (draws) lay(drawn, frame);
        }
        return frame;
    }

    // The anchor points of both meet.
    static void lay(const Frame& part, Frame& canvas) {
        // With an xOffset of 10 on the canvas and 4 on the part, `left` is 6: column 0 of the part
        // lands in column 6. On a canvas 20 wide, a part 30 wide is then cut at column 14. A
        // negative `left` cuts columns at the front instead.
        const int left = canvas.xOffset - part.xOffset, top = canvas.yOffset - part.yOffset;
        const int firstColumn = std::max(0, -left), endColumn = std::min(part.width, canvas.width - left);
        const int endRow = std::min(part.height, canvas.height - top);
        for (int row = std::max(0, -top); row < endRow; ++row)
            for (int column = firstColumn; column < endColumn; ++column) {
                const auto from = 4 * (std::size_t(row) * std::size_t(part.width) + std::size_t(column));
                const auto to =
                    4 * (std::size_t(row + top) * std::size_t(canvas.width) + std::size_t(column + left));
                if (part.pixels[from + 3] != 0) std::memcpy(&canvas.pixels[to], &part.pixels[from], 4);
            }
    }

    ByteView bytes;
    bool draws;
    std::array<Color, 256> inks{};
    std::optional<Color> key;
    std::uint64_t spent = 0;
    std::uint32_t images = 0;
};

std::vector<Sequence> decode(ByteView bytes, const Palette* palette, int keyIndex, std::string_view name,
                             const IsWanted& isWanted = {}) try {
    need(bytes, 0, 12, "GAF header");
    const std::uint32_t count = u32At(bytes, 4);
    if (count > 65536) throw std::runtime_error("not a GAF (bad entry count)");
    need(bytes, 12, std::uint64_t{4} * count, "entry pointers");

    Decoder decoder(bytes, palette, keyIndex);
    std::vector<Sequence> sequences;
    std::string firstFault;
    std::size_t damaged = 0;
    for (std::uint64_t i = 0; i < count; ++i) {
        const std::uint64_t entry = u32At(bytes, 12 + 4 * i);
        try {
            // The name is read first, so an unwanted sequence is not decoded and takes nothing
            // from the budget.
            if (!isWanted || isWanted(decoder.nameOf(entry))) sequences.push_back(decoder.sequence(entry));
        } catch (const TooLarge&) {
            // TooLarge is a runtime_error as well, so this handler must come before the general
            // one, which would count it as one more damaged sequence.
            throw;
        } catch (const std::runtime_error& fault) {
            if (damaged++ == 0) firstFault = fault.what();
        }
    }
    if (damaged == 0) return sequences;
    // An empty result without damage is a valid answer, as when no name was wanted. Empty because
    // of damage is an error, told by its first fault.
    if (sequences.empty()) throw std::runtime_error(firstFault);
    reportOnce("data: " + std::string(name) + ": " + std::to_string(damaged) + " of " +
               std::to_string(count) + " sequences are damaged and left out -- " + firstFault);
    return sequences;
} catch (const std::runtime_error& fault) {
    // The name goes in front of every fault, in the "name: " form that Vfs::reportDamaged() can
    // take off again.
    throw std::runtime_error(std::string(name) + ": " + fault.what());
}

}  // namespace

std::vector<Sequence> load(ByteView bytes, const Palette& palette, int keyIndex, std::string_view name) {
    return decode(bytes, &palette, keyIndex, name);
}

std::vector<Sequence> load(const std::filesystem::path& file, const Palette& palette, int keyIndex) {
    return load(readFile(file), palette, keyIndex, utf8(file));
}

std::vector<Sequence> loadSome(ByteView bytes, const Palette& palette, std::string_view name,
                               const IsWanted& isWanted) {
    return decode(bytes, &palette, noKey, name, isWanted);
}

std::vector<Sequence> outline(ByteView bytes, std::string_view name) {
    // Without a palette the frames keep their sizes, offsets and durations, but `pixels` stays
    // empty.
    return decode(bytes, nullptr, noKey, name);
}

std::uint64_t decodedSize(ByteView bytes, std::uint64_t enough) {
    std::uint64_t total = 0;
    const std::uint64_t entries = fits(bytes, 0, 12) ? u32At(bytes, 4) : 0;
    // The count is taken unchecked from the file, so the loop also ends where the entry pointers
    // run out of data. Entries and frames out of range are passed over, not reported.
    for (std::uint64_t i = 0; i < entries && fits(bytes, 12 + 4 * i, 4); ++i) {
        const std::uint64_t entry = u32At(bytes, 12 + 4 * i);
        if (!fits(bytes, entry, 40)) continue;
        const std::uint64_t end = entry + 40 + 8 * std::uint64_t{u16At(bytes, entry)};
        for (std::uint64_t at = entry + 40; at < end && fits(bytes, at, 8); at += 8) {
            const std::uint64_t frame = u32At(bytes, at);
            total += sizeof(Frame);  // Frames without pixels cost something, too, and there may be millions.
            if (fits(bytes, frame, 4))
                total += std::uint64_t{4} * u16At(bytes, frame) * u16At(bytes, frame + 2);
            // A frame of 64 by 48 adds 64 * 48 * 4 = 12288 bytes to its fixed cost. Once the total
            // reaches `enough` the exact sum no longer matters, and stopping here keeps the walk
            // short.
            if (total >= enough) return enough;
        }
    }
    return total;
}

}  // namespace vh::gaf
