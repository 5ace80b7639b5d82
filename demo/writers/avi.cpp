/*
 * Turns pictures into an AVI file. Each call of add packs one picture against the one before it
 * and keeps the finished chunks; finish then lays them out with the sound in between, behind a
 * header that needs the final number of frames. Pictures have to come in playing order and in the
 * size given to the constructor, since each relies on what its predecessor left on the screen.
 */
#include "demo/writers/avi.h"

#include "demo/writers/writers.h"

#include <algorithm>

namespace vh::demo {
namespace {

// A count of 0 is followed by one of these, or by the number of pixels that are given one by one.
enum Escape { endOfLine, endOfPicture, skip };
// Counts are single bytes. Pixels given one by one need a count of at least 3, because 0 to 2
// after a zero are the escapes.
constexpr int highestCount = 255, shortestRun = 3, shortestSkip = 6;

// The size leaves out the zero that pads odd content to an even length.
void chunk(Writer& out, std::string_view name, ByteView content) {
    out.text(name);
    out.u32(content.size());
    out.add(content);
    if (content.size() % 2 != 0) out.u8(0);
}

// A chunk of chunks.
void list(Writer& out, std::string_view name, std::string_view kind, ByteView content) {
    out.text(name);
    out.u32(kind.size() + content.size());
    out.text(kind);
    out.add(content);
}

void words(Writer& out, std::initializer_list<std::int64_t> values) {
    for (const std::int64_t value : values) out.u32(value);
}

// How many pixels from the start of `row` equal those of `before`, and how many equal its first one.
int unchanged(ByteView row, ByteView before, int most) {
    // The comparison ends with the shorter side, so an empty `before` gives 0.
    const ByteView part = row.first(std::min<std::size_t>(row.size(), most));
    return static_cast<int>(std::ranges::mismatch(part, before).in1 - part.begin());
}
// Compares the row with itself one pixel on: for 7 7 7 2, two pixels match, which makes a run of
// 3. The row must not be empty.
int repeated(ByteView row, int most) { return 1 + unchanged(row.subspan(1), row, most - 1); }

// `before` is empty for the first picture.
void packRow(Writer& out, ByteView row, ByteView before) {
    const auto from = [](ByteView pixels, std::size_t x) {
        return pixels.subspan(std::min(x, pixels.size()));
    };
    const auto skips = [&](int x) {
        return unchanged(from(row, x), from(before, x), shortestSkip) == shortestSkip;
    };
    const auto runs = [&](int x) { return repeated(from(row, x), shortestRun) == shortestRun; };
    const int width = static_cast<int>(row.size());
    // Stops as soon as the rest of the row is as before, since untouched pixels stay on the
    // screen.
    for (int x = 0, count = 0; x < width && !std::ranges::equal(from(row, x), from(before, x)); x += count) {
        if (skips(x)) {
            count = unchanged(from(row, x), from(before, x), highestCount);
            out.u8(0), out.u8(int{skip}), out.u8(count), out.u8(0);
            continue;
        }
        for (count = 0; x + count < width && count < highestCount && !skips(x + count) && !runs(x + count);)
            ++count;
        // Too few to be given one by one, or a run starts right here. In a first picture, 5 9 8 8
        // 8 goes out as 1 5, 1 9, 3 8.
        if (count < shortestRun) {
            count = repeated(from(row, x), highestCount);
            out.u8(count), out.u8(row[x]);
            continue;
        }
        out.u8(0), out.u8(count), out.add(row.subspan(x, count));
        if (count % 2 != 0) out.u8(0);
    }
}

Bytes packPicture(const Canvas& picture, const Canvas& before) {
    const auto rowOf = [](const Canvas& canvas, int y) {
        return ByteView(canvas.pixels).subspan(static_cast<std::size_t>(y) * canvas.width, canvas.width);
    };
    Writer out;
    // Rows go from the bottom up, as the format wants; row 0 is written last and ends the picture.
    for (int y = picture.height - 1; y >= 0; --y) {
        packRow(out, rowOf(picture, y), rowOf(before, y));
        out.u8(0), out.u8(int{y > 0 ? endOfLine : endOfPicture});
    }
    return std::move(out.bytes);
}

Bytes paletteChange(const Colors& colors) {
    Writer out;
    out.u32(0);  // from the first entry, all of them
    // Red comes first here, while the palette in the header starts with blue.
    for (const Rgb color : colors) out.u8(color.r), out.u8(color.g), out.u8(color.b), out.u8(0);
    return std::move(out.bytes);
}

void track(Writer& out, std::string_view kind, int perSecond, std::size_t length, int sampleSize,
           ByteView format) {
    Writer head, both;
    head.field(kind, 8);
    // The speed is perSecond over a scale of 1; the length counts pictures in one track and
    // samples in the other.
    words(head, {0, 0, 0, 1, perSecond, 0, static_cast<std::int64_t>(length), 0, -1, sampleSize, 0, 0});
    chunk(both, "strh", head.bytes);
    chunk(both, "strf", format);
    list(out, "LIST", "strl", both.bytes);
}

}  // namespace

void AviWriter::add(const Canvas& picture, const Colors& colors) {
    Writer out;
    // The first palette travels in the header; a later change goes ahead of its picture, so that
    // it already applies to it.
    if (frames.empty()) firstColors = colors;
    else if (paletteChange(colors) != paletteChange(lastColors)) chunk(out, "00pc", paletteChange(colors));
    chunk(out, "00dc", packPicture(picture, last));
    frames.push_back(std::move(out.bytes));
    last = picture;
    lastColors = colors;
}

Bytes AviWriter::header(std::size_t sampleCount, int rate) const {
    constexpr int interleaved = 0x100, runLength8 = 1, pcm = 1;
    Writer out, general, bitmap, wave;
    // The time per picture in microseconds drops a fraction, but the track itself holds the exact
    // rate.
    words(general, {1'000'000 / fps, 0, 0, interleaved, std::ssize(frames), 0, sampleCount > 0 ? 2 : 1, 0,
                    width, height, 0, 0, 0, 0});
    chunk(out, "avih", general.bytes);

    words(bitmap, {40, width, height});
    bitmap.u16(1), bitmap.u16(8);
    words(bitmap, {runLength8, 0, 0, 0, std::ssize(firstColors), 0});
    for (const Rgb color : firstColors)
        bitmap.u8(color.b), bitmap.u8(color.g), bitmap.u8(color.r), bitmap.u8(0);
    track(out, "vidsmrle", fps, frames.size(), 0, bitmap.bytes);

    wave.u16(pcm), wave.u16(1), wave.u32(rate), wave.u32(2 * rate), wave.u16(2), wave.u16(16);
    if (sampleCount > 0) track(out, "auds", rate, sampleCount, 2, wave.bytes);
    return std::move(out.bytes);
}

Bytes AviWriter::finish(std::span<const double> samples, int rate) const {
    Writer chunks;
    for (std::size_t frame = 0, written = 0; frame < frames.size(); ++frame) {
        // The sound lies half a second ahead of its pictures, so that a player always has some in hand.
        Writer sound;
        // Counted from the start each time, so rounding does not add up: at 11025 samples and 30
        // pictures a second, the shares after the first are 368 and 367 in turn.
        for (const std::size_t due = (frame + 1) * rate / fps + rate / 2;
             written < std::min(due, samples.size());)
            sound.u16(static_cast<int>(32767 * samples[written++]));
        if (sound.at() > 0) chunk(chunks, "01wb", sound.bytes);
        chunks.add(frames[frame]);
    }
    Writer body, file;
    list(body, "LIST", "hdrl", header(samples.size(), rate));
    list(body, "LIST", "movi", chunks.bytes);
    list(file, "RIFF", "AVI ", body.bytes);
    return std::move(file.bytes);
}

}  // namespace vh::demo
