#include "sim/build/ownership.h"

#include "sim/build/build_orders.h"
#include "sim/build/help.h"
#include "sim/build/production.h"
#include "sim/build/repair.h"
#include "sim/combat/death.h"
#include "sim/combat/hits.h"
#include "sim/combat/stop.h"
#include "sim/membership/membership.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/orders/stances.h"
#include "sim/planes/bodies.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim::build {
namespace {

bool names(const Order& order, std::int32_t id) {
    return order.targetId == id || order.helpTarget == id || order.repairTarget == id ||
           order.reclaimTarget == -id;
}

// Nobody goes on with what he wanted of a unit that belongs to somebody else now.
void forget(World& world, Unit& other, std::int32_t id) {
    if (other.work.buildTarget == id) leaveWork(world, other);
    if (other.work.repairTarget == id) endRepair(world, other);
    for (int slot = 0; slot < weaponSlots; ++slot)
        if (other.weapons.slotTarget[static_cast<std::size_t>(slot)] == id)
            dropSlotTarget(world, other, slot);
    if (other.weapons.scriptTarget == id) other.weapons.scriptTarget = 0;
    if (other.missions.guardJobTarget == id || other.missions.guardJobWard == id)
        other.missions.guardJobTarget = other.missions.guardJobWard = 0;
    if (other.blocked.noArcTargetId == id) other.blocked = {};

    while (!other.orders.empty() && names(currentOf(other), id)) dropLeg(world, other);
    removeOrders(other, [&](const Order& order) { return names(order, id); });
}

void moveToPlayer(World& world, Unit& unit, int player) {
    Roster& roster = world.roster;
    std::int32_t& before = roster.players[static_cast<std::size_t>(unit.owner)].stats.unitCount;
    if (before > 0) --before;
    ++roster.players[static_cast<std::size_t>(player)].stats.unitCount;
    roster.entitySlots.release(unit.id, unit.owner);
    unit.owner = player;
    units::takeEntitySlot(world, unit);
}

// As a new unit of its type, but where it stands, as it was hurt, and with the missiles that it has.
void beginAnew(World& world, Unit& unit) {
    const UnitType& type = *unit.type;
    // The generator moves on as for a new unit, which would also draw its heading and its speed.
    world.gameRand(type.spawnHeadingSpread);
    unit.motion.randomPhase = static_cast<std::uint16_t>(world.gameRand(65536));
    if (type.maxVelocity > Fixed()) world.gameRand(201);

    unit.squad = unit.aiGroup = 0;
    unit.scenarioName.clear();
    unit.selectable = true;
    unit.pendingEvents = 0;
    unit.paralysisTicks = 0;
    unit.work = {};
    unit.missions = {};
    unit.blocked = {};
    const auto missiles = unit.weapons.stockpile;
    unit.weapons = {};
    unit.weapons.stockpile = missiles;
    unit.hits = {};
    unit.sight.cloakWanted = type.initCloaked;
    unit.sight.cloakBlockedUntil = 0;
    unit.site.siteWorked = unit.site.siteWorkedLate = unit.site.decayAllowed = false;
    unit.site.decayState = {};
    unit.factory.doorMovedBy = 0;
    unit.factory.doorMoveCycle = 0;
    units::startObjectStats(world, unit);
    orders::startObjectOrders(world, unit);
}

void restartScript(World& world, Unit& unit) {
    const bool wasOn = isOn(world, unit), yardWasOpen = scriptOf(world, unit).yardOpen;
    startUnitScript(world, unit, !unit.underConstruction);
    if (yardWasOpen) yardChanged(world, unit);
    unit.activated = wasOn;
    switchScriptEdge(world, unit, wasOn);
}

bool carriesAnybody(const World& world, const Unit& unit) {
    return std::ranges::any_of(unit.transport.attached, [&](std::int32_t id) {
        const Unit* const cargo = world.unit(id);
        return cargo && cargo->carrierId == unit.id;
    });
}

}  // namespace

void capture(World& world, std::int32_t id, std::int32_t targetId, bool append) {
    Unit* const unit = world.unit(id);
    const Unit* const target = world.unit(targetId);
    if (!unit || !unit->alive() || !unit->type || !target || !target->alive() || !target->type) return;
    const UnitType& type = *unit->type;
    if (!type.mobile || type.maxVelocity <= Fixed() || type.canFly || type.canCapture != 1 ||
        target->owner == unit->owner)
        return;
    if (!append) orders::clearOrders(world, *unit);
    Order order = orderAt(world, target->x, target->z);
    order.capture = true;
    order.workTarget = targetId;
    order.reclaimTarget = -targetId;
    orders::appendOrder(world, *unit, std::move(order));
}

bool canGiveUnit(const World& world, std::int32_t id, int fromPlayer, int toPlayer) {
    const int players = world.playerCount();
    if (fromPlayer < 0 || toPlayer < 0 || fromPlayer >= players || toPlayer >= players ||
        fromPlayer == toPlayer || !world.allied(fromPlayer, toPlayer))
        return false;
    const auto isOut = [&](int player) {
        return world.roster.players[static_cast<std::size_t>(player)].defeated;
    };
    const Unit* const unit = world.unit(id);
    return !isOut(fromPlayer) && !isOut(toPlayer) && unit && unit->alive() && unit->health > Fixed() &&
           unit->type && unit->owner == fromPlayer && !unit->type->commander && !unit->underConstruction &&
           unit->flightState != flight_state::airborne && unit->carrierId == 0 &&
           !carriesAnybody(world, *unit) && units::mayOwnAnother(world, toPlayer);
}

bool giveUnit(World& world, std::int32_t id, int fromPlayer, int toPlayer) {
    return canGiveUnit(world, id, fromPlayer, toPlayer) && changeOwner(world, *world.unit(id), toPlayer);
}

bool changeOwner(World& world, Unit& unit, int newOwner) {
    if (!unit.type || !unit.alive() || unit.health <= Fixed() || newOwner == unit.owner ||
        !world.isPlayer(newOwner) || !units::mayOwnAnother(world, newOwner))
        return false;
    unitCaptured(world, unit);
    combat::killProductionOutput(world, unit, true);
    for (Unit& other : world.roster.units)
        if (other.id != unit.id) forget(world, other, unit.id);
    combat::killPassengers(world, unit);
    combat::vhHitResponse(world, unit, nullptr);  // a computer player takes it for an attack
    cancelBuilds(world, unit.id);
    combat::stop(world, unit.id);
    nav::forget(world, unit.id);

    noteOwnerChange(world, unit);
    moveToPlayer(world, unit, newOwner);
    beginAnew(world, unit);
    restartScript(world, unit);
    return true;
}

}  // namespace vh::sim::build
