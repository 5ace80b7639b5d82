#include "data/maps/minimap.h"

#include "data/art/palette.h"
#include "data/maps/tnt.h"

#include <benchmark/benchmark.h>
#include <random>

namespace {

// 1024 x 1024 cells with a given number of tile graphics.
vh::tnt::Map makeMap(int tileCount) {
    std::mt19937 random(1);
    vh::tnt::Map map;
    map.width = map.height = 1024;
    map.tilesWide = map.tilesHigh = 512;
    map.tileCount = tileCount;
    map.tileGfx.resize(static_cast<std::size_t>(tileCount) * vh::tnt::tilePixels);
    for (auto& pixel : map.tileGfx) pixel = static_cast<std::uint8_t>(random());
    map.tileMap.resize(512 * 512);
    for (auto& tile : map.tileMap)
        tile = static_cast<std::uint16_t>(random() % static_cast<unsigned>(tileCount));
    return map;
}

void minimapOfLargeMap(benchmark::State& state) {
    vh::tnt::Map map = makeMap(static_cast<int>(state.range(0)));
    vh::gaf::Palette palette;
    std::mt19937 random(2);
    for (auto& color : palette.colors) {
        const auto channel = [&random] { return static_cast<std::uint8_t>(random()); };
        color = {channel(), channel(), channel(), 255};
    }
    for (auto _ : state) vh::terrain::generateMinimap(map, palette, {});
}
// A hand-made map has a few thousand tiles; 65,536 is the most that a file may hold.
BENCHMARK(minimapOfLargeMap)->Arg(4000)->Arg(65536)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
