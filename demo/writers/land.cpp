/*
 * Serializes pictures of land with their cell data into two binary layouts, and shrinks a picture
 * to the small overview that one of them embeds. Both writers put down a header whose offsets are
 * not yet known, append the blocks while noting where each begins, and patch the offsets in
 * afterwards. Tiles are counted by size, 1024 bytes for 32 x 32 pixels, so the tile bank must hold
 * whole tiles.
 */
#include "demo/writers/land.h"

#include "demo/art/palette.h"
#include "demo/writers/writers.h"

#include <algorithm>

namespace vh::demo {

// Scales by the longer side, which fills 252 pixels while the other keeps its proportion: 4 x 8
// tiles become 126 x 252. The rest stays mapVoid. Needs at least one tile, as the longer side is a
// divisor.
Canvas minimap(const TileMap& picture) {
    constexpr int size = 252;
    const int longest = std::max(picture.tilesWide, picture.tilesHigh);
    const int width = picture.tilesWide * size / longest, height = picture.tilesHigh * size / longest;
    Canvas small(size, size, colors::mapVoid);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x) {
            const int left = x * picture.tilesWide * TileMap::tileSize / width;
            const int top = y * picture.tilesHigh * TileMap::tileSize / height;
            // Source pixels that one small pixel covers each way, at least 1 so that count cannot
            // stay zero. The loops take every second one: 32 tiles give 1024 / 252 = 4, thus four
            // samples.
            const int reach = std::max(longest * TileMap::tileSize / size, 1);
            int r = 0, g = 0, b = 0, count = 0;
            for (int dy = 0; dy < reach; dy += 2)
                for (int dx = 0; dx < reach; dx += 2) {
                    const Rgb color = palette()[picture.at(left + dx, top + dy)];
                    r += color.r, g += color.g, b += color.b, ++count;
                }
            small.at(x, y) =
                nearest({static_cast<std::uint8_t>(r / count), static_cast<std::uint8_t>(g / count),
                         static_cast<std::uint8_t>(b / count)});
        }
    return small;
}

Bytes writeTnt(const MapFile& map) {
    constexpr std::uint32_t headerBytes = 64;
    Writer file;
    file.bytes.reserve(map.picture.tiles.size() + 8 * map.heights.size() + (1 << 17));
    file.u32(0x2000);
    file.u32(map.width);
    file.u32(map.height);
    // The table starts at byte 12. The 52 bytes kept here are filled at the end, once each block
    // has its place.
    const std::uint32_t offsets = file.at();
    file.field({}, headerBytes - offsets);

    const std::uint32_t places = file.at();
    for (std::uint16_t tile : map.picture.places) file.u16(tile);
    const std::uint32_t cells = file.at();
    // Four bytes a cell. The loop goes by heights, so features must be at least as long.
    for (std::size_t i = 0; i < map.heights.size(); ++i)
        file.u8(map.heights[i]), file.u16(map.features[i]), file.u8(0);
    const std::uint32_t tiles = file.at();
    file.add(map.picture.tiles);
    const std::uint32_t names = file.at();
    for (std::size_t i = 0; i < map.featureNames.size(); ++i)
        file.u32(i), file.field(map.featureNames[i], 128);
    const std::uint32_t overview = file.at();
    const Canvas small = minimap(map.picture);
    file.u32(small.width), file.u32(small.height);
    file.add(small.pixels);

    const auto tileCount = static_cast<std::uint32_t>(map.picture.tiles.size() / 1024);
    const auto nameCount = static_cast<std::uint32_t>(map.featureNames.size());
    std::uint32_t at = offsets;
    // The order of this list is the order of the header's fields, four bytes each.
    for (std::uint32_t value : {places, cells, tiles, tileCount, nameCount, names,
                                static_cast<std::uint32_t>(map.seaLevel), overview, std::uint32_t{1}})
        file.patch32(at, value), at += 4;
    return file.bytes;
}

Bytes writeSct(const TileMap& picture, const std::vector<std::uint8_t>& heights, int version) {
    Writer file;
    file.bytes.reserve(picture.tiles.size() + 9 * heights.size() + 1024);
    file.u32(version);
    file.u32(0);
    file.u32(picture.tiles.size() / 1024);
    const std::uint32_t tilesAt = file.at();
    file.u32(0);
    file.u32(picture.tilesWide);
    file.u32(picture.tilesHigh);
    const std::uint32_t dataAt = file.at();
    file.u32(0);

    file.patch32(tilesAt, file.at());
    file.add(picture.tiles);
    file.patch32(dataAt, file.at());
    for (std::uint16_t tile : picture.places) file.u16(tile);
    // A cell takes 8 bytes in version 2 and otherwise 4, the height first.
    for (std::uint8_t height : heights) file.u8(height), file.field({}, version == 2 ? 7 : 3);
    return file.bytes;
}

}  // namespace vh::demo
