#include "sim/combat/own_attacks.h"

#include "sim/combat/firing.h"
#include "sim/combat/firing_spots.h"
#include "sim/combat/ranges.h"
#include "sim/combat/targets.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::combat {
namespace {

// A missile is too dear and too dangerous to be spent without a command. And who can only paralyse would
// never come to an end: such a unit fires in passing.
bool mayAttackUnasked(const UnitType& type) {
    const Weapon& first = type.weapons.front();
    return !first.has(WeaponFlag::CommandFire) && !first.has(WeaponFlag::Interceptor) && !onlyParalyses(type);
}

}  // namespace

std::uint16_t leashOf(const UnitType& type) {
    // A bomber has to fly away from what it is to hit before it can come in for it.
    constexpr std::int32_t bombersLeast = 1600;
    const std::int32_t least = type.canFly && type.isBomber() ? bombersLeast : 0;
    return static_cast<std::uint16_t>(std::clamp(type.maneuverLeashLength, least, 65535));
}

Order wayBack(World& world, const Unit& unit, RetailGroundPoint post) {
    Order way = moveOrder(world, *unit.type, Fixed::fromInt(post.x), Fixed::fromInt(post.z));
    way.leashMode = leash_mode::nearPost;
    if (unit.type->canFly) return way;
    way.segmentStarted = true;
    way.segmentX = Fixed::fromInt(unit.x.floorInt());
    way.segmentZ = Fixed::fromInt(unit.z.floorInt());
    way.postX = post.x;
    way.postZ = post.z;
    way.leashSaved = post;
    return way;
}

bool hasGivenUpOn(const Unit& unit, const Unit& target) {
    constexpr std::int32_t samePlace = 16;
    const UnitBlocked& memory = unit.blocked;
    if (memory.noArcTargetId != target.id || memory.noArcCount == 0 || !knowsNoBetterPlace(memory))
        return shotBlockedHere(unit, target);
    const std::int64_t around = std::int64_t{unit.type->weapons.front().range} + leashOf(*unit.type);
    const auto isWithin = [](std::int64_t reach, Fixed now, std::int16_t then) {
        return std::abs(now.floorInt() - then) <= reach;
    };
    return isWithin(samePlace, target.x, memory.noArcTargetX) &&
           isWithin(samePlace, target.z, memory.noArcTargetZ) &&
           isWithin(around, unit.x, memory.noArcShooterX) && isWithin(around, unit.z, memory.noArcShooterZ);
}

bool onlyParalyses(const UnitType& type) {
    for (int slot = 0; slot < slotCount(type); ++slot)
        if (!type.weapons[static_cast<std::size_t>(slot)].has(WeaponFlag::Paralyzer) &&
            !isDgunSlot(type, slot))
            return false;
    return true;
}

bool takesAttackOrders(const UnitType& type) {
    return !type.weapons.empty() && (type.bmCode != 0 || type.buildOptions.empty());
}

// Bombs do not hit what flies.
bool retailAttackMissionExists(const World& world, const Unit& unit, const Unit& target) {
    return !unit.type->canFly || !unit.type->mobile || !unit.type->isBomber() || !target.type->canFly ||
           world.allied(unit.owner, target.owner);
}

bool retailIssueAutoAttackAllowed(const World& world, const Unit& unit, std::int32_t targetId,
                                  bool commanded) {
    const Unit* const target = world.unit(targetId);
    if (!target || target == &unit || !takesAttackOrders(*unit.type)) return false;
    const bool isFree = mayAttackUnasked(*unit.type) && unit.standing.moveOrder != move_order::holds &&
                        unit.standing.fireOrder != fire_order::holds && !hasGivenUpOn(unit, *target);
    return (commanded || isFree) && retailAttackMissionExists(world, unit, *target) &&
           canAttackTarget(world, unit, *target);
}

std::optional<Order> retailBuiltAttack(const World& world, const Unit& unit, std::int32_t targetId,
                                       bool automatic, std::uint16_t zoneRadius, RetailGroundPoint zone) {
    if (!retailIssueAutoAttackAllowed(world, unit, targetId, true) ||
        (automatic && (!mayAttackUnasked(*unit.type) || hasGivenUpOn(unit, *world.unit(targetId)))))
        return {};
    Order attack;
    attack.targetId = targetId;
    attack.base = true;
    attack.issueTick = world.clock.tick;
    attack.autoAttack = automatic;
    if (zoneRadius != 0) {
        attack.zoneAttack = true;
        attack.zoneRadius = zoneRadius;
        attack.zoneX = zone.x;
        attack.zoneZ = zone.z;
    }
    return attack;
}

bool retailIssueAutoAttack(World& world, Unit& unit, std::int32_t targetId, bool commanded) {
    if (!retailIssueAutoAttackAllowed(world, unit, targetId, commanded)) return false;
    const bool comesBack =
        unit.type->mobile && unit.standing.moveOrder == move_order::manoeuvres && !commanded;
    if (comesBack) unit.orders.insert(unit.orders.begin(), wayBack(world, unit, wholePoint(unit.x, unit.z)));
    Order attack =
        *retailBuiltAttack(world, unit, targetId, !commanded,
                           comesBack ? leashOf(*unit.type) : std::uint16_t{0}, wholePoint(unit.x, unit.z));
    attack.zoneAttack = comesBack;
    unit.orders.insert(unit.orders.begin(), std::move(attack));

    setSlotsManual(world, unit, ordered);
    cancelPath(world, unit);
    unit.lastSearchTick = -1;
    return true;
}

bool retailMissionAttack(World& world, Unit& unit, std::int32_t targetId, MissionAttack kind,
                         const std::optional<MissionLeash>& leash) {
    const Unit* const target = world.unit(targetId);
    if (!target ||
        (leash && distance({leash->x, leash->z}, wholePoint(target->x, target->z)) >= leash->reach))
        return false;
    const bool wasIdle = unit.orders.empty();
    if (!retailIssueAutoAttack(world, unit, targetId, kind == MissionAttack::Commanded)) return false;
    const bool inFlight = kind == MissionAttack::Lift || kind == MissionAttack::Flight;
    if (wasIdle && inFlight && unit.type->canFly && unit.type->mobile) unit.orders.front().seekMark = true;
    return true;
}

bool retailAnswersAttacker(const World& world, const Unit& unit, const Unit& attacker, int slot,
                           bool leashed) {
    if (slot < 0 || static_cast<std::size_t>(slot) >= unit.type->weapons.size()) return false;
    const Weapon& weapon = unit.type->weapons[static_cast<std::size_t>(slot)];
    if (categoryMatch(unit.type->noTargetCategory, *attacker.type) ||
        isBadTarget(*unit.type, slot, *attacker.type) || weapon.damageVs(*attacker.type) < 1 ||
        (weapon.has(WeaponFlag::ToAirWeapon) && attacker.flightState != flight_state::airborne))
        return false;
    if (!canAttackTarget(world, unit, attacker) || !retailAttackMissionExists(world, unit, attacker))
        return false;
    if (slotInRange(world, unit, attacker, slot)) return true;
    const std::int64_t dx = std::abs(attacker.x.floorInt() - unit.x.floorInt()),
                       dz = std::abs(attacker.z.floorInt() - unit.z.floorInt());
    const std::int64_t about = std::max(dx, dz) + std::min(dx, dz) / 4;
    if (!leashed || about >= std::int64_t{leashOf(*unit.type)} * 9 / 10 + weapon.range) return false;
    // Nobody catches up with a plane on the ground.
    return unit.type->canFly ||
           (attacker.flightState != flight_state::airborne && canGetAt(world, unit, attacker, slot));
}

void guardSlotRetarget(World& world, Unit& unit, const Unit& attacker) {
    if (!attacker.alive()) return;
    syncSlotMode(world, unit);
    const int slots = slotCount(*unit.type);
    for (int slot = 0; slot < slots; ++slot) {
        const auto index = static_cast<std::size_t>(slot);
        const std::int32_t current = unit.weapons.slotTarget[index];
        if ((unit.weapons.slotAuto >> slot & 1) == 0 || current == attacker.id ||
            unit.type->weapons[index].has(WeaponFlag::CommandFire))
            continue;
        const Unit* const target = world.unit(current);
        const bool keeps = target && target->alive() && slotInRange(world, unit, *target, slot) &&
                           slotClearShot(world, unit, *target, slot) &&
                           !isBadTarget(*unit.type, slot, *target->type);
        if (!keeps) setSlotTarget(unit, slot, attacker.id);
    }
}

void endAttack(World& world, Unit& unit) {
    // Or the memory of whom it could not get at would draw it away from its order again and again.
    if (unit.orders.front().targetId == unit.hits.lastAttackerId) unit.hits.lastAttackerId = 0;
    if (unit.weapons.scriptTarget != 0) clearScriptWeaponTarget(world, unit);
    dropLeg(world, unit);
    unit.lastSearchTick = -1;
}

void attack(World& world, std::int32_t id, std::int32_t targetId, bool append) {
    Unit* const unit = orders::taker(world, id);
    if (!unit) return;
    Order made;
    made.targetId = targetId;
    const Unit* const target = world.unit(targetId);
    if (target) {
        const Unit* const factory = factoryAround(world, *target);
        if (factory && factory != unit) made.targetId = factory->id;
    }
    if (orders::isFactory(*unit)) {
        orders::setRally(*unit, made, append);
        return;
    }
    if (combat::takesAttackOrders(*unit->type) &&
        (!target || combat::retailAttackMissionExists(world, *unit, *target)))
        orders::addOrder(world, *unit, std::move(made), append);
}

}  // namespace vh::sim::combat
