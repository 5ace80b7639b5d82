#pragma once

#include "client/terrain/map_view.h"
#include "tests/support/data_set.h"
#include "ui/gfx/points.h"

#include <random>
#include <thread>

namespace vh::test {

// A map in which a pixel that is out of place shows: every block is a random one of `tiles` tiles of noise.
inline tnt::Map noiseMap(int blocksWide, int blocksHigh, int tiles = 200) {
    tnt::Map map;
    map.tilesWide = blocksWide;
    map.tilesHigh = blocksHigh;
    map.width = 2 * blocksWide;
    map.height = 2 * blocksHigh;
    map.tileCount = tiles;
    std::minstd_rand random(1);
    map.tileGfx.resize(std::size_t(tiles) * tnt::tilePixels);
    for (std::uint8_t& index : map.tileGfx) index = std::uint8_t(random());
    map.tileMap.resize(blocksWide * blocksHigh);
    for (std::uint16_t& tile : map.tileMap) tile = std::uint16_t(random() % tiles);
    return map;
}

// No colour of the palette is magenta, and no blend of them is.
constexpr SDL_Color noiseColour(int index) {
    return {Uint8(index), Uint8(64 + index / 2), Uint8(index * 7), 255};
}

inline SDL_Color colourAt(const tnt::Map& map, int x, int z) {
    const std::size_t tile = map.tileMap[z / 32 * map.tilesWide + x / 32];
    return noiseColour(map.tileGfx[tile * tnt::tilePixels + z % 32 * 32 + x % 32]);
}

inline Bytes noisePalette() {
    Bytes file;
    for (int index = 0; index < 256; ++index) {
        const SDL_Color colour = noiseColour(index);
        file.insert(file.end(), {colour.r, colour.g, colour.b, 0});
    }
    return file;
}

inline hpi::Vfs noiseData() { return dataSet({{"palettes/palette.pal", noisePalette()}}); }

// Draws until the chunks have taken over.
inline void settle(terrain::MapView& view, const terrain::MapWindow& window) {
    for (view.draw(window); !view.settled(); view.draw(window))
        std::this_thread::sleep_for(std::chrono::milliseconds(1));
}

// The pixels of the renderer that are not the map as it looks from (x, z) at zoom 1.
inline int wrongMapPixels(Gpu& gpu, const tnt::Map& map, int x, int z) {
    const Bytes pixels = readPixels(gpu);
    const int width = gpu.outputSize().w;
    int wrong = 0;
    for (int at = 0; 4 * at < std::ssize(pixels); ++at)
        wrong += colourAt(map, x + at % width, z + at / width) !=
                 SDL_Color{pixels[4 * at], pixels[4 * at + 1], pixels[4 * at + 2], 255};
    return wrong;
}

}  // namespace vh::test
