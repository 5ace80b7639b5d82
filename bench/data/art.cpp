#include "data/art/gaf.h"
#include "demo/writers/gaf.h"

#include <benchmark/benchmark.h>

namespace {

using namespace vh;

// Sprites as the game has them: 64 x 64, a third empty, the rest short runs and mixed pixels.
Bytes sprites(demo::GafCoding coding) {
    std::vector<demo::GafFrame> frames;
    std::uint32_t seed = 1;
    for (int i = 0; i < 512; ++i) {
        demo::Canvas picture(64, 64, 9);
        for (int y = 0; y < 64; ++y)
            for (int x = 10; x < 54;) {
                seed = seed * 1664525 + 1013904223;
                const auto index = static_cast<std::uint8_t>(seed >> 24);
                for (int end = x + 1 + static_cast<int>(seed >> 8 & 3); x < end; ++x)
                    picture.set(x, y, index);
            }
        frames.push_back({picture, 32, 32, 9, coding, 2, {}});
    }
    return demo::writeGaf({{"sprite", frames}});
}

void gafToRgba(benchmark::State& state, demo::GafCoding coding, int keyIndex) {
    const Bytes file = sprites(coding);
    gaf::Palette palette;
    for (std::size_t i = 0; i < 256; ++i) palette.colors[i].red = static_cast<std::uint8_t>(i);
    for (auto _ : state) benchmark::DoNotOptimize(gaf::load(file, palette, keyIndex, "sprites"));
    state.SetBytesProcessed(state.iterations() * 512 * 64 * 64 * 4);
}

BENCHMARK_CAPTURE(gafToRgba, runs, demo::GafCoding::Runs, gaf::noKey)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(gafToRgba, raw, demo::GafCoding::Raw, gaf::noKey)->Unit(benchmark::kMillisecond);
BENCHMARK_CAPTURE(gafToRgba, raw_keyed, demo::GafCoding::Raw, 5)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
