/*
 * Keeps three layers of unit ids per map cell: flyers on the ground, the spots of flyers with a
 * lift request, and unfinished ground units that are not structures. Each pass first wipes the
 * cells that its last run touched, then marks them afresh from the units' present state. The flyer
 * pass also counts marked cells per block, and unstamps flyers that were grounded in the last run
 * and are not now. The site pass carries its list of ids from call to call.
 */
#include "sim/navigator/ground/standing.h"

#include "sim/membership/stamps.h"
#include "sim/planes/footprint.h"
#include "sim/planes/landing_stage.h"
#include "sim/planes/placement.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim::nav {

namespace {

// Costs one step for each marked cell and not a sweep of the map, which works because mark lists
// every cell that it sets.
void clear(IdLayer& layer) {
    for (const CellIndex cell : layer.touched) layer.cells[at(cell)] = 0;
    layer.touched.clear();
}

// The first unit to cover a cell keeps it.
void mark(IdLayer& layer, const Terrain& terrain, std::int32_t id, const CellRect& cells) {
    layer.cells.resize(at(terrain.mapWidth * terrain.mapHeight), 0);
    eachCell(cells, terrain.mapWidth, terrain.mapHeight, [&](std::size_t cell) {
        if (layer.cells[cell] != 0) return;
        layer.cells[cell] = id;
        layer.touched.push_back(static_cast<CellIndex>(cell));
    });
}

// One that is coming down counts already, or it would land on whoever drives under it.
bool isGrounded(const Unit& flyer) {
    const IdleLanding* const landing = flyer.flight.idleLanding.get();
    return flyer.carrierId == 0 && (flyer.flightState == flight_state::onGround ||
                                    (landing && landing->state.stage == landing_stage::Descend));
}

void countFlyerBlocks(Layers& layers, const Terrain& terrain) {
    constexpr std::int32_t shift = Layers::blockShift;
    // Rounds up, so that a partial block at the map's edge gets a counter too: with a shift of 3,
    // 17 cells would make (17 + 7) >> 3 = 3 blocks.
    const auto blocks = [](std::int32_t cells) { return (cells + (1 << shift) - 1) >> shift; };
    layers.flyerBlockCols = blocks(terrain.mapWidth);
    layers.flyerBlockCounts.clear();
    if (layers.groundedCells.empty() && layers.liftCells.empty()) return;

    layers.flyerBlockCounts.resize(at(layers.flyerBlockCols * blocks(terrain.mapHeight)));
    for (const IdLayer* layer : {&layers.groundedCells, &layers.liftCells})
        for (const CellIndex index : layer->touched) {
            const Cell cell = cellOf(index, terrain.mapWidth);
            ++layers.flyerBlockCounts[at((cell.z >> shift) * layers.flyerBlockCols + (cell.x >> shift))];
        }
}

void noteNewSites(const Roster& roster, Layers& layers) {
    // The search needs the roster sorted by ascending id. A unit is looked at once, in the first
    // call after it joins, so the test below has to hold at that moment.
    const auto unseen = std::ranges::upper_bound(roster.units, layers.lastSeenId, {}, &Unit::id);
    for (auto unit = unseen; unit != roster.units.end(); ++unit) {
        layers.lastSeenId = unit->id;
        if (unit->underConstruction && !unit->type->canFly && !isStructure(*unit->type))
            layers.sites.push_back(unit->id);
    }
}

}  // namespace

void stampGrounded(World& world) {
    Soft& soft = world.navigator->soft;
    Layers& layers = soft.layers;
    clear(layers.groundedCells);
    clear(layers.liftCells);

    syncUnitLists(world);
    const std::vector<std::int32_t> before = std::exchange(soft.groundedFlyers, {});
    for (const std::int32_t id : world.roster.flyerIds) {
        const Unit* const flyer = world.unit(id);
        if (!flyer || !flyer->alive()) continue;
        if (const UnitFlight& flight = flyer->flight; flight.liftRequested)
            mark(layers.liftCells, world.terrain, id,
                 footprintOf(*flyer->type, flight.liftSpotX, flight.liftSpotZ));
        if (isGrounded(*flyer)) {
            soft.groundedFlyers.push_back(id);
            mark(layers.groundedCells, world.terrain, id, footprintOf(*flyer));
        }
    }
    countFlyerBlocks(layers, world.terrain);
    // The list was filled in the order of flyerIds, which must ascend for this search to work.
    // Flyers that died are unstamped here too.
    for (const std::int32_t id : before)
        if (!std::ranges::binary_search(soft.groundedFlyers, id)) unstamp(soft, id);
}

void stampSites(World& world) {
    Layers& layers = world.navigator->soft.layers;
    clear(layers.siteCells);
    noteNewSites(world.roster, layers);
    // Has to come before the marking loop, which dereferences the unit of each id without a check.
    std::erase_if(layers.sites, [&](std::int32_t id) {
        const Unit* const unit = world.unit(id);
        return !unit || !unit->underConstruction;
    });
    for (const std::int32_t id : layers.sites)
        if (const Unit& site = *world.unit(id); site.alive() && site.carrierId == 0)
            mark(layers.siteCells, world.terrain, id, footprintOf(site));
}

}  // namespace vh::sim::nav
