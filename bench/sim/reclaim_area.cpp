// Hundreds of builders are told to reclaim a whole map full of trees: the dearest tick of their first minute.

#include "sim/commands/commands.h"
#include "sim/planes/features.h"
#include "tests/support/demo_match.h"

#include <cstdio>
#include <ctime>

using namespace vh;

// Plants copies of the first thing that can be reclaimed on every third cell, row by row.
static void plantUpTo(sim::World& world, std::size_t count) {
    sim::Terrain& terrain = world.terrain;
    // Taken by value, because addFeature may enlarge the list while trees are planted. The map
    // must hold at least one reclaimable feature of a single cell.
    sim::Feature tree = *std::ranges::find_if(terrain.features, [&](const sim::Feature& feature) {
        return feature.footprintX == 1 &&
               terrain.featTypes[static_cast<std::size_t>(feature.type)].reclaimable;
    });
    // The count is the total for the map, including features that were there before. Planting
    // stops there, or earlier if the map has no more room.
    for (std::int32_t z = 3; z < terrain.mapHeight - 3; z += 3)
        for (std::int32_t x = 3; x < terrain.mapWidth - 3 && terrain.features.size() < count; x += 3) {
            const std::size_t cell = terrain.landNav.indexOf({x, z});
            // Cells that hold a feature or a unit's body are passed over.
            if (sim::features::typeAt(terrain, {x, z}) || world.movement.groundCells[cell] != 0) continue;
            // The cell's index serves as the id, so no two planted copies share one.
            tree.id = static_cast<std::int32_t>(cell);
            tree.x = sim::centreOf(x, 1);
            tree.z = sim::centreOf(z, 1);
            sim::features::addFeature(world, tree);
        }
}

int main() {
    test::DemoMatch match("broadlevels");
    sim::World& world = match.world;
    world.runtime.wantedWorkers = 0;
    const std::vector<std::int32_t> builders = match.addRows("tareng", 480, 24, 900, 900, 180);
    plantUpTo(world, 20000);
    for (int tick = 0; tick < 30; ++tick) world.tick();
    // The area reaches to 6144 map units, which is 384 cells of 16. All builders get the order
    // before the first measured tick.
    for (const std::int32_t id : builders)
        applyCommand(world, match.types,
                     {.type = net::Cmd::ReclaimArea, .unit = id, .x2 = 6144, .z2 = 6144, .order = {}});

    const auto standing = [&] {
        return std::ranges::count(world.terrain.features, true, &sim::Feature::alive);
    };
    // Counted after planting; the difference at the end is what was taken.
    const auto before = standing();
    constexpr int ticks = 1800;
    double worst = 0, sum = 0;
    int worstTick = 0;
    for (int tick = 0; tick < ticks; ++tick) {
        // Processor time of the whole process, so waiting for other programs does not count.
        const std::clock_t start = std::clock();
        world.tick();
        const double ms = 1000.0 * static_cast<double>(std::clock() - start) / CLOCKS_PER_SEC;
        sum += ms;
        // Remembers the tick along with its time, so that the dearest one can be found again.
        if (ms > worst) worst = ms, worstTick = tick;
    }
    std::printf("%zu builders took %td of %td features: %.2f ms a tick, %.2f ms at worst (tick %d)\n",
                builders.size(), before - standing(), before, sum / ticks, worst, worstTick);
}
