/*
 * Makes a small picture of a whole map, with one mean colour for each tile. The tile graphics are
 * shrunk first, each once however often the map uses it, and the picture is then put together from
 * them by way of the tile map. Once a stop is requested the painting loops end early, and what
 * they have not reached stays unpainted.
 */
#include "client/hud/minimap_picture.h"

#include "data/maps/minimap.h"
#include "data/maps/tnt.h"

#include <algorithm>
#include <cstring>

namespace vh::client {
namespace {

using gaf::Color;

constexpr int tileSide = 32, longestSide = 1024;
constexpr Color black{0, 0, 0, 255};

// The sums are divided by the pixel count and rounded down. Even 32 by 32 pixels of 255 add up to
// just 261120, which fits an int.
template <class ColourAt>
Color meanOf(int left, int top, int side, ColourAt colourAt) {
    int red = 0, green = 0, blue = 0;
    for (int y = top; y < top + side; ++y)
        for (int x = left; x < left + side; ++x) {
            const Color colour = colourAt(x, y);
            red += colour.red;
            green += colour.green;
            blue += colour.blue;
        }
    const auto mean = [&](int sum) { return static_cast<std::uint8_t>(sum / (side * side)); };
    return {mean(red), mean(green), mean(blue), 255};
}

// Every tile graphic in `texels` by `texels` colours, one tile after the other.
std::vector<Color> shrunkTiles(const tnt::Map& map, const gaf::Palette& palette, int texels,
                               const std::stop_token& stop) {
    const int step = tileSide / texels;
    std::vector<Color> shrunk;
    for (int tile = 0; tile < map.tileCount && !stop.stop_requested(); ++tile) {
        const std::uint8_t* const pixels = &map.tileGfx[static_cast<std::size_t>(tile) * tnt::tilePixels];
        for (int i = 0; i < texels * texels; ++i)
            shrunk.push_back(meanOf(i % texels * step, i / texels * step, step,
                                    [&](int x, int y) { return palette.colors[pixels[y * tileSide + x]]; }));
    }
    return shrunk;
}

}  // namespace

MapPicture paintMap(const tnt::Map& map, const gaf::Palette& palette, const std::stop_token& stop) {
    const int wide = std::max(map.tilesWide, 1), high = std::max(map.tilesHigh, 1);
    // Halving keeps the step in shrunkTiles whole. For 40 by 60 tiles, 60 * 32 = 1920 is too long
    // and 60 * 16 = 960 fits, so the picture is 640 by 960.
    int texels = tileSide;
    while (texels > 1 && std::max(wide, high) * texels > longestSide) texels /= 2;
    const int width = wide * texels, height = high * texels;

    const std::vector<Color> tiles = shrunkTiles(map, palette, texels, stop);
    const auto [storedWidth, storedHeight] =
        map.minimap.empty() ? std::pair{0, 0} : terrain::minimapContent(map);
    const auto colourAt = [&, w = storedWidth, h = storedHeight](int x, int y) {
        if (map.tileCount > 0) {
            const std::size_t tile = map.tileMap[static_cast<std::size_t>(y / texels * wide + x / texels)];
            // Tile, then row, then column in the shrunk tiles: with 16 texels, tile 3, x 37 and y
            // 18 give (3 * 16 + 2) * 16 + 5 = 805. A stopped shrunkTiles leaves the list short,
            // which the next line catches.
            const std::size_t at = (tile * texels + y % texels) * texels + x % texels;
            return at < tiles.size() ? tiles[at] : black;
        }
        if (w <= 0 || h <= 0) return black;
        // minimapWidth is the length of a stored row, while w is the part of it that is sampled.
        const Color colour = palette.colors[map.minimap[static_cast<std::size_t>(
            y * h / height * map.minimapWidth + x * w / width)]];
        return Color{colour.red, colour.green, colour.blue, 255};
    };

    std::vector<Color> colours(static_cast<std::size_t>(width * height));
    for (int y = 0; y < height && !stop.stop_requested(); ++y)
        for (int x = 0; x < width; ++x) colours[static_cast<std::size_t>(y * width + x)] = colourAt(x, y);

    MapPicture picture{{width, height, Bytes(colours.size() * sizeof(Color))},
                       static_cast<float>(wide * tileSide),
                       static_cast<float>(high * tileSide),
                       {},
                       wide,
                       high};
    std::memcpy(picture.image.pixels.data(), colours.data(), picture.image.pixels.size());
    // Taken from the finished picture, so it works the same for either source.
    for (int tile = 0; tile < wide * high; ++tile)
        picture.tileColours.push_back(
            meanOf(tile % wide * texels, tile / wide * texels, texels,
                   [&](int x, int y) { return colours[static_cast<std::size_t>(y * width + x)]; }));
    return picture;
}

}  // namespace vh::client
