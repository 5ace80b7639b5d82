#include "sim/world/world.h"

#include "sim/core/require.h"

#include <algorithm>

namespace vh::sim {

std::int32_t World::gameRand(std::int32_t n, std::source_location where) {
    const std::int32_t before = clock.gameSeed;
    const std::int32_t result = sim::gameRand(clock.gameSeed, n);
    if (runtime.randTrace && n >= 2)
        runtime.randTrace({clock.tick, n, before, clock.gameSeed, result, where});
    return result;
}

std::int32_t World::crtRand(std::source_location where) {
    const std::uint32_t before = clock.crtSeed;
    const std::int32_t result = sim::crtRand(clock.crtSeed);
    if (runtime.randTrace)
        runtime.randTrace({clock.tick, crtRandRange, before, clock.crtSeed, result, where});
    return result;
}

SimPool& World::simPool() {
    static const int spare = static_cast<int>(std::min(3U, platform::usableCpus() / 8));
    const auto wanted =
        static_cast<unsigned>(std::clamp(runtime.wantedWorkers < 0 ? spare : runtime.wantedWorkers, 0, 63));
    // An entry for each thread that is wanted. The pool may have got fewer.
    std::vector<int> cpus = runtime.pinWorkers ? runtime.workerCpus : std::vector<int>();
    cpus.resize(wanted + 1, -1);
    const bool fits = runtime.pool && runtime.poolCpus == cpus;
    if (!fits && !(runtime.pool && runtime.pool->busy())) {
        runtime.pool.reset();  // Else the system may have no thread left for the next one.
        runtime.pool = std::make_unique<SimPool>(wanted, cpus);
        runtime.poolCpus = std::move(cpus);
    }
    return *runtime.pool;
}

// What a command causes belongs to the tick it is given for, so last tick's output goes before the first one.
void World::openTick() {
    if (runtime.tickOpen) return;
    runtime.tickOpen = true;
    runtime.scriptWork = 0;
    output.scriptSounds.clear();
    output.speech.clear();
    output.hitFx.clear();
    output.attackedUnits.clear();
    output.scriptEmissions.clear();
    for (Unit& unit : roster.units)
        if (unit.weapons.weaponAnims.count != 0) unit.weapons.weaponAnims = {};
}

void World::requireRunnable() const { require(!runtime.isKeyframe, "a keyframe is restored from, not run"); }

void Terrain::noteNavigatorChange(const CellRect& cells) {
    constexpr std::size_t longestList = 1024;
    if (navigatorChanges.size() == longestList) navigatorChangesOverflow = true;
    if (navigatorChangesOverflow) return navigatorChanges.clear();
    navigatorChanges.push_back(cells);
}

void Terrain::bindGrids() {
    const SharedArray<std::uint8_t>* const roads = roadCells.empty() ? nullptr : &roadCells;
    for (NavGrid* grid : {&landNav, &seaNav, &hoverNav, &surfaceNav}) grid->blockOverlay = &blockOverlay;
    landNav.roadCells = roads;
    for (const NavClass& each : classNavs) {
        each.grid.blockOverlay = &blockOverlay;
        each.grid.roadCells = roads;
    }
}

}  // namespace vh::sim
