// The demo's writers know the formats from another pair of eyes than the readers. Whatever a reader takes
// from a file must therefore be enough to write the very same bytes again.

#include "data/archives/installation.h"
#include "data/art/gaf.h"
#include "data/art/palette.h"
#include "data/models/tdo.h"
#include "demo/art/palette.h"
#include "demo/writers/gaf.h"
#include "demo/writers/model.h"
#include "demo/writers/pictures.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh {
namespace {

using demo::Canvas;

// Every colour tells its index, which no palette for the eyes does.
gaf::Palette indexPalette() {
    gaf::Palette palette;
    for (std::size_t i = 0; i < 256; ++i) palette.colors[i].red = static_cast<std::uint8_t>(i);
    return palette;
}

// Turns decoded RGBA back into palette indices, which works because indexPalette puts the index
// into red. Where alpha is 0 the pixel keeps the value that the canvas was filled with. pixels
// must hold four bytes for each place of the canvas.
Canvas canvas(int width, int height, const Bytes& pixels, std::uint8_t undrawn) {
    Canvas result(width, height, undrawn);
    for (std::size_t i = 0; i < result.pixels.size(); ++i)
        if (pixels[4 * i + 3] != 0) result.pixels[i] = pixels[4 * i];
    return result;
}

// The parts of a composed frame are one picture once they are decoded.
bool hasComposedFrame(ByteView file) {
    // Works on the raw file: the number of sequences lies at 4 and their offsets from 12 on, so
    // the second is at 16. In a sequence the frame offsets begin at 40, 8 bytes apart, and byte 10
    // of a frame header counts its parts.
    for (std::uint32_t i = 0; i < u32At(file, 4); ++i) {
        const std::uint32_t entry = u32At(file, 12 + 4 * i);
        for (std::uint32_t frame = 0; frame < u16At(file, entry); ++frame)
            if (file[u32At(file, entry + 40 + 8 * frame) + 10] != 0) return true;
    }
    return false;
}

Bytes rewriteGaf(const Bytes& file) {
    std::vector<demo::GafSequence> sequences;
    // noKey keeps any drawn colour from being cut out, so alpha 0 marks just the pixels that the
    // file itself leaves out.
    for (const gaf::Sequence& read : gaf::load(file, indexPalette(), gaf::noKey, "")) {
        demo::GafSequence& sequence = sequences.emplace_back();
        sequence.name = read.name;
        sequence.repeats = read.entryFlag != 0;
        for (const gaf::Frame& frame : read.frames) {
            demo::GafFrame& written = sequence.frames.emplace_back();
            // The frame's own transparent index is not read back. The writer's default stands in
            // for it, so a file made with another index would not come out the same.
            written.picture = canvas(frame.width, frame.height, frame.pixels, written.transparent);
            written.xOffset = frame.xOffset;
            written.yOffset = frame.yOffset;
            written.coding = static_cast<demo::GafCoding>(frame.encoding);
            // The raw value is needed, as duration is already limited: a stored 0 would come back
            // as 1.
            written.duration = frame.rawDuration;
        }
    }
    return demo::writeGaf(sequences);
}

// Takes a copy because it changes the palette, the last 768 bytes (256 times 3). The true colours
// are set aside for the writer, and each red byte is replaced by its index before decoding.
Bytes rewritePcx(Bytes file) {
    const gaf::Palette palette = indexPalette();
    std::array<demo::Rgb, 256> colors;
    for (std::size_t i = 0; i < 256; ++i) {
        std::uint8_t* const stored = &file[file.size() - 768 + 3 * i];
        colors[i] = {stored[0], stored[1], stored[2]};
        stored[0] = palette.colors[i].red;
    }
    const gaf::Image image = gaf::loadPcx(file, "");
    // Offset 66 of a PCX header holds the bytes per row. What exceeds the width is padding: 6
    // bytes for a width of 5 give 1.
    return demo::writePcx(canvas(image.width, image.height, image.pixels, 0), u16At(file, 66) - image.width,
                          colors);
}

// The raw numbers are 16.16 fixed point, so 98304 becomes 1.5. Division by a power of two is exact
// in a double, and nothing is lost on the way back.
demo::Point point(const std::array<std::int32_t, 3>& raw) {
    return {raw[0] / 65536.0, raw[1] / 65536.0, raw[2] / 65536.0};
}

// Rebuilds the tree of pieces by calling itself for the children, from the raw offsets and
// vertices.
demo::Piece piece(const tdo::Object& read) {
    demo::Piece written{read.name, point(read.rawOffset), {}, {}, read.selectionPrimitive, {}};
    for (const auto& vertex : read.rawVertices) written.points.push_back(point(vertex));
    for (const tdo::Primitive& face : read.primitives)
        written.faces.push_back({face.indices, {face.texture, static_cast<std::uint8_t>(face.color)}});
    for (const tdo::Object& child : read.children) written.children.push_back(piece(child));
    return written;
}

TEST(DemoArt, ReadsBackToTheLastByte) {
    const hpi::Vfs data = hpi::mountRetailRoot(test::demoInstallation(), {}, {});
    int animations = 0, pictures = 0, models = 0;
    for (const std::string& path : data.list("")) {
        // The key is in small letters, so an extension in capitals is found too.
        const std::string key = hpi::MountSet::key(path);
        const Bytes file = data.read(path);
        if (key.ends_with(".gaf")) {
            ++animations;
            if (hasComposedFrame(file)) EXPECT_FALSE(gaf::load(file, {}, gaf::noKey, path).empty());
            else EXPECT_TRUE(rewriteGaf(file) == file) << path;
        } else if (key.ends_with(".pcx")) {
            ++pictures;
            EXPECT_TRUE(rewritePcx(file) == file) << path;
        } else if (key.ends_with(".3do")) {
            ++models;
            EXPECT_TRUE(demo::writeModel(piece(tdo::load(file).root)) == file) << path;
        } else if (key.ends_with("palette.pal")) {
            const gaf::Palette palette = gaf::Palette::fromBytes(file, path);
            for (std::size_t i = 0; i < 256; ++i) {
                const demo::Rgb color = demo::palette()[i];
                EXPECT_EQ(palette.colors[i], (gaf::Color{color.r, color.g, color.b, 255})) << i;
            }
        }
    }
    // Without these counts an empty listing would pass the test.
    EXPECT_GT(animations, 0);
    EXPECT_GT(pictures, 0);
    EXPECT_GT(models, 0);
}

}  // namespace
}  // namespace vh
