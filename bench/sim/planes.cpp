#include "sim/planes/nav_grid.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <random>

using namespace vh::sim;

namespace {

// Hills, a lake and woods, so that grids differ and rows fall apart as on a real map.
struct Map {
    std::int32_t side;
    std::vector<std::uint8_t> heights;
    PackedWhenKept<std::uint8_t> overlay;
    std::vector<NavGrid> grids;

    explicit Map(std::int32_t cells, int classes = 25) : side(cells) {
        const auto count = static_cast<std::size_t>(side) * static_cast<std::size_t>(side);
        heights.resize(count);
        for (std::int32_t z = 0; z < side; ++z) {
            for (std::int32_t x = 0; x < side; ++x) {
                const double hills = 60 * std::sin(x / 31.0) * std::cos(z / 43.0) +
                                     35 * std::sin((x + 2 * z) / 97.0) +
                                     25 * std::sin(x / 7.0) * std::sin(z / 9.0);
                heights[static_cast<std::size_t>(z * side + x)] = static_cast<std::uint8_t>(120 + hills);
            }
        }
        overlay.assign(count, 0);
        std::mt19937 random(1);
        for (std::size_t tree = 0; tree < count / 50; ++tree) overlay[random() % count] = 1;
        for (int i = 0; i < classes; ++i) {
            NavGrid& grid = grids.emplace_back(heights, side, side, 60,
                                               NavLimits{12 + 2 * i, 20 + 3 * i, 20 + i, -10000});
            grid.blockOverlay = &overlay;
        }
    }

    void cover(const CellRect& cells, bool covered) {
        for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z) {
            for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x) {
                overlay[static_cast<std::size_t>(z * side + x)] = covered;
            }
        }
        for (NavGrid& grid : grids) grid.overlayChanged(cells);
    }

    // Twenty of the grids are asked, each for a body of another size.
    void ask() const {
        for (std::size_t i = 0; i < 20 && i < grids.size(); ++i) {
            benchmark::DoNotOptimize(
                grids[i].components(1 + static_cast<std::int32_t>(i % 5)).componentAt({9, 9}));
        }
    }
};

// An 8 x 8 yard is placed, the regions of 20 sets are asked for, and the same again without it.
void yard(benchmark::State& state) {
    Map map(1024);
    map.ask();
    for (auto _ : state) {
        for (const bool covered : {true, false}) {
            map.cover({500, 300, 8, 8}, covered);
            map.ask();
        }
    }
}
BENCHMARK(yard)->Unit(benchmark::kMicrosecond);

// A wall closes and halves the map; one set is asked.
void wall(benchmark::State& state) {
    Map map(1024, 1);
    const NavGrid& grid = map.grids[0];
    grid.components(2);
    bool covered = false;
    for (auto _ : state) {
        map.cover({0, 500, 1024, 3}, covered = !covered);
        benchmark::DoNotOptimize(grid.components(2).componentAt({9, 9}));
    }
}
BENCHMARK(wall)->Unit(benchmark::kMicrosecond);

void freshLabels(benchmark::State& state) {
    const Map map(1024, 1);
    NavGrid grid = map.grids[0];
    grid.clearances();
    for (auto _ : state) {
        CompGrid regions(2);
        regions.follow(grid);
        benchmark::DoNotOptimize(regions.componentAt({9, 9}));
    }
}
BENCHMARK(freshLabels)->Unit(benchmark::kMicrosecond);

void regionOfACell(benchmark::State& state) {
    const Map map(1024, 1);
    const CompGrid& regions = map.grids[0].components(2);
    std::mt19937 random(3);
    std::vector<Cell> cells(4096);
    for (Cell& cell : cells)
        cell = {static_cast<std::int32_t>(random() % 1024), static_cast<std::int32_t>(random() % 1024)};
    for (auto _ : state) {
        for (const Cell cell : cells) benchmark::DoNotOptimize(regions.componentAt(cell));
    }
    state.SetItemsProcessed(state.iterations() * 4096);
}
BENCHMARK(regionOfACell)->Unit(benchmark::kMicrosecond);

// What match setup does for a map of the largest size: grids, clearances and regions.
void setUp(benchmark::State& state) {
    Map map(2048, 0);
    for (auto _ : state) {
        map.grids.clear();
        for (int i = 0; i < 25; ++i) {
            NavGrid& grid = map.grids.emplace_back(map.heights, 2048, 2048, 60,
                                                   NavLimits{12 + 2 * i, 20 + 3 * i, 20 + i, -10000});
            grid.blockOverlay = &map.overlay;
        }
        map.ask();
    }
}
BENCHMARK(setUp)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
