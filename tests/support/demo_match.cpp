/*
 * Sets up a match on a demo map with units placed for tests of movement. The constructor loads the
 * types once, and begin() can then start one match after another in the same World. addRows()
 * places units that can all reach the first of them, send() orders such a group to a point, and
 * onTheBankOf() tells whether a unit is joined to a player's first unit by dry land.
 */
#include "tests/support/demo_match.h"

#include "data/archives/installation.h"
#include "sim/commands/group_spots.h"
#include "sim/orders/entry.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/units/units.h"
#include "tests/support/data_set.h"

#include <algorithm>
#include <stdexcept>

namespace vh::test {

DemoMatch::DemoMatch(const std::string& map, int players, sim::PathfindingMode mode)
    : pathfinding(mode), data(hpi::mountRetailRoot(demoInstallation(), {}, {})) {
    sim::setupRegistry(types, data);
    begin(map, players);
}

void DemoMatch::begin(const std::string& map, int players) {
    sim::MatchConfig config;
    config.dataSet = &data;
    config.mapName = "maps/" + map + ".tnt";
    config.slots.resize(static_cast<std::size_t>(players));
    for (int seat = 0; seat < players; ++seat) {
        config.slots[static_cast<std::size_t>(seat)].active = true;
        // No team is set, so all seats share the default one and are friends.
        config.slots[static_cast<std::size_t>(seat)].side = seat;
    }
    config.seed = 1;
    config.pathfinding = pathfinding;
    config.unitCap = 1000;
    world.resetForMatch();
    sim::setupMatch(world, types, config);
    for (int tick = 0; tick < 90; ++tick) world.tick();
    // Has to follow the setup, as assign() keeps the size that the planes have by now.
    world.sight.exploredPlane.assign(world.sight.exploredPlane.size(), 0xFFFF);
    world.sight.exploredBlocks.assign(world.sight.exploredBlocks.size(), 0xFFFF);
}

std::vector<std::int32_t> DemoMatch::addRows(const std::string& name, int count, int columns, float x,
                                             float z, float gap, int owner) {
    const sim::UnitType* const type = types.find(name);
    if (!type) throw std::logic_error("the demo has no unit " + name);
    std::vector<std::int32_t> ids;
    // `place` also counts the spots left free, so it can run ahead of the number of units. With 5
    // columns and a gap of 40, place 7 lies at x + 80, z + 40.
    for (int place = 0; static_cast<int>(ids.size()) < count; ++place) {
        const float placeX = x + gap * static_cast<float>(place % columns),
                    placeZ = z + gap * static_cast<float>(place / columns);
        // Also ends the loop when nothing fits: the rows move on until they leave the map. That
        // takes a `gap` above 0.
        if (placeZ >= static_cast<float>(world.terrain.mapHeight * 16))
            throw std::logic_error("the map has no room for so many units");
        const sim::CellRect body =
            sim::footprintOf(*type, sim::Fixed::fromFloat(placeX), sim::Fixed::fromFloat(placeZ));
        if (!sim::mobilePlacement(world, *type, 0, {body.x, body.z})) continue;
        // The first unit has nothing to be compared with; its place decides which part of the map
        // the others must be able to reach.
        const sim::Unit* const first = ids.empty() ? nullptr : world.unit(ids.front());
        if (first &&
            !sim::pathExists(world.terrain, type, placeX, placeZ, first->x.toFloat(), first->z.toFloat()))
            continue;
        ids.push_back(sim::units::spawn(world, type, placeX, placeZ, {}, owner, true));
    }
    return ids;
}

std::vector<sim::GroupSpot> DemoMatch::send(std::span<const std::int32_t> ids, float x, float z) {
    std::vector<sim::GroupSpotMember> members;
    for (const std::int32_t id : ids) {
        // The ids must belong to units that still exist.
        const sim::Unit& unit = *world.unit(id);
        members.push_back({unit.x, unit.z, unit.type->footprintX, unit.type->footprintZ, true, false});
    }
    const auto spots = sim::groupSpots(members, sim::Fixed::fromFloat(x), sim::Fixed::fromFloat(z),
                                       world.terrain.mapWidth * 16, world.terrain.mapHeight * 16);
    // Relies on the spots coming in the order of the members, so that spots[i] belongs to ids[i].
    for (std::size_t i = 0; i < ids.size(); ++i)
        sim::orders::order(world, ids[i], spots[i].x.toFloat(), spots[i].z.toFloat(), false);
    return spots;
}

// Floods outward from the cell of the player's first unit in the roster, which must exist, and
// stops when it reaches the unit's cell.
bool DemoMatch::onTheBankOf(int player, const sim::Unit& unit) const {
    const sim::Terrain& terrain = world.terrain;
    const auto cellOf = [](const sim::Unit& at) {
        return sim::Cell{at.x.floorInt() >> 4, at.z.floorInt() >> 4};
    };
    const auto home = std::ranges::find(world.roster.units, player, &sim::Unit::owner);
    std::vector<sim::Cell> reached{cellOf(*home)};
    std::vector<bool> seen(terrain.heights.size());
    // `reached` is both list and queue and grows during the loop. Hence the index and the copy of
    // the cell: push_back may move the elements.
    for (std::size_t i = 0; i < reached.size(); ++i) {
        const sim::Cell at = reached[i];
        if (at == cellOf(unit)) return true;
        for (const sim::Cell next : {sim::Cell{at.x + 1, at.z}, sim::Cell{at.x - 1, at.z},
                                     sim::Cell{at.x, at.z + 1}, sim::Cell{at.x, at.z - 1}}) {
            if (!terrain.landNav.contains(next)) continue;
            const std::size_t cell = terrain.landNav.indexOf(next);
            // Ground exactly at sea level counts as dry. Only the four direct neighbours are
            // tried, so two dry cells that touch at a corner are not joined by that alone.
            if (seen[cell] || terrain.heights[cell] < terrain.seaLevel) continue;
            seen[cell] = true;
            reached.push_back(next);
        }
    }
    return false;
}

}  // namespace vh::test
