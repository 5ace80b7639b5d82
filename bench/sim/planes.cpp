/*
 * Times the upkeep of the grids that movement reads: passability by class, search planes by type,
 * and the labels of connected regions. A made-up map supplies 25 unit types that differ in slope,
 * depth and size. Some benchmarks build these layers from nothing, others change a few cells and
 * ask again, and the last two copy the whole terrain.
 */
#include "sim/planes/blocking.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/search_grades.h"
#include "sim/planes/terrain.h"
#include "sim/world/world.h"

#include <benchmark/benchmark.h>
#include <cmath>
#include <random>

using namespace vh::sim;

namespace {

// Hills, a lake and woods, so that grids differ and rows fall apart as on a real map.
struct Map {
    // Holds the inputs beside the world built from them, so that setUp can build the terrain again
    // from the same heights and codes.
    std::int32_t side;
    std::vector<std::uint8_t> heights;
    std::vector<std::uint16_t> codes;
    // Elements of a std::map keep their addresses as it grows, so the pointers in asked stay
    // valid.
    std::map<std::string, UnitType> types;
    std::vector<const UnitType*> asked;
    World world;
    // Bound to this object's own world, which has to be declared first. A copied Map would still
    // refer to the terrain of the one it was copied from.
    Terrain& terrain = world.terrain;

    explicit Map(std::int32_t cells) : side(cells) {
        const auto count = static_cast<std::size_t>(side) * static_cast<std::size_t>(side);
        heights.resize(count);
        for (std::int32_t z = 0; z < side; ++z) {
            for (std::int32_t x = 0; x < side; ++x) {
                // The amplitudes add up to 120, so 120 + hills stays between 0 and 240 and fits a
                // byte.
                const double hills = 60 * std::sin(x / 31.0) * std::cos(z / 43.0) +
                                     35 * std::sin((x + 2 * z) / 97.0) +
                                     25 * std::sin(x / 7.0) * std::sin(z / 9.0);
                heights[static_cast<std::size_t>(z * side + x)] = static_cast<std::uint8_t>(120 + hills);
            }
        }
        codes.assign(count, cell_code::empty);
        std::mt19937 random(1);
        for (std::size_t tree = 0; tree < count / 50; ++tree) codes[random() % count] = cell_code::blocker;

        // 25 classes; 20 of them with bodies of different sizes that move.
        for (int i = 0; i < 25; ++i) {
            // Numbers start at 10 so that all names have two digits, and the map sorts them in the
            // order of their index.
            UnitType& type = types["type" + std::to_string(10 + i)];
            type.index = static_cast<std::uint16_t>(i);
            type.maxSlope = 12 + 2 * i;
            type.maxWaterSlope = 20 + 3 * i;
            type.maxWaterDepth = 20 + i;
            // Sizes go round from 1 to 5 cells: type 1 has 2, type 7 has 3.
            type.footprintX = type.footprintZ = 1 + i % 5;
            // The comparison gives 1 or 0: the first twenty types move, the last five stand still.
            type.maxVelocity = Fixed::fromInt(i < 20);
            asked.push_back(&type);
        }
        setUp();
    }

    // Terrain comes first, then the classes, then a grid for each type, and last the regions of
    // those grids.
    void setUp() {
        setTerrain(terrain, heights, side, side, 60, codes);
        buildNavClasses(terrain, types);
        for (const UnitType* type : asked) navFor(terrain, type);
        prebuildComponents(terrain, asked);
    }

    void buildSearchPlanes() {
        for (const UnitType* type : asked) {
            // Types that cannot move get no search plane, which leaves 20 of the 25.
            if (type->maxVelocity <= Fixed()) continue;
            // The reference is used before the next emplace_back, which may move the planes.
            SearchGradePlane& plane = terrain.searchPlanes.emplace_back();
            plane.type = type;
            buildSearchPlane(world, plane);
        }
    }
};

// An 8 x 8 yard is placed on 25 grids and 20 search planes, the regions of 20 sets are asked for, and the
// same again without it.
void yard(benchmark::State& state) {
    Map map(1024);
    map.buildSearchPlanes();
    UnitType factory;
    factory.footprintX = factory.footprintZ = 8;
    // One character for each of the 8 x 8 cells.
    factory.yardMap = std::string(64, 'o');
    for (auto _ : state) {
        // Placed and removed within one iteration, so that the next one finds the ground free
        // again.
        for (const bool covered : {true, false}) {
            blockFoot(map.world, factory, 8000, 5000, covered);
            prebuildComponents(map.terrain, map.asked);
        }
    }
}
BENCHMARK(yard)->Unit(benchmark::kMicrosecond);

// A wall closes and halves the map; one set is asked.
void wall(benchmark::State& state) {
    Map map(1024);
    // Keeps one grid alone, so a change updates no others. It has to come before the reference to
    // that grid is taken.
    map.terrain.classNavs.resize(1);
    const NavGrid& grid = map.terrain.classNavs[0].grid;
    bool covered = false;
    for (auto _ : state) {
        // Three full rows of cells from z 500. The first iteration closes the wall, the second
        // opens it, and so on.
        blockCells(map.world, {0, 500, 1024, 3}, covered = !covered);
        benchmark::DoNotOptimize(grid.components(2).componentAt({9, 9}));
    }
}
BENCHMARK(wall)->Unit(benchmark::kMicrosecond);

void freshSearchPlane(benchmark::State& state) {
    Map map(1024);
    map.world.runtime.wantedWorkers = static_cast<int>(state.range(0));
    SearchGradePlane plane;
    plane.type = map.asked[1];  // 2 x 2 cells
    for (auto _ : state) buildSearchPlane(map.world, plane);
}
// Runs without workers and with three. Real time is measured because the processor time of this
// thread would leave out what workers do.
BENCHMARK(freshSearchPlane)->Unit(benchmark::kMicrosecond)->Arg(0)->Arg(3)->UseRealTime();

// Around one unit that has begun to move.
void refreshedBody(benchmark::State& state) {
    Map map(1024);
    SearchGradePlane plane;
    plane.type = map.asked[1];
    buildSearchPlane(map.world, plane);
    std::mt19937 random(3);
    for (auto _ : state) {
        // Corners go up to 999, so the 2 x 2 cells lie inside the map of 1024.
        refreshSearchRect(
            map.world, plane,
            {static_cast<std::int32_t>(random() % 1000), static_cast<std::int32_t>(random() % 1000), 2, 2});
    }
}
BENCHMARK(refreshedBody);

void freshLabels(benchmark::State& state) {
    const Map map(1024);
    for (auto _ : state) {
        // A new object each time, so no labels are left over from the iteration before.
        CompGrid regions(2);
        regions.follow(map.terrain.classNavs[0].grid);
        benchmark::DoNotOptimize(regions.componentAt({9, 9}));
    }
}
BENCHMARK(freshLabels)->Unit(benchmark::kMicrosecond);

void regionOfACell(benchmark::State& state) {
    const Map map(1024);
    const CompGrid& regions = map.terrain.classNavs[0].grid.components(2);
    std::mt19937 random(3);
    // Cells are drawn in advance, so that the loop times the lookups and not the random numbers.
    std::vector<Cell> cells(4096);
    for (Cell& cell : cells)
        cell = {static_cast<std::int32_t>(random() % 1024), static_cast<std::int32_t>(random() % 1024)};
    for (auto _ : state) {
        for (const Cell cell : cells) benchmark::DoNotOptimize(regions.componentAt(cell));
    }
    state.SetItemsProcessed(state.iterations() * 4096);
}
BENCHMARK(regionOfACell)->Unit(benchmark::kMicrosecond);

// From the heights of the largest map to the last region of 25 classes.
void setUp(benchmark::State& state) {
    Map map(2048);
    for (auto _ : state) map.setUp();
}
BENCHMARK(setUp)->Unit(benchmark::kMillisecond);

void copyTerrain(benchmark::State& state) {
    Map map(1024);
    map.buildSearchPlanes();
    for (auto _ : state) {
        // The copy is destroyed within the iteration, so its release is timed too.
        Terrain copy = map.terrain;
        benchmark::DoNotOptimize(copy.landNav.width);
    }
}
BENCHMARK(copyTerrain)->Unit(benchmark::kMillisecond);

void keepTerrain(benchmark::State& state) {
    Map map(1024);
    map.buildSearchPlanes();
    for (auto _ : state) {
        // Declared before the copy, so it is in force while the copy is made and until after that
        // copy is destroyed.
        const KeyframeScope keeping;
        Terrain copy = map.terrain;
        benchmark::DoNotOptimize(copy.landNav.width);
    }
}
BENCHMARK(keepTerrain)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
