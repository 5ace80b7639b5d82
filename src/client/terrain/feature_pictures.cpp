/*
 * Makes a still picture of a map feature from the files of a data set. Painter::image loads the
 * palette before anything else, because sprite and model use it without a check, and then goes
 * from one kind of art to the next until a picture is not empty. The palette and the mean colours
 * of the textures are read on first need and kept in the Painter for later pictures.
 */
#include "client/terrain/feature_pictures.h"

#include "base/ascii.h"
#include "client/terrain/model_picture.h"
#include "data/archives/optional_file.h"
#include "data/archives/virtual_path.h"
#include "data/art/gaf.h"
#include "data/maps/feature_files.h"
#include "data/models/tdo.h"
#include "data/text/tdf.h"

#include <algorithm>

namespace vh::featureart {
namespace {

constexpr int cellSide = 16;
constexpr int textureHoleIndex = 5;

// A missing name becomes an empty string, which image() takes as no art of that kind. Footprints
// are raised to at least 1, so a box never has a side of zero or less.
Def readDef(const tdf::Node& section) {
    return {lowered(section.valueOr("filename", "")), lowered(section.valueOr("seqname", "")),
            lowered(section.valueOr("object", "")), std::max(1, section.intOr("footprintx", 1)),
            std::max(1, section.intOr("footprintz", 1))};
}

// Fully transparent pixels do not count, and the division rounds down: reds of 10 and 21 beside a
// transparent pixel give 31 / 2 = 15. A frame with no visible pixel has no mean, which also avoids
// a division by zero.
std::optional<gaf::Color> meanColour(const gaf::Frame& frame) {
    std::uint64_t red = 0, green = 0, blue = 0, count = 0;
    for (std::size_t at = 0; at < frame.pixels.size(); at += 4) {
        if (frame.pixels[at + 3] == 0) continue;
        red += frame.pixels[at];
        green += frame.pixels[at + 1];
        blue += frame.pixels[at + 2];
        ++count;
    }
    if (count == 0) return std::nullopt;
    return gaf::Color{std::uint8_t(red / count), std::uint8_t(green / count), std::uint8_t(blue / count),
                      255};
}

TextureColours loadTextureColours(const hpi::Vfs& data, const gaf::Palette& palette) {
    TextureColours colours;
    for (const std::string& path : data.list("textures")) {
        if (vpath::extension(path) != ".gaf") continue;
        const auto textures = hpi::readOptional(
            data, path, [&](const Bytes& file) { return gaf::load(file, palette, textureHoleIndex, path); });
        if (!textures) continue;
        // Only the first frame of a texture is measured. When a name occurs twice, emplace keeps
        // the colour that was found first.
        for (const gaf::Sequence& texture : *textures)
            if (const auto mean = texture.frames.empty() ? std::nullopt : meanColour(texture.frames.front()))
                colours.emplace(lowered(texture.name), *mean);
    }
    return colours;
}

Picture footprint(const Def& def) {
    // The limit is 1024 / 16 = 64 cells a side, so 65 cells give an empty picture. Testing the
    // cells before they are multiplied also keeps the sizes below from overflowing.
    if (std::max(def.footprintX, def.footprintZ) > Picture::largestSide / cellSide) return {};
    constexpr std::array<std::uint8_t, 4> rim{60, 56, 50, 230}, inside{120, 112, 100, 170};
    Picture box{Picture::Kind::Footprint, def.footprintX * cellSide, def.footprintZ * cellSide, 0, 0, {}};
    for (int y = 0; y < box.height; ++y)
        for (int x = 0; x < box.width; ++x) {
            // The rim is one pixel wide: a box of one cell has 60 rim pixels around 14 by 14 inner
            // ones.
            const auto& colour = x == 0 || y == 0 || x == box.width - 1 || y == box.height - 1 ? rim : inside;
            box.pixels.insert(box.pixels.end(), colour.begin(), colour.end());
        }
    return box;
}

}  // namespace

std::unordered_map<std::string, Def> loadDefs(const hpi::Vfs& data) {
    std::unordered_map<std::string, Def> defs;
    tnt::forEachFeatureFile(data, [&](const tdf::Node& file) {
        // A later definition replaces an earlier one of the same name, so the order of the files
        // and of their sections matters.
        for (const auto& [name, section] : file.orderedChildren())
            defs.insert_or_assign(std::string(name), readDef(*section));
    });
    return defs;
}

Picture Painter::image(const Def& def) {
    // A sprite needs both its file and its sequence; with only one of them named, the feature
    // counts as having no sprite.
    const bool namesSprite = !def.filename.empty() && !def.seqname.empty();
    const bool namesModel = !def.object.empty();
    if (!loadPalette() || (!namesSprite && !namesModel)) return {};
    Picture picture;
    if (namesSprite) picture = sprite(def);
    if (picture.empty() && namesModel) picture = model(def);
    // The box stands in for art that is named but gave no picture. It can be empty too, when the
    // footprint is too large.
    return picture.empty() ? footprint(def) : std::move(picture);
}

bool Painter::loadPalette() {
    constexpr std::string_view path = "palettes/palette.pal";
    // The flag is set before the read, so a palette that failed to load is not read again, and all
    // further pictures stay empty.
    if (!std::exchange(paletteTried, true))
        palette = hpi::readOptional(
            vfs, path, [&](const Bytes& file) { return gaf::Palette::fromBytes(file, path); },
            hpi::IfMissing::Reported);
    return palette.has_value();
}

Picture Painter::sprite(const Def& def) const {
    const std::string path = "anims/" + def.filename + ".gaf";
    auto art = hpi::readOptional(
        vfs, path, [&](const Bytes& file) { return gaf::load(file, *palette, gaf::noKey, path); },
        hpi::IfMissing::Reported);
    if (!art) return {};
    for (gaf::Sequence& sequence : *art) {
        // A matching sequence without frames does not end the search, since a later one may have
        // the same name.
        if (!sameName(sequence.name, def.seqname) || sequence.frames.empty()) continue;
        if (gaf::Frame& first = sequence.frames.front(); first.width > 0)
            return {Picture::Kind::Sprite, first.width,   first.height,
                    first.xOffset,         first.yOffset, std::move(first.pixels)};
    }
    return {};
}

Picture Painter::model(const Def& def) {
    const std::string path = "objects3d/" + def.object + ".3do";
    const auto paint = [&](const Bytes& file) {
        const tdo::Model model = tdo::load(file);
        // This waits until a model has loaded, as it reads all texture files. Sprites never pay
        // for it.
        if (!textureColours) textureColours = loadTextureColours(vfs, *palette);
        Picture picture = paintModel(model, *palette, *textureColours);
        // The model stands in the middle of its footprint.
        constexpr int largestFootprint = 1 << 20;
        // Moves the origin from the middle to the top left corner: for 3 cells it goes 3 * 16 / 2
        // = 24 pixels left. The cap keeps the product at 2^24 at most, well within an int.
        picture.originX -= std::min(def.footprintX, largestFootprint) * cellSide / 2;
        picture.originY -= std::min(def.footprintZ, largestFootprint) * cellSide / 2;
        return picture;
    };
    return hpi::readOptional(vfs, path, paint, hpi::IfMissing::Reported).value_or(Picture());
}

}  // namespace vh::featureart
