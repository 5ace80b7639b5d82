/*
 * Writes sequences of frames so that what is pointed to comes before its pointer: pixels before
 * their frame's header, parts before the table that lists them, frames before their sequence. Only
 * the pointers to the sequences stand at the front and are filled in later. A frame may consist of
 * further frames, so add and addParts call each other.
 */
#include "demo/writers/gaf.h"

#include "demo/writers/writers.h"

namespace vh::demo {

namespace {

constexpr std::uint32_t version = 0x00010100;
// A code byte keeps two bits for its kind, which leaves six for the length less one.
constexpr int longestRun = 64;    // of one code that draws
// One bit marks a skip, and seven hold its length.
constexpr int longestSkip = 127;  // of one code that does not

std::uint32_t add(Writer& file, const GafFrame& frame);

// Codes of one row: skip n = 2n + 1, repeat n = 4(n - 1) + 2 and the index, copy n = 4(n - 1) and n indexes.
Bytes encodeRow(const GafFrame& frame, int y) {
    const int width = frame.picture.width;
    auto at = [&](int x) { return frame.picture.at(x, y); };
    auto sameFrom = [&](int x, int limit) {
        int end = x + 1;
        while (end < width && end - x < limit && at(end) == at(x)) ++end;
        return end - x;
    };
    Writer row;
    for (int x = 0; x < width;) {
        // 200 transparent pixels become skips of 127 and 73, the bytes 255 and 147.
        if (at(x) == frame.transparent) {
            const int skipped = sameFrom(x, longestSkip);
            row.u8(skipped << 1 | 1);
            x += skipped;
        } else if (const int same = sameFrom(x, longestRun); same > 2) {
            row.u8((same - 1) << 2 | 2);
            row.u8(at(x));
            x += same;
        } else {
            const int start = x;
            // Ends before a run of three, which is shorter as a repeat. The first pixel always
            // passes, so x moves on. 5 9 7 7 7 gives 4 5 9, then 10 7.
            while (x < width && x - start < longestRun && at(x) != frame.transparent && sameFrom(x, 3) < 3)
                ++x;
            row.u8((x - start - 1) << 2);
            for (int i = start; i < x; ++i) row.u8(at(i));
        }
    }
    return row.bytes;
}

std::uint32_t addPixels(Writer& file, const GafFrame& frame) {
    const std::uint32_t place = file.at();
    if (frame.coding == GafCoding::Raw) {
        file.add(frame.picture.pixels);
        return place;
    }
    for (int y = 0; y < frame.picture.height; ++y) {
        const Bytes row = encodeRow(frame, y);
        // The length in front of each row lets a reader step over it without decoding.
        file.u16(row.size());
        file.add(row);
    }
    return place;
}

std::uint32_t addParts(Writer& file, const std::vector<GafFrame>& parts) {
    std::vector<std::uint32_t> headers;
    // All parts go out first, as the places of their headers make up the table.
    for (const GafFrame& part : parts) headers.push_back(add(file, part));
    const std::uint32_t place = file.at();
    for (std::uint32_t header : headers) file.u32(header);
    return place;
}

// Returns the place of the frame's header, which follows all that it points to.
std::uint32_t add(Writer& file, const GafFrame& frame) {
    // A frame with parts writes none of its own pixels, only its size and offsets.
    const std::uint32_t data = frame.parts.empty() ? addPixels(file, frame) : addParts(file, frame.parts);
    const std::uint32_t place = file.at();
    file.u16(frame.picture.width);
    file.u16(frame.picture.height);
    file.u16(frame.xOffset);
    file.u16(frame.yOffset);
    file.u8(frame.transparent);
    file.u8(static_cast<std::uint8_t>(frame.coding));
    file.u8(frame.parts.size());
    file.u8(0);
    file.u32(0);
    file.u32(data);
    file.u32(0);
    return place;
}

}  // namespace

Bytes writeGaf(const std::vector<GafSequence>& sequences) {
    Writer file;
    file.u32(version);
    file.u32(sequences.size());
    file.u32(0);
    const std::uint32_t pointers = file.at();
    for (std::size_t i = 0; i < sequences.size(); ++i) file.u32(0);

    for (std::size_t i = 0; i < sequences.size(); ++i) {
        const GafSequence& sequence = sequences[i];
        std::vector<std::uint32_t> headers;
        for (const GafFrame& frame : sequence.frames) headers.push_back(add(file, frame));

        // The frames lie before this point, so the pointer to the sequence can be set only now.
        file.patch32(pointers + 4 * i, file.at());
        file.u16(sequence.frames.size());
        file.u8(sequence.repeats);
        file.u8(0);
        file.u32(0);
        file.field(sequence.name, 32);
        for (std::size_t f = 0; f < headers.size(); ++f) {
            file.u32(headers[f]);
            file.u32(sequence.frames[f].duration);
        }
    }
    return file.bytes;
}

}  // namespace vh::demo
