/*
 * Writes GAF files with the demo's writer, or byte by byte, and checks what gaf::load, loadSome
 * and outline make of them. Whole pictures are compared through a palette whose red value is the
 * index, so inks can name each pixel by one number. For damaged files the text of the fault is
 * compared, and faultOf makes sure that load and outline agree on it. Faults of a single sequence
 * are tested both as exceptions and as messages, depending on whether other sequences are left.
 */
#include "data/art/gaf.h"

#include "demo/writers/gaf.h"
#include "demo/writers/writers.h"
#include "tests/support/fault.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

using demo::Canvas;
using demo::GafCoding;
using demo::GafFrame;

// Colour i is (i, 0, 0); 9 is black like 0.
gaf::Palette reds() {
    gaf::Palette palette;
    // Alpha is 0 throughout, yet drawn pixels must come out with 255: being drawn depends on the
    // file and the key, not on the palette.
    for (std::size_t i = 0; i < 256; ++i) palette.colors[i] = {static_cast<std::uint8_t>(i), 0, 0, 0};
    palette.colors[9].red = 0;
    return palette;
}

// The red bytes of a picture; -1 = nothing drawn.
std::vector<int> inks(const gaf::Frame& frame) {
    std::vector<int> result;
    for (std::size_t i = 0; i < frame.pixels.size(); i += 4)
        result.push_back(frame.pixels[i + 3] == 0 ? -1 : frame.pixels[i]);
    return result;
}

// The pixels replace those of the canvas, so there must be width times height of them, row by row.
Canvas canvas(int width, int height, std::vector<std::uint8_t> pixels) {
    Canvas result(width, height);
    result.pixels = std::move(pixels);
    return result;
}

// One sequence of one frame, whose header and data are given to the byte.
constexpr std::uint32_t frameAt = 16 + 48;
// 16 bytes of file header and 48 of the sequence (8, a name of 32, and 8 for its one frame) put
// the frame at 64. Its header takes 24, so data begins at 88. If parts is not 0, data is read as
// offsets of the parts instead of pixels.
Bytes oneFrame(int width, int height, int encoding, int parts, const Bytes& data) {
    demo::Writer file;
    for (const std::uint32_t word : {0x10100u, 1u, 0u, 16u}) file.u32(word);
    for (const int value : {1, 0, 0, 0}) file.u16(value);
    file.field("x", 32);
    file.u32(frameAt), file.u32(2);
    for (const int value : {width, height, 0, 0}) file.u16(value);
    for (const int value : {7, encoding, parts, 0}) file.u8(value);
    for (const std::uint32_t word : {0u, frameAt + 24, 0u}) file.u32(word);
    file.add(data);
    return file.bytes;
}

// Both roads must refuse the same files.
std::string faultOf(const Bytes& bytes) {
    const std::string loading = test::faultOf([&] { gaf::load(bytes, reds(), gaf::noKey, "f"); });
    EXPECT_EQ(test::faultOf([&] { gaf::outline(bytes, "f"); }), loading);
    return loading;
}

TEST(Gaf, DecodesEveryKindOfFrame) {
    const Canvas picture = canvas(4, 2, {1, 1, 1, 1, 7, 2, 3, 7});
    GafFrame raw{picture, -1, 2, 7, GafCoding::Raw, 0, {}};
    GafFrame runs{picture, 0, 0, 7, GafCoding::Runs, 301, {}};
    // The second part covers the first only where it is drawn, and hangs over the canvas on two sides.
    GafFrame both{Canvas(3, 2), 1, 1, 7, GafCoding::Raw, 0x10005, {}};
    // A part lies at the frame's offset less its own. The first goes to (1, 1); the second to
    // (1-2, 1-1) = (-1, 0), so its left column falls away. Its lower row 6 8 7 6 leaves 8, a gap
    // that shows the 4 below, and 6 over the 5.
    both.parts = {{canvas(2, 1, {4, 5}), 0, 0, 7, GafCoding::Raw, 0, {}},
                  {canvas(4, 2, {6, 6, 6, 6, 6, 8, 7, 6}), 2, 1, 7, GafCoding::Runs, 0, {}}};
    const Bytes file =
        demo::writeGaf({{"Name of thirty-two letters, all.", {raw, runs, both}}, {"none", {}}});

    const auto sequences = gaf::load(file, reds(), gaf::noKey, "f");
    ASSERT_EQ(sequences.size(), 2u);
    // The name fills its field of 32 bytes with no zero behind it, so reading must stop at the end
    // of the field.
    EXPECT_EQ(sequences[0].name, "Name of thirty-two letters, all.");
    EXPECT_EQ(sequences[0].entryFlag, 1);
    EXPECT_TRUE(sequences[1].frames.empty());
    ASSERT_EQ(sequences[0].frames.size(), 3u);
    const gaf::Frame &first = sequences[0].frames[0], &second = sequences[0].frames[1],
                     &third = sequences[0].frames[2];
    const std::vector<int> expected{1, 1, 1, 1, -1, 2, 3, -1};
    EXPECT_EQ(inks(first), expected);
    EXPECT_EQ(inks(second), expected);
    EXPECT_EQ(inks(third), (std::vector<int>{6, 6, 6, 8, 4, 6}));
    EXPECT_EQ(first.pixels[3], 255);
    EXPECT_EQ(first.xOffset, -1);
    EXPECT_EQ(first.yOffset, 2);
    EXPECT_EQ(first.duration, 1);
    EXPECT_EQ(first.rawDuration, 0);
    EXPECT_EQ(second.duration, 300);
    EXPECT_EQ(second.rawDuration, 301);
    // duration is held between 1 and 300 using the whole stored number, here 65541, while
    // rawDuration keeps its low 16 bits, which are 5.
    EXPECT_EQ(third.duration, 300);
    EXPECT_EQ(third.rawDuration, 5);
}

TEST(Gaf, KeysOutByColourAndAfterComposing) {
    GafFrame both{Canvas(3, 1), 0, 0, 7, GafCoding::Raw, 1, {}};
    both.parts = {{canvas(3, 1, {4, 4, 4}), 0, 0, 7, GafCoding::Raw, 0, {}},
                  {canvas(3, 1, {0, 9, 7}), 0, 0, 7, GafCoding::Raw, 0, {}}};
    const auto sequences = gaf::load(demo::writeGaf({{"x", {both}}}), reds(), 9, "f");
    // Colour 9 is the key, and index 0 goes too because it has the same black. Had the key been
    // applied to the parts before composing, the 4 below would show in all three places.
    EXPECT_EQ(inks(sequences[0].frames[0]), (std::vector<int>{-1, -1, 4}));
}

TEST(Gaf, NamesTheFaultOfADamagedFile) {
    // A coded row starts with its length in two bytes. In {2, 0, 4, 1, 1} the row is 2 long and
    // code 4 copies two pixels, but one byte is left in the row; the next byte of the file must
    // not be used. In {0, 9, 0, 0} the offset of the part is 2304, far behind the end.
    const struct {
        int width, height, encoding, parts;
        Bytes data;
        std::string fault;
    } cases[] = {
        {2, 2, 0, 0, {1, 2, 3, 4}, "none"},
        {2, 2, 0, 0, {1, 2, 3}, "f: raw pixel data out of range"},
        {2, 2, 2, 0, {1, 2, 3, 4}, "f: unknown GAF encoding 2"},
        {2, 1, 1, 0, {4, 0, 0xff, 0, 1, 2}, "f: RLE run past its scanline"},  // copies 1, then wants a byte
                                                                              // more
        {2, 1, 1, 0, {3, 0, 0xff, 0, 1}, "none"},                             // beyond the row: dropped
        {2, 1, 1, 0, {1, 0, 2}, "f: RLE run past its scanline"},
        {2, 1, 1, 0, {2, 0, 4, 1, 1}, "f: RLE run past its scanline"},
        {0, 2, 1, 0, {0, 0}, "f: RLE line header out of range"},
        {0, 1, 1, 0, {1, 0}, "f: RLE line data out of range"},
        {2, 2, 0, 1, {0, 0}, "f: subframe pointers out of range"},
        {2, 2, 0, 1, {0, 9, 0, 0}, "f: frame header out of range"},
        {2, 2, 0, 1, {frameAt, 0, 0, 0}, "f: GAF subframe with subframes of its own"},
    };
    // These files have one sequence, so a fault leaves nothing to return and is thrown instead of
    // being reported.
    for (const auto& c : cases)
        EXPECT_EQ(faultOf(oneFrame(c.width, c.height, c.encoding, c.parts, c.data)), c.fault);

    Bytes file = oneFrame(0, 0, 0, 0, {});
    // 99 sequences need offsets up to byte 408, and the file has 88.
    file[4] = 99;
    EXPECT_EQ(faultOf(file), "f: entry pointers out of range");
    // The count is now 65536 + 99, which is refused before any offset is looked at.
    file[6] = 1;
    EXPECT_EQ(faultOf(file), "f: not a GAF (bad entry count)");
    EXPECT_EQ(faultOf(Bytes(11)), "f: GAF header out of range");
}

TEST(Gaf, ADamagedFrameCostsOnlyItsSequence) {
    const GafFrame good{canvas(1, 1, {4}), 0, 0, 7, GafCoding::Raw, 3, {}};
    Bytes file = demo::writeGaf({{"first", {good}}, {"second", {good, good}}, {"third", {good}}});
    // The offset of the second sequence is at 12 + 4, and that of its second frame at 40 + 8
    // within it.
    const std::uint32_t second = u32At(file, 16);
    setU32(file, second + 48, 0xFFFFFF);  // where its second frame lies
    testing::internal::CaptureStderr();
    for (const auto& sequences :
         {gaf::load(file, reds(), gaf::noKey, "arm.gaf"), gaf::outline(file, "arm.gaf")}) {
        ASSERT_EQ(sequences.size(), 2u);
        EXPECT_TRUE(sequences[0].name == "first" && sequences[1].name == "third");
    }
    // The whole sequence goes, although its first frame is good. Both calls meet the damage, but
    // the file is reported once.
    EXPECT_EQ(testing::internal::GetCapturedStderr(),
              "data: arm.gaf: 1 of 3 sequences are damaged and left out -- frame header out of range\n");
}

TEST(Gaf, LoadsSomeSequencesWithoutALookAtTheOthers) {
    const auto filled = [](std::uint8_t ink) { return GafFrame{canvas(1, 1, {ink}), 0, 0, 7, {}, 3, {}}; };
    Bytes file = demo::writeGaf({{"oak", {filled(4)}}, {"broken", {filled(5)}}, {"elm", {filled(6)}}});
    setU32(file, u32At(file, 16) + 40, 0xFFFFFF);  // where its frame lies
    const auto named = [&](std::string_view wanted) {
        // The chooser sees names alone. A broken sequence that it turns down does no harm; one
        // that it asks for throws, and an unknown name gives an empty list.
        return gaf::loadSome(file, reds(), "f", [=](std::string_view name) { return name == wanted; });
    };
    const std::vector<gaf::Sequence> elm = named("elm");
    ASSERT_EQ(elm.size(), 1U);
    EXPECT_EQ(inks(elm[0].frames.at(0)), std::vector{6});
    EXPECT_TRUE(named("ash").empty());
    EXPECT_EQ(test::faultOf([&] { named("broken"); }), "f: frame header out of range");
}

// A few kilobytes whose frames share what they point to: gigabytes of pixels, or hours of codes.
TEST(Gaf, RefusesToDecodeWithoutEnd) {
    const auto rowShared = [](int frames, int codes) {
        demo::Writer file;
        file.bytes = oneFrame(65535, 1, 1, 0, {static_cast<std::uint8_t>(codes), 0});
        for (int i = 0; i < codes; ++i) file.u8(1);  // each skips nothing
        // Points the file at a new sequence at its end, whose frames share the one frame at
        // frameAt. Each costs 8 bytes but counts as 65535 pixels.
        file.patch32(12, file.at());
        file.u16(frames);
        file.field("", 38);
        for (int i = 0; i < frames; ++i) file.u32(frameAt), file.u32(1);
        return test::faultOf([&] { gaf::outline(file.bytes, "f"); });
    };
    // 4095 frames make 268,365,825 pixels and pass, 4097 make 268,496,895 and do not. The limit
    // must count codes as well: 100 of them in each of the 4095 frames are too much, though they
    // draw nothing.
    EXPECT_EQ(rowShared(4095, 0), "none");
    EXPECT_EQ(rowShared(4097, 0), "f: GAF decodes too large");
    EXPECT_EQ(rowShared(4095, 100), "f: GAF decodes too large");
}

}  // namespace
}  // namespace vh
