/*
 * Takes a unit from its last hit to the end of its wreck. sweepDeath detaches it from carrier,
 * path, factory and ground, settles its passengers and starts the death script; without a script
 * the death ends in the same call. Otherwise ageDead waits for the script, tick by tick, then
 * queues the explosion and places the wreck, and later retires that. The steps share unit.death,
 * where the severity must be known before the script starts. Self-destruction runs on a timer of
 * its own and ends in a fatal hit.
 */
#include "sim/combat/death.h"

#include "sim/combat/corpses.h"
#include "sim/combat/hits.h"
#include "sim/combat/stop.h"
#include "sim/core/require.h"
#include "sim/economy/payments.h"
#include "sim/orders/paths.h"
#include "sim/planes/air_grid.h"
#include "sim/planes/blocking.h"
#include "sim/planes/bodies.h"
#include "sim/types/unit_type.h"
#include "sim/units/cargo.h"
#include "sim/units/outcome.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <iterator>
#include <utility>

namespace vh::sim::combat {
namespace {

constexpr std::int32_t longestScript = 1800;  // ticks; a script that never ends must not keep the dead

// Blown up by its own player, or on board of a transport that was.
bool isSuicide(const Unit& unit) {
    const std::uint8_t cause = unit.death.deathCause;
    return cause == death_cause::selfDestruct ||
           (cause == death_cause::carrierLost && unit.hits.lastDamageKind == damage_kind::selfDestruct);
}

// What else ends a unit leaves no wreck and makes no explosion, and no script plays it.
bool isViolent(const Unit& unit) {
    using namespace death_cause;
    const std::uint8_t cause = unit.death.deathCause;
    return cause == killed || cause == selfDestruct || cause == carrierLost || cause == script;
}

// In percent, for the script: the more damage was to spare, the less remains.
std::uint8_t severityOf(const Unit& unit) {
    // Half the overkill in percent of full health: 300 to spare on a maximum of 1000 gives 15. A
    // violent death gets at least 1, because 0 tells the later steps to play no script and set off
    // no explosion.
    const std::int32_t most = unit.type->maxDamage, spare = unit.death.overkill.floorInt();
    if (!isViolent(unit) || most == 0 || spare < 0) return 0;
    return static_cast<std::uint8_t>(std::clamp(spare * 100 / most / 2, 1, 100));
}

void leaveCarrier(World& world, Unit& unit) {
    if (unit.carrierId == 0) return;
    if (Unit* const carrier = world.unit(unit.carrierId)) {
        const Point3 at = cargoAttachPoint(world, *carrier, unit);
        return releaseCargo(world, *carrier, unit, at[0], at[2]);
    }
    unit.carrierId = 0;
    unit.carrierPiece = -1;
}

// The wreck itself, or what remains when that is broken, and so on.
std::int32_t remainsOf(const World& world, const UnitType& type, std::int32_t choice) {
    std::int32_t feature = choice == 0 ? -1 : corpses::corpseTypeOf(world, type);
    // Choice 1 is the wreck itself, 2 its deadType, 3 the deadType of that. A feature without
    // remains ends the chain early with a negative type.
    for (; choice > 1 && feature >= 0; --choice)
        feature = world.terrain.featTypes[static_cast<std::size_t>(feature)].deadType;
    return feature;
}

void beginUnitDeath(World& world, Unit& unit) {
    UnitDeath& death = unit.death;
    const std::int32_t choice = death.wreckSeverity != 0 ? startDeathScript(world, unit) : 0;
    if (death.wreckSeverity == 0) dropUnitScript(world, scriptOf(world, unit));
    // A unit that became a feature has severity 0 and so choice 0, which would leave nothing; it
    // is given choice 1 instead.
    const bool becomesFeature = death.deathCause == death_cause::becameFeature;
    death.corpseFeature =
        unit.underConstruction ? -1 : remainsOf(world, *unit.type, becomesFeature ? 1 : choice);
    death.corpseAllowed = death.corpseFeature >= 0;
    // While a script is there its end is unknown, hence neverTick. Zero tells sweepDeath to finish
    // the death at once.
    death.deathScriptEnd = scriptOf(world, unit) ? neverTick : 0;
    corpses::updateCorpseWindow(world, unit);
    death.deathBegun = true;
}

void retireDeath(World& world, Unit& unit) {
    noteDeath(world, unit);
    // From now on ageDead no longer waits for a script, so the explosion is not queued a second
    // time.
    unit.death.deathBegun = false;
    if (unit.death.wreckSeverity == 0 || unit.underConstruction) return;
    const Weapon* const weapon = isSuicide(unit) ? unit.type->selfDestructWeapon : unit.type->deathWeapon;
    if (weapon)
        world.combat.deathBlasts.push_back({.weapon = weapon,
                                            .x = unit.x,
                                            .y = heightOf(unit),
                                            .z = unit.z,
                                            .owner = unit.owner,
                                            .sourceUnit = unit.id});
}

// The script has played to its end.
void endDeath(World& world, Unit& unit) {
    retireDeath(world, unit);
    const UnitDeath& death = unit.death;
    if (death.corpseAllowed && !corpses::placeCorpse(world, unit, death.corpseFeature))
        corpses::retireCorpse(world, unit);
}

void commanderSweep(World& world, int player) {
    // This takes the health of the units but does not sweep them, so the loop does not call itself
    // through sweepDeath.
    for (Unit& unit : world.roster.units)
        if (unit.owner == player && unit.alive() && unit.type && unit.health > Fixed())
            selfDestructHit(world, unit);
}

}  // namespace

void toggleSelfDestruct(World& world, std::int32_t id) {
    Unit* const unit = world.unit(id);
    if (!unit || !unit->alive() || !unit->type) return;
    std::int32_t& timer = unit->hits.selfDestructTimer;
    // -1 means that no countdown runs. Any other value, the random wait below -1 included, is
    // cancelled.
    timer = timer == -1 ? saturate32(std::int64_t{unit->type->selfDestructCountdown} * ticksPerSecond) : -1;
}

// Below -1 it waits out a moment that chance has chosen: an army that is blown up does not go off as one.
void tickSelfDestruct(World& world, Unit& unit) {
    std::int32_t& timer = unit.hits.selfDestructTimer;
    if (timer == -1) return;
    if (timer > 0) {
        --timer;
        return;
    }
    if (timer < -3) {
        ++timer;
        return;
    }
    if (timer == 0 && unit.type->selfDestructCountdown > 0) {
        const std::int32_t delay = world.gameRand(15);
        if (delay > 0) {
            // The offset keeps the wait clear of -1. A delay of 5 gives -7, which climbs to -3 in
            // four ticks, and the fifth sets the unit off; a delay of 1 gives -3 and goes off on
            // the next tick.
            timer = -delay - 2;
            return;
        }
    }
    timer = -1;
    selfDestructHit(world, unit);
}

void killPassengers(World& world, Unit& carrier) {
    // Passengers of a suicide carry the selfDestruct kind along with the cause carrierLost. By
    // that pair isSuicide knows them, and they explode with their selfDestructWeapon.
    const std::uint8_t kind = isSuicide(carrier) ? damage_kind::selfDestruct : damage_kind::carrierLost;
    // Walks a copy of the list, so that releasing a passenger cannot disturb the loop.
    for (const std::int32_t id : std::vector(carrier.transport.attached)) {
        Unit* const passenger = world.unit(id);
        if (!passenger || !passenger->alive() || passenger->carrierId != carrier.id) continue;
        Unit* const attacker = world.unit(carrier.hits.lastAttackerId);
        vhDamageRecord(world, attacker, *passenger, fatalDamage, kind);
        if (!attacker && carrier.hits.lastAttackerOwner >= 0)
            passenger->hits.lastAttackerOwner = carrier.hits.lastAttackerOwner;
        // Has to follow vhDamageRecord, which writes a cause of its own from the damage kind.
        passenger->death.deathCause = death_cause::carrierLost;
        const Point3 at = cargoAttachPoint(world, carrier, *passenger);
        releaseCargo(world, carrier, *passenger, at[0], at[2]);
        if (carrier.type->canFly) passenger->groundHeight = at[1];
    }
}

namespace {

// Of a carrier that was taken apart, or taken away. Who finds no ground to stand on goes down with it.
void freePassengers(World& world, Unit& carrier) {
    for (const std::int32_t id : std::vector(carrier.transport.attached))
        if (Unit* const passenger = world.unit(id); isCarriedBy(passenger, carrier))
            letOut(world, carrier, *passenger);
    // Whoever was let out no longer names this carrier and is passed over here.
    killPassengers(world, carrier);
}

}  // namespace

void sweepDeath(World& world, Unit& unit) {
    require(unit.alive(), "a unit dies twice");
    const UnitType& type = *unit.type;
    leaveCarrier(world, unit);
    cancelPath(world, unit);
    if (unit.factory.childId != 0) killProductionOutput(world, unit, false);
    countVhDeath(world, unit);
    if (unit.death.deathCause == death_cause::reclaimed) economy::creditReclaimDeath(world, unit);
    // Passengers share a violent end at once. After a peaceful one they wait until groundRemove
    // has cleared the carrier's place, where they may need to stand.
    const bool inPeace = !isViolent(unit);
    if (!inPeace) killPassengers(world, unit);

    unit.death.wreckSeverity = severityOf(unit);
    beginUnitDeath(world, unit);

    if (type.maxVelocity <= Fixed()) blockFoot(world, type, unit.x.toFloat(), unit.z.toFloat(), false);
    if (type.canFly) air_grid::retireAirOccupant(world, unit);
    groundRemove(world, unit);
    unit.deathAge = 0;
    unit.orders.clear();
    unit.speed = Fixed();
    if (inPeace) freePassengers(world, unit);  // Its own ground is free now.
    if (unit.death.deathScriptEnd == 0) endDeath(world, unit);

    // A script has its own idea of what a commander is worth.
    if (type.commander && !world.rules.commanderDeathContinues && !hasScript(world))
        commanderSweep(world, unit.owner);
}

void ageDead(World& world, Unit& unit) {
    UnitDeath& death = unit.death;
    if (unit.deathAge < neverTick) ++unit.deathAge;
    if (death.deathBegun) {
        UnitScript& script = scriptOf(world, unit);
        // The age limit also ends a script that still has live threads. The end is then stored as
        // an age, and the wreck's window is worked out anew from it.
        if (script.machine.liveMask != 0 && unit.deathAge < longestScript) return;
        dropUnitScript(world, script);
        death.deathScriptEnd = unit.deathAge;
        corpses::updateCorpseWindow(world, unit);
        endDeath(world, unit);
    }
    if (unit.deathAge >= death.corpseTick) corpses::retireCorpse(world, unit);
}

}  // namespace vh::sim::combat
