/*
 * Builds the mask sheet and the grey table of the fog from the palette and a file of edge pieces.
 * The name of a sequence chooses the row of the sheet and the number of a frame chooses the
 * column; of the frame itself only the transparency is used. An exception on the way discards the
 * whole result, and loadFogArt turns it into an empty optional.
 */
#include "client/terrain/fog_art.h"

#include "base/ascii.h"
#include "base/report.h"
#include "data/archives/vfs.h"
#include "data/art/gaf.h"

#include <algorithm>

namespace vh::terrain {
namespace {

constexpr int clearIndex = 9;
constexpr std::uint8_t fogged = 255;

// Compares squared distances: for level 100 the colour 110, 100, 90 scores 100 + 0 + 100 = 200.
// The first of equally near colours wins.
gaf::Color nearestToGrey(const gaf::Palette& palette, int level) {
    return std::ranges::min(palette.colors, {}, [level](gaf::Color colour) {
        const int red = colour.red - level, green = colour.green - level, blue = colour.blue - level;
        return red * red + green * green + blue * blue;
    });
}

// No two of its colours are equal, so the key colour makes one index transparent and no other.
gaf::Palette greyRamp() {
    gaf::Palette ramp;
    std::uint8_t level = 0;
    for (gaf::Color& colour : ramp.colors) {
        colour = {level, level, level, 255};
        ++level;
    }
    return ramp;
}

// The order of the names is the order of the rows, and the fog shader relies on it by adding 4 to
// reach the black ones: "black2" gives 5.
std::optional<int> bandOf(std::string_view name) {
    constexpr std::array names{"gray1", "gray2", "gray3", "gray4", "black1", "black2", "black3", "black4"};
    const auto found = std::ranges::find_if(names, [&](const char* known) { return sameName(name, known); });
    return found == names.end() ? std::nullopt : std::optional<int>(found - names.begin());
}

void stamp(const gaf::Frame& frame, int band, int piece, Bytes& masks) {
    constexpr int side = FogArt::pieceSide;
    for (int y = 0; y < side; ++y)
        for (int x = 0; x < side; ++x) {
            // The frame's offset names the pixel that lands in the piece's top left corner: with
            // an xOffset of 3, column 3 goes to x = 0. Places outside the frame stay clear.
            const int column = x + frame.xOffset, row = y + frame.yOffset;
            if (column < 0 || column >= frame.width || row < 0 || row >= frame.height) continue;
            if (frame.pixels[4 * (std::size_t(row) * frame.width + column) + 3] != 0)
                masks[(band * side + y) * FogArt::sheetWidth + piece * side + x] = fogged;
        }
}

FogArt readFogArt(const hpi::Vfs& data) {
    FogArt art;
    const auto palette = gaf::Palette::fromBytes(data.read("palettes/palette.pal"), "palette.pal");
    for (int level = 0; level < 256; ++level) art.greyToPalette[level] = nearestToGrey(palette, level);

    // Sequences with other names are skipped, and so are frames past the fourteenth. Pieces that
    // are absent leave their part of the sheet at zero.
    for (const gaf::Sequence& pieces :
         gaf::load(data.read("anims/fog.gaf"), greyRamp(), clearIndex, "fog.gaf"))
        if (const std::optional<int> band = bandOf(pieces.name))
            for (int piece = 0; piece < std::min<int>(FogArt::pieceCount, pieces.frames.size()); ++piece)
                stamp(pieces.frames[piece], *band, piece, art.masks);
    return art;
}

}  // namespace

std::optional<FogArt> loadFogArt(const hpi::Vfs& data) {
    try {
        FogArt art = readFogArt(data);
        logLine("fog: retail pieces loaded, %zu fog pixels",
                std::size_t(std::ranges::count(art.masks, fogged)));
        return art;
    } catch (const std::exception& error) {
        logLine("fog: retail art unavailable (%s)", error.what());
        return std::nullopt;
    }
}

}  // namespace vh::terrain
