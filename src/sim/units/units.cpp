/*
 * Creates unit records, resets them at the start of a tick, changes a few of their states on
 * request and removes them once retired. spawn adds a record to the roster and, at the same
 * position, an entry to the scripts and to the tick-start places; unitIndex leads from an id to
 * that position. compact closes the gaps and moves all of these together. Random draws during a
 * spawn come from the world's gameRand, so their number and order matter to whatever draws next.
 */
#include "sim/units/units.h"

#include "base/ascii.h"
#include "sim/membership/membership.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/orders/stances.h"
#include "sim/planes/air_grid.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "sim/planes/spatial.h"
#include "sim/planes/surface_height.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/outcome.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>

namespace vh::sim {
namespace units {
namespace {

Bam headingFromRadians(float radians) {
    const double turns = static_cast<double>(radians) * 10430.378350470453;
    return static_cast<Bam>(Fixed::fromDouble(turns).raw());
}

// Draws in this order, each in a statement of its own.
void drawCharacter(World& world, Unit& unit, std::optional<float> heading) {
    const UnitType& type = *unit.type;
    if (heading) {
        unit.heading = headingFromRadians(*heading);
    } else {
        const std::int32_t spread = type.spawnHeadingSpread;
        const std::int32_t draw = world.gameRand(spread);
        // The draw is centred on the base and then turned by half a circle: base 0, spread 100 and
        // a draw of 30 give -20 before the half turn. The cast wraps the sum into one turn.
        unit.heading = static_cast<Bam>(type.spawnHeadingBase - spread / 2 + draw - 0x8000);
    }
    // A course is counted from the opposite direction. Without this an aircraft would swing round as it
    // lifts.
    if (type.canFly) unit.flight.flightSteer.heading = static_cast<Bam>(unit.heading + 0x8000);
    unit.motion.randomPhase = static_cast<std::uint16_t>(world.gameRand(65536));
    if (type.maxVelocity > Fixed()) {
        // A draw of 50 makes 950 permille, so 95 percent of the type's speed. The product is taken
        // in 64 bits, as a large raw speed times 1100 would not fit in 32. A type without speed
        // makes no draw.
        const std::int32_t permille = 900 + world.gameRand(201);
        unit.maxSpeed = Fixed::fromRaw(saturate32(std::int64_t{type.maxVelocity.raw()} * permille / 1000));
    }
}

// Ten full armies of 2000 may have two hundred pieces and variables each, which is far more than they do. A
// mod whose scripts have thousands could else take all the memory of every machine that plays the match.
bool hasRoomForScript(const World& world) {
    // 20000 units with 200 each make 4000000, just under this limit of 4194304.
    constexpr std::size_t mostWeight = 1 << 22;
    return world.scripts.unitScriptWeight < mostWeight;
}

// A corpse needs the record of its unit, however long it lies there.
bool isRetired(const World& world, const Unit& unit) {
    return unit.deathAge >= retiredAge && !world.combat.corpses.contains(unit.id);
}

}  // namespace

// A limit of 0 or less means no limit. With a limit of 500 and 498 units, one other about to come
// still leaves room, two do not. The player must be a valid index.
bool mayOwnAnother(const World& world, int player, std::int32_t besides) {
    const Player& owner = world.roster.players[static_cast<std::size_t>(player)];
    return world.rules.unitLimit <= 0 || owner.stats.unitCount + besides < world.rules.unitLimit;
}

bool mayMakeAnother(const World& world, int player, std::int32_t besides) {
    return mayOwnAnother(world, player, besides) && hasRoomForScript(world);
}

void takeEntitySlot(World& world, const Unit& unit) {
    const int player = unit.owner;
    const std::int32_t displaced =
        world.roster.entitySlots.allocate(unit.id, player, world.rules.unitLimit, [&](std::int32_t holder) {
            // True for a holder that is gone, dead or in other hands.
            const Unit* other = world.unit(holder);
            return !other || !other->alive() || other->owner != player;
        });
    if (const Unit* other = world.unit(displaced)) cancelPath(world, *other);
}

std::int32_t spawn(World& world, const UnitType* type, float x, float z, std::optional<float> heading,
                   int owner, bool complete) {
    Roster& roster = world.roster;
    // The refusals come before the first change to the world, so -1 leaves nothing half made.
    if (!type || owner < 0 || static_cast<std::size_t>(owner) >= roster.players.size()) return -1;
    const Fixed fixedX = Fixed::fromFloat(x), fixedZ = Fixed::fromFloat(z);
    if (fixedX < Fixed() || fixedZ < Fixed() || fixedX.floorInt() >= world.terrain.mapWidth * cellSize ||
        fixedZ.floorInt() >= world.terrain.mapHeight * cellSize || !hasRoomForScript(world))
        return -1;

    Unit& unit = roster.units.emplace_back();
    // The script entry must sit at the same position as the unit, because compact pairs them by
    // index.
    world.scripts.unitScripts.emplace_back();
    unit.id = roster.nextUnitId++;
    unit.owner = owner;
    unit.type = type;
    unit.x = fixedX;
    unit.z = fixedZ;
    // A nanoframe begins with one point: production gives up a child that has none.
    unit.health = Fixed::fromInt(complete ? type->maxDamage : 1);
    unit.underConstruction = !complete;
    drawCharacter(world, unit, heading);
    unit.sight.cloakWanted = type->initCloaked;
    unit.motion.bodyMovedTick = world.clock.tick;
    // A raw value counts 1/65536 of a map unit, so these blocks are 128 map units wide: x = 300
    // lies in block 2.
    unit.flight.flightBlockX = fixedX.raw() >> 23;
    unit.flight.flightBlockZ = fixedZ.raw() >> 23;

    const auto id = static_cast<std::size_t>(unit.id);
    // Grows with room to spare, so that not every new id copies the table: id 1000 makes it 1564
    // long. New entries hold -1, for no unit.
    if (id >= roster.unitIndex.size()) roster.unitIndex.resize(id + id / 2 + 64, -1);
    roster.unitIndex[id] = static_cast<std::int32_t>(roster.units.size()) - 1;
    world.movement.tickStart.push_back({unit.x, unit.z, world.clock.tick});
    takeEntitySlot(world, unit);
    PlayerStats& stats = roster.players[static_cast<std::size_t>(owner)].stats;
    ++stats.unitCount;
    ++stats.unitsSpawned;
    settleOnSurface(world, unit);
    if (type->canFly)  // it begins on the ground, or on the water
        unit.flightHeight =
            Fixed::fromInt(std::max(groundHeightAt(world.terrain, unit.x, unit.z), world.terrain.seaLevel));
    groundStamp(world, unit);
    if (type->maxVelocity <= Fixed()) blockFoot(world, *type, x, z, true);

    startObjectStats(world, unit);
    orders::startObjectOrders(world, unit);
    // Read before the script starts, so that the answer does not depend on the reference being
    // good after it.
    const std::int32_t newId = unit.id;
    startUnitScript(world, unit, complete);
    return newId;
}

void compact(World& world) {
    Roster& roster = world.roster;
    const auto retired = [&](const Unit& unit) { return isRetired(world, unit); };
    if (std::none_of(roster.units.begin(), roster.units.end(), retired)) return;
    // This clean-up runs while the index and the positions still agree; the second loop changes
    // both. It must leave deathAge and the corpses as they are, since the second loop asks again
    // who is retired.
    for (Unit& unit : roster.units)
        if (retired(unit)) {
            cancelPath(world, unit);
            nav::forget(world, unit.id);
            groundRemove(world, unit);
            air_grid::retireAirOccupant(world, unit);
        }

    std::size_t kept = 0;
    for (std::size_t i = 0; i < roster.units.size(); ++i) {
        Unit& unit = roster.units[i];
        if (retired(unit)) {
            uncount(world, unit);
            dropUnitScript(world, world.scripts.unitScripts[i]);
            roster.entitySlots.release(unit.id, unit.owner);
            roster.unitIndex[static_cast<std::size_t>(unit.id)] = -1;
            continue;
        }
        // With A, B and C where B is retired, C moves from 2 to 1 and its index says 1. The
        // survivors keep their order.
        roster.unitIndex[static_cast<std::size_t>(unit.id)] = static_cast<std::int32_t>(kept);
        // Keeps a record from being moved onto itself, which could empty it.
        if (kept != i) {
            roster.units[kept] = std::move(unit);
            world.scripts.unitScripts[kept] = std::move(world.scripts.unitScripts[i]);
            world.movement.tickStart[kept] = world.movement.tickStart[i];
        }
        ++kept;
    }
    roster.units.erase(roster.units.begin() + static_cast<std::ptrdiff_t>(kept), roster.units.end());
    world.scripts.unitScripts.resize(kept);
    world.movement.tickStart.resize(kept);
    roster.listedUnits = 0;
    spatial::rebuildUnitGrid(world);  // it holds positions in the roster, and work begins the next tick
}

void spawnArrivals(World& world) {
    Scripts& scripts = world.scripts;
    const auto arrive = [&](const BenchStage& stage) {
        // A heading of 0 is given, so no draw is spent on it. An entry that spawn refuses is not
        // tried again.
        for (const BenchStage::Entry& entry : stage.entries)
            spawn(world, entry.type, entry.x, entry.z, 0.0f, entry.owner, true);
    };
    // The stages must be sorted by tick, as the first that is not due ends the loop. Several that
    // are due come in the same call.
    while (scripts.nextArrival < scripts.arrivalStages.size() &&
           scripts.arrivalStages[scripts.nextArrival].tick <= static_cast<std::int32_t>(world.clock.tick))
        arrive(scripts.arrivalStages[scripts.nextArrival++]);
    while (scripts.nextWave < std::min<std::size_t>(scripts.releasedWaves, scripts.benchWaves.size()))
        arrive(scripts.benchWaves[scripts.nextWave++]);
}

void startOfTick(World& world) {
    const std::uint32_t now = world.clock.tick;
    for (std::size_t i = 0; i < world.roster.units.size(); ++i) {
        Unit& unit = world.roster.units[i];
        world.movement.tickStart[i] = {unit.x, unit.z, now};
        unit.motion.headingAtTickStart = static_cast<Bam>(unit.heading);
        // Work marked as late counts in this tick, and clearing the flag makes it count once.
        unit.site.siteWorked = std::exchange(unit.site.siteWorkedLate, false);
        unit.work.workedThisTick = false;
        unit.weapons.firedThisTick = false;
        unit.weapons.firedMask = unit.weapons.shotMask = 0;
        // A cloak can be lost here but not gained: a unit that is uncloaked stays so, whatever its
        // wish.
        unit.cloaked = unit.cloaked && unit.type->canCloak() && unit.sight.cloakWanted &&
                       now >= unit.sight.cloakBlockedUntil;
    }
}

void startObjectStats(World& world, Unit& unit) {
    unit.hits.armourFactor = unit.hits.damageFactor = 1.0f;
    unit.hits.kills = 0;
    const auto setting = world.rules.typeSettings.find(unit.type->name);
    if (setting == world.rules.typeSettings.end()) return;
    // 100 percent leaves the factor at 1, and 150 makes it 1.5.
    unit.hits.armourFactor = static_cast<float>(setting->second.armourPercent) / 100.0f;
    unit.hits.damageFactor = static_cast<float>(setting->second.damagePercent) / 100.0f;
    unit.hits.kills = static_cast<std::uint16_t>(std::clamp(setting->second.kills, 0, 65535));
}

void activateBuilt(World& world, std::int32_t id, bool notify) {
    Unit* unit = world.unit(id);
    if (!unit || !unit->type || unit->underConstruction || !unit->type->activateWhenBuilt) return;
    unit->activated = true;
    if (notify) switchScriptEdge(world, *unit, true);
}

void setActive(World& world, std::int32_t id, bool on) {
    Unit* unit = world.unit(id);
    if (!unit || !unit->alive() || unit->underConstruction || !unit->type || !unit->type->onOffable) return;
    unit->activated = on;
    switchScriptEdge(world, *unit, on);
}

Unit* setSquad(World& world, std::int32_t id, int squad) {
    Unit* unit = world.unit(id);
    if (!unit || !unit->alive()) return nullptr;
    unit->squad = static_cast<std::int8_t>(std::clamp(squad, -10, 10));
    return unit;
}

void setAiGroup(World& world, int player, std::int32_t id, int group, bool on) {
    if (player < 0 || player > 9 || group < 0 || group > 99) return;
    if (static_cast<std::size_t>(player) >= world.roster.players.size()) return;
    Player& seat = world.roster.players[static_cast<std::size_t>(player)];
    if (!seat.computer) return;
    if (id == 0) {
        if (group == 0) return;
        // The groups are bits in words of 64: group 70 is bit 6 of word 1.
        std::uint64_t& mask = seat.aiGroupMask[static_cast<std::size_t>(group / 64)];
        const std::uint64_t bit = std::uint64_t{1} << group % 64;
        mask = on ? mask | bit : mask & ~bit;
        return;
    }
    Unit* unit = world.unit(id);
    // For a single unit the group is simply set, be it 0 or another, and the on argument plays no
    // part.
    if (unit && unit->alive() && unit->owner == player) unit->aiGroup = static_cast<std::int8_t>(group);
}

}  // namespace units

void setCloak(World& world, std::int32_t id, bool on) {
    Unit* unit = world.unit(id);
    if (!unit || !unit->alive() || !unit->type || !unit->type->canCloak() || unit->sight.cloakWanted == on)
        return;
    // The script hears only of a changed wish. The cloaked state is not touched here; once the
    // wish has ended, startOfTick clears it.
    unit->sight.cloakWanted = on;
    notifyUnitScript(world, *unit, on ? "StartCloaking" : "StopCloaking");
}

}  // namespace vh::sim
