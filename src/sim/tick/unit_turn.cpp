#include "sim/tick/unit_turn.h"

#include "platform/alloc_count.h"
#include "sim/build/construction.h"
#include "sim/build/production.h"
#include "sim/combat/death.h"
#include "sim/combat/firing.h"
#include "sim/combat/hits.h"
#include "sim/economy/stockpile.h"
#include "sim/flight/flight.h"
#include "sim/ground/steering.h"
#include "sim/missions/driving.h"
#include "sim/missions/fights.h"
#include "sim/missions/flight_patrol.h"
#include "sim/missions/formations.h"
#include "sim/missions/ground_missions.h"
#include "sim/missions/guard.h"
#include "sim/missions/headway.h"
#include "sim/missions/lifts.h"
#include "sim/missions/pads.h"
#include "sim/missions/scripted.h"
#include "sim/missions/standby.h"
#include "sim/missions/transports.h"
#include "sim/orders/current_order.h"
#include "sim/planes/surface_height.h"
#include "sim/tick/turn_prefetch.h"
#include "sim/types/unit_type.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstddef>

namespace vh::sim::unit_turn {
namespace {

void countDown(Unit& unit) {
    constexpr std::int32_t longestParalysis = 1800;  // ticks
    for (std::int32_t& ticks : unit.weapons.reloadLeft)
        if (ticks > 0) --ticks;
    if (unit.paralysisTicks > 0) {
        --unit.paralysisTicks;
    } else if (unit.hits.paralysis > 0) {
        unit.paralysisTicks = std::min(unit.hits.paralysis, longestParalysis);
        unit.hits.paralysis = 0;
    }
}

// Most units of a big match stand and wait, and nothing changes for them until something moves them.
bool rests(const World& world, const Unit& unit) {
    return unit.orders.empty() && unit.speed == Fixed() && unit.motion.turnDelta == 0 &&
           unit.weapons.scriptTarget == 0 && unit.weapons.facingWish < 0 &&
           world.clock.tick > unit.motion.bodyMovedTick + 1;
}

// Works the guns that no attack order commands. Those of a carried, unfinished or paralysed unit are only
// lowered.
void tendGuns(World& world, Unit& unit) {
    if (unit.type->weapons.empty()) return;
    combat::tickSlotWeapons(world, unit);
    if (unit.weapons.slotPointMask != 0) combat::tickPointWeapons(world, unit);
}

// Plays one tick of a fight, a pick-up or a drop. Returns whether that holds the body for this tick.
bool fightOrCarry(World& world, Unit& unit) {
    return transports::hasCargoOrder(unit) ? transports::tickTransport(world, unit)
                                           : missions::tickCombat(world, unit);
}

// An idle unit has something to look after when it can fight, or has a place in a formation.
bool standsBy(const World& world, const Unit& unit) {
    return !unit.type->weapons.empty() || (world.navigator && rirozoFormationGroup(world, unit) != 0);
}

void takeGroundTurn(World& world, Unit& unit, Fixed pace) {
    if (standsBy(world, unit)) missions::tickStandby(world, unit);
    if (rests(world, unit)) return tendGuns(world, unit);
    if (unit.paralysisTicks > 0 || world.clock.tick < unit.transport.weaponsOnlyUntil) {
        unit.speed = Fixed();
        return tendGuns(world, unit);
    }
    ground::updateGroundTerrainFlags(world, unit);
    missions::tickGuardHelp(world, unit);
    missions::tickGroundMission(world, unit);
    tendGuns(world, unit);
    unit.motion.engaged = fightOrCarry(world, unit);
    if (!unit.motion.engaged) missions::tickNavigationMovement(world, unit, pace);
}

// On some maps the sea eats whatever drives on its bottom, once a second.
void sufferWater(World& world, Unit& unit) {
    const auto id = static_cast<std::uint32_t>(unit.id);
    if ((world.clock.tick + id) % 30 != 0 || unit.underConstruction ||
        unit.groundHeight.floorInt() >= world.terrain.seaLevel)
        return;
    combat::vhDamageRecord(world, nullptr, unit, world.rules.waterDamage, combat::damage_kind::water);
}

void takeAirTurn(World& world, Unit& unit, Fixed pace) {
    if (missions::tickRirozoLift(world, unit) || missions::tickHoldLift(world, unit))
        return tendGuns(world, unit);
    pads::isOnPadTrip(unit) ? pads::tickAirPad(world, unit) : pads::tickAutoAirRepair(world, unit);
    if (unit.carrierId != 0) return tendGuns(world, unit);  // it has just sat down on a pad
    if (unit.flightState != flight_state::airborne && unit.orders.empty()) return tendGuns(world, unit);
    missions::tickGuardHelp(world, unit);
    missions::tickIdleLanding(world, unit);
    if (plainFlightPatrol(unit)) missions::tickFlightPatrol(world, unit);
    tendGuns(world, unit);
    if (fightOrCarry(world, unit) || unit.work.workedThisTick) return;
    world.movement.speedCapUnit = unit.id;
    world.movement.speedCap = pace;
    flight::tickFlyer(world, unit);
    world.movement.speedCapUnit = 0;
}

bool hasTools(const UnitType& type) {
    return type.builder || type.canReclamate != 0 || type.canResurrect != 0 || type.canCapture != 0;
}

void takeTurn(World& world, Unit& unit) {
    const Fixed x = unit.x, z = unit.z;
    const std::int32_t heading = unit.heading;
    tickUnitScript(world, unit);
    if (!unit.alive()) return combat::ageDead(world, unit);
    if (!unit.type) return;
    combat::tickSelfDestruct(world, unit);
    if (unit.health <= Fixed()) return combat::sweepDeath(world, unit);
    countDown(unit);
    if (unit.carrierId != 0) {
        tendGuns(world, unit);
        return transports::tickCarried(world, unit);
    }

    const UnitType& type = *unit.type;
    if (isHurtBySea(world, type)) sufferWater(world, unit);
    const bool drives = !type.canFly && type.maxVelocity > Fixed();
    if (unit.underConstruction) {
        build::followBuildPiece(world, unit);
        return tendGuns(world, unit);
    }
    if (!type.weapons.empty()) stockpile::tick(world, unit);
    if (!unit.orders.empty()) missions::tickScriptedOrder(world, unit);
    const Fixed pace = missions::formationPace(world, unit);
    if (type.canFly) {
        takeAirTurn(world, unit, pace);
    } else if (drives) {
        takeGroundTurn(world, unit, pace);
        if (world.navigator) missions::updateRirozoStill(world, unit, pace);
    } else {
        tendGuns(world, unit);
        if (unit.paralysisTicks == 0) missions::tickCombat(world, unit);
    }
    const bool moved = unit.x != x || unit.z != z || unit.heading != heading;
    if (drives && (moved || type.canHover)) settleOnSurface(world, unit);
    notifyMovement(world, unit);
}

}  // namespace

void takeTurns(World& world) {
    const std::size_t present = world.roster.units.size();
    for (std::size_t i = 0; i < present; ++i) {
        platform::AllocCount::endIfRefused();  // A mod's script can make each turn last for seconds.
        prefetchTurnsAfter(world, i);
        takeTurn(world, world.roster.units[i]);
        // Last, because it may spawn, and so move every unit in memory.
        const Unit& unit = world.roster.units[i];
        if (!unit.type || !hasTools(*unit.type)) continue;
        const std::int32_t id = unit.id;
        if (unit.type->builder) build::tickFactory(world, id);
        build::tickBuilder(world, id, missions::tickGroundMission);
    }
}

}  // namespace vh::sim::unit_turn
