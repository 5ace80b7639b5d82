/*
 * Draws a minimap by picking one tile for each pixel and painting the palette index nearest to
 * that tile's mean colour. minimapPreview turns the indexes into RGBA and leaves the map alone,
 * while generateMinimap stores them in the map. Both ask hasGraphics first, because TileColors
 * reads the pixels of a tile without a bounds check.
 */
#include "data/maps/minimap.h"

#include "data/art/palette.h"
#include "data/maps/tnt.h"

#include <algorithm>
#include <array>
#include <limits>
#include <stdexcept>

namespace vh::terrain {

namespace {

// The palette index that comes nearest to the mean colour of each tile. Worked out when a tile is first seen:
// large maps have more tiles than a minimap has pixels.
class TileColors {
  public:
    TileColors(const tnt::Map& source, const gaf::Palette& palette)
        : map(source), found(static_cast<std::size_t>(source.tileCount), unknown) {
        for (std::size_t i = 0; i < palette.colors.size(); ++i) {
            const gaf::Color& color = palette.colors[i];
            channels[i] =
                std::uint64_t{color.red} | std::uint64_t{color.green} << 20 | std::uint64_t{color.blue} << 40;
            red[i] = color.red;
            green[i] = color.green;
            blue[i] = color.blue;
        }
        // Needs the channel tables, so it comes after the loop.
        black = nearest(0, 0, 0);
    }

    std::uint8_t at(std::size_t place) {
        // A place outside the tile map gets the first index past the end, so the next line covers
        // both it and an index without a tile.
        const std::size_t tile = place < map.tileMap.size() ? map.tileMap[place] : found.size();
        if (tile >= found.size()) return black;
        if (found[tile] == unknown) found[tile] = ofTile(tile);
        return static_cast<std::uint8_t>(found[tile]);
    }

  private:
    // Lies outside 0 to 255, which are all valid palette indexes; hence the 16-bit entries in
    // found.
    static constexpr std::int16_t unknown = -1;

    const tnt::Map& map;
    std::vector<std::int16_t> found;
    std::uint8_t black = 0;
    // The three channels of a colour side by side, 20 bits each: room for the sum of a tile's 1024 pixels.
    std::array<std::uint64_t, 256> channels;
    std::array<std::int32_t, 256> red, green, blue;

    std::uint8_t ofTile(std::size_t tile) const {
        const std::uint8_t* pixels = map.tileGfx.data() + tile * tnt::tilePixels;
        std::uint64_t sum = 0;
        // The largest sum in a channel is 1024 * 255 = 261120, below 2^20, so no channel carries
        // into the next.
        for (int i = 0; i < tnt::tilePixels; ++i) sum += channels[pixels[i]];
        const auto mean = [sum](int shift) {
            return static_cast<std::int32_t>((sum >> shift & 0xFFFFF) / tnt::tilePixels);
        };
        return nearest(mean(0), mean(20), mean(40));
    }

    std::uint8_t nearest(std::int32_t r, std::int32_t g, std::int32_t b) const {
        // The index stands below the distance: the smallest number then names the nearest colour, and the
        // first of equally near ones, without a branch.
        std::int32_t best = std::numeric_limits<std::int32_t>::max();
        // Distance 3 at index 7 gives 775 and at index 9 gives 777; the minimum 775 holds 7 in its
        // low byte. The largest value, 195075 * 256 + 255, fits in 32 bits.
        for (std::int32_t i = 0; i < 256; ++i) {
            const auto color = static_cast<std::size_t>(i);
            const std::int32_t dr = red[color] - r, dg = green[color] - g, db = blue[color] - b;
            best = std::min(best, (dr * dr + dg * dg + db * db) * 256 + i);
        }
        return static_cast<std::uint8_t>(best & 255);
    }
};

// tileCount may be set while tileGfx is empty, as after Map::loadWithoutGraphics, so the size of
// the graphics is compared too.
bool hasGraphics(const tnt::Map& map) {
    return map.tilesWide > 0 && map.tilesHigh > 0 && map.tileCount > 0 &&
           map.tileGfx.size() / tnt::tilePixels >= static_cast<std::size_t>(map.tileCount);
}

Bytes drawMinimap(const tnt::Map& map, const gaf::Palette& palette) {
    const auto [width, height] = vhMinimapFit(map.tilesWide, map.tilesHigh);
    TileColors colors(map, palette);
    Bytes minimap(std::size_t{minimapSide} * minimapSide);
    for (std::int32_t y = 0; y < height; ++y)
        for (std::int32_t x = 0; x < width; ++x) {
            // Rounds down, so the last pixel stays inside the map: with 100 tiles on 252 pixels,
            // pixel 251 takes column 99.
            const std::int32_t column = x * map.tilesWide / width;
            const std::int32_t row = y * map.tilesHigh / height;
            minimap[static_cast<std::size_t>(y * minimapSide + x)] =
                colors.at(static_cast<std::size_t>(row * map.tilesWide + column));
        }
    return minimap;
}

}  // namespace

std::pair<std::int32_t, std::int32_t> vhMinimapFit(std::int32_t columns, std::int32_t rows) {
    // The 1 keeps the division from zero when both sides are empty. For 100 x 50 tiles the shares
    // are 252 and 126; a very thin side still gets one pixel.
    const std::int32_t longer = std::max({columns, rows, 1});
    const auto share = [longer](std::int32_t side) { return std::max(side * minimapSide / longer, 1); };
    return {share(columns), share(rows)};
}

std::pair<std::int32_t, std::int32_t> minimapContent(const tnt::Map& map) {
    // A picture of any other size counts as covered by the map in full.
    const bool isFitted = map.tilesWide > 0 && map.tilesHigh > 0 && map.minimapWidth == minimapSide &&
                          map.minimapHeight == minimapSide;
    return isFitted ? vhMinimapFit(map.tilesWide, map.tilesHigh)
                    : std::pair(map.minimapWidth, map.minimapHeight);
}

MinimapPicture minimapPreview(const tnt::Map& map, const gaf::Palette& palette, const StopToken& cancel) {
    MinimapPicture picture;
    if (!hasGraphics(map) || isStopped(cancel)) return picture;
    const Bytes minimap = drawMinimap(map, palette);
    std::tie(picture.contentWidth, picture.contentHeight) = vhMinimapFit(map.tilesWide, map.tilesHigh);
    // A stop here leaves pixels empty although the content size is already set.
    if (isStopped(cancel)) return picture;
    picture.pixels.reserve(minimap.size() * 4);
    for (const std::uint8_t index : minimap) {
        const gaf::Color& color = palette.colors[index];
        picture.pixels.insert(picture.pixels.end(), {color.red, color.green, color.blue, color.alpha});
    }
    return picture;
}

void generateMinimap(tnt::Map& map, const gaf::Palette& palette, const StopToken& cancel) {
    if (!hasGraphics(map)) return;
    Bytes minimap = drawMinimap(map, palette);
    // Comes before the first change, so a cancelled call leaves the old minimap in place.
    if (isStopped(cancel)) throw std::runtime_error("Save cancelled");
    map.minimapWidth = minimapSide;
    map.minimapHeight = minimapSide;
    map.minimap = std::move(minimap);
}

}  // namespace vh::terrain
