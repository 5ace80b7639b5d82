/*
 * Changes the world on behalf of a scenario: it makes, kills, heals and hurts units and puts
 * players out. createUnit finds a place, spawns the unit there and finishes it, while destroyUnit
 * and forceDefeat share dieNow, which completes a death before they return. damageUnit leaves a
 * finished unit at zero health to die later, but sends a frame through destroyUnit.
 */
#include "sim/scenario/operations.h"

#include "sim/build/build_orders.h"
#include "sim/build/production.h"
#include "sim/combat/damage.h"
#include "sim/combat/death.h"
#include "sim/combat/stop.h"
#include "sim/scenario/program.h"
#include "sim/scenario/scripts.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim::scenario {
namespace {

Cell onMap(const Terrain& terrain, Cell cell) {
    return {std::clamp(cell.x, 0, terrain.mapWidth - 1), std::clamp(cell.z, 0, terrain.mapHeight - 1)};
}

// Goes along each row from body to body, so that the work depends on the bodies and not on the cells.
Cell freeCellIn(const World& world, Cell first, Cell last) {
    const CellRect area{first.x, first.z, last.x - first.x + 1, last.z - first.z + 1};
    std::vector<CellRect> bodies;
    for (const Unit& unit : world.roster.units) {
        if (!unit.alive() || !unit.type) continue;
        const CellRect body = footprintAt(unit.x, unit.z, unit.type->footprintX, unit.type->footprintZ);
        if (overlap(body, area)) bodies.push_back(body);
    }
    // Sorting from west to east lets one pass do for a row: from 4, a body on 4 and 5 moves x to
    // 6, and one on 6 to 8 moves it to 9. A body already passed ends west of x and cannot cover it
    // again.
    std::ranges::sort(bodies, {}, &CellRect::x);
    for (std::int32_t z = first.z; z <= last.z; ++z) {
        std::int32_t x = first.x;
        for (const CellRect& body : bodies)
            if (overlap(body, {x, z, 1, 1})) x = body.x + body.width;
        if (x <= last.x) return {x, z};
    }
    return {(first.x + last.x) / 2, (first.z + last.z) / 2};
}

void callOffBuilders(World& world, const Unit& frame) {
    for (Unit& builder : world.roster.units) {
        if (builder.work.buildTarget != frame.id) continue;
        builder.work.buildTarget = 0;  // Or the frame would be taken down as given up.
        build::cancelBuilds(world, builder.id);
    }
}

// Rules could make and unmake units for ever. An id takes some memory for the rest of the match, and the
// record of a dead unit until its wreck is gone.
bool hasMadeTooMany(const World& world) {
    constexpr std::int32_t mostIds = 1'000'000;
    constexpr std::size_t mostRecords = 1 << 16;
    return world.roster.nextUnitId >= mostIds || world.roster.units.size() >= mostRecords;
}

// A frame may stand at zero health and still be healed or hurt; a finished unit at zero is as good
// as dead.
bool hasHealth(const Unit& unit) { return unit.alive() && (unit.health > Fixed() || unit.underConstruction); }

void dieNow(World& world, Unit& unit, std::uint8_t cause) {
    combat::stop(world, unit.id);
    unit.health = unit.death.overkill = Fixed();
    unit.death.deathCause = cause;
    // Marks the loss as told before the sweep, since reportDeath tells the scripts right after it
    // and they must hear of it once. With its health at zero the unit no longer counts among the
    // mission's survivors.
    unit.death.lossReported = true;
    combat::sweepDeath(world, unit);
    reportDeath(world, unit);
}

}  // namespace

std::int32_t createUnit(World& world, const UnitType& type, int player, const Area& area) {
    if (!world.isPlayer(player) || !units::mayMakeAnother(world, player) || hasMadeTooMany(world)) return 0;
    // Clamping the corners turns even the region "anywhere", which reaches far beyond the map,
    // into a search on the map alone.
    const Cell cell = freeCellIn(world, onMap(world.terrain, area.first), onMap(world.terrain, area.last));
    const std::int32_t id = units::spawn(world, &type, centreOf(cell.x, type.footprintX).toFloat(),
                                         centreOf(cell.z, type.footprintZ).toFloat(), {}, player, true);
    if (id < 0) return 0;
    build::finishAsFeature(world, id);
    return id;
}

void destroyUnit(World& world, std::int32_t id, std::uint8_t cause) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || !unit->type) return;
    if (unit->underConstruction) callOffBuilders(world, *unit);
    build::cancelBuilds(world, id);
    dieNow(world, *unit, cause);
}

void healUnit(Unit& unit, std::int32_t points) {
    if (!hasHealth(unit)) return;
    // The cast keeps the low 16 bits: 70000 heals 4464, and -1 counts as 65535 before the maximum
    // cuts it.
    unit.health = std::min(unit.health + Fixed::fromInt(static_cast<std::uint16_t>(points)),
                           Fixed::fromInt(unit.type->maxDamage));
}

void damageUnit(World& world, Unit& unit, std::int32_t points) {
    if (!hasHealth(unit)) return;
    unit.health -= Fixed::fromInt(saturate32(combat::armoured(world, unit, points)));
    if (unit.health > Fixed()) return;
    // From here hasHealth is false for a finished unit, so healUnit cannot bring it back before
    // its turn.
    unit.health = Fixed();
    unit.death.deathCause = death_cause::script;
    if (unit.underConstruction) destroyUnit(world, unit.id, death_cause::script);
}

bool forceDefeat(World& world, int player) {
    if (player < 0 || player >= world.playerCount()) return false;
    Player& loser = world.roster.players[static_cast<std::size_t>(player)];
    // `defeated` is set even without a scenario or units, so a result of false does not mean that
    // nothing happened.
    loser.defeated = true;
    if (!world.scripts.scenario || loser.stats.unitCount == 0) return false;
    for (Unit& unit : world.roster.units)
        if (unit.owner == player && unit.alive() && unit.type) dieNow(world, unit, withoutTrace);
    return true;
}

}  // namespace vh::sim::scenario
