/*
 * Answers questions about what a unit is to the local player and what it can do, as plain
 * functions over the current frame that change nothing. Ownership and readiness tests such as
 * `ownLivingUnit` carry the questions about selections. The attack test joins two parts, whether
 * the types allow damage and whether a fixed attacker reaches the target from its place.
 * Transport, wreck and build questions stand alone.
 */
#include "client/orders/unit_roles.h"

#include "client/view/moment.h"
#include "sim/core/cells.h"

#include <algorithm>
#include <cmath>

namespace vh::client {
namespace {

using sim::Fixed;
using sim::UnitType;
using sim::Weapon;
using sim::WeaponFlag;

// Map units a tick. A fast shell moves in equal steps of at most a cell, and what is left over is lost.
double shellSpeed(const Weapon& weapon) {
    const std::int64_t raw = toInt32(weapon.velocityPerSecond * (65536.0 / ticksPerSecond));
    // A speed of zero would give zero steps below and a division by zero.
    if (raw < 1) return 0;
    // Speeds have 16 fraction bits, so 1 << 20 is 16 map units, and this rounds the number of
    // steps up. A raw speed of 2621440, 40 units a tick, takes 3 steps and loses the remainder of
    // 1.
    const std::int64_t steps = (raw + 0xFFFFF) >> 20;
    return static_cast<double>(raw - raw % steps) / 65536;
}

bool someArcArrives(const Weapon& weapon, const UnitR& from, const UnitR& to) {
    constexpr double gravity = 0.1244354248046875;  // map units a tick, each tick
    const auto difference = [](std::int32_t a, std::int32_t b) {
        // The conversion comes before the subtraction, so far-apart coordinates cannot overflow 32
        // bits.
        return (static_cast<double>(b) - a) / 65536;
    };
    const double distance = std::hypot(difference(from.fixX, to.fixX), difference(from.fixZ, to.fixZ));
    // The formula divides by the distance, so a target straight above or below counts as out of
    // reach.
    if (distance == 0) return false;
    const double speed = shellSpeed(weapon);
    const double reach = speed * speed / (gravity * distance);
    // This is the condition for the launch angle equation to have a real solution. For a level
    // target it comes down to `reach` being at least 1: a speed of 5 carries about 200 map units.
    // A higher target needs more.
    return reach * reach - 2 * difference(from.fixY, to.fixY) * reach / distance >= 1;
}

bool hasRoomFor(const Moment& m, const UnitR& transport, const UnitType& cargo) {
    const UnitType& type = *transport.type;
    // The sum starts with the newcomer. With a total of 8 and passengers of 2 and 3, a cargo of 3
    // still fits and one of 4 does not. A total of 0 sets no limit.
    std::int32_t size = cargo.footprintX;
    for (const std::int32_t id : transport.passengers)
        if (const UnitR* const aboard = m.frame.unit(id)) size += aboard->type->footprintX;
    return cargo.footprintX <= type.transportSize && transport.passengers.size() < type.transportCapacity &&
           (type.transportTotalSize == 0 || size <= type.transportTotalSize);
}

bool isSubmerged(const Moment& m, const UnitR& unit) {
    const std::int32_t sea = m.ground.seaLevel();
    // A unit whose top is level with the sea counts as submerged. A sea level of 0 or less means
    // that nothing is.
    return sea > 0 && sea >= unit.type->modelTopUnits() + Fixed::fromRaw(unit.fixY).floorInt();
}

}  // namespace

bool isShown(const Moment& m, const UnitR& unit) { return unit.present() && m.viewer.sees(unit); }

bool isKnown(const Moment& m, const UnitR& unit) {
    return m.viewer.watches() || m.frame.allied(unit.owner, m.viewer.localPlayer);
}

const UnitR* ownLivingUnit(const Moment& m, std::int32_t id) {
    const UnitR* const unit = m.frame.unit(id);
    return unit && unit->alive() && unit->owner == m.viewer.localPlayer ? unit : nullptr;
}

std::vector<const UnitR*> ownClickUnits(const Moment& m, UnitIds selection) {
    std::vector<const UnitR*> units;
    units.reserve(selection.size());
    for (const std::int32_t id : selection)
        if (const UnitR* const unit = ownLivingUnit(m, id); unit && isReady(*unit)) units.push_back(unit);
    return units;
}

const UnitR* selectedBuilder(const Moment& m, UnitIds selection) {
    if (m.viewer.watches() || selection.size() != 1) return nullptr;
    const UnitR* const unit = ownLivingUnit(m, selection.front());
    // Readiness is not asked for, so a builder that is still under construction qualifies too.
    return unit && (unit->type->builder || hasStockpile(*unit->type)) ? unit : nullptr;
}

bool haveReclaimer(const Moment& m, UnitIds selection) {
    return std::ranges::any_of(selection, [&](std::int32_t id) {
        const UnitR* const unit = ownLivingUnit(m, id);
        return unit && isReclaimer(*unit->type);
    });
}

bool haveResurrector(const Moment& m, UnitIds selection) {
    return std::ranges::any_of(selection, [&](std::int32_t id) {
        const UnitR* const unit = ownLivingUnit(m, id);
        return unit && isResurrector(*unit->type) && isReady(*unit);
    });
}

HoverKind cursorHoverKind(const Moment& m, const UnitR* unit) {
    if (!unit) return HoverKind::None;
    const int me = m.viewer.localPlayer;
    if (unit->owner != me) return m.frame.allied(unit->owner, me) ? HoverKind::Friendly : HoverKind::Enemy;
    const bool takesOrders = !unit->underConstruction && !unit->stowed() && unit->commandable;
    return takesOrders ? HoverKind::Own : HoverKind::Friendly;
}

bool isCursorAttacker(const UnitR& unit) {
    // A mobile unit that is producing does not count, while an armed building does even as it
    // produces.
    return isReady(unit) && !unit.type->weapons.empty() && !(isMobile(*unit.type) && unit.producing);
}

bool cursorCanAttackEnemy(const UnitR& attacker, const UnitR& target) {
    // `canHurt` has to come first: it rejects attackers without weapons, and `reachesFromHere`
    // reads the first weapon of a fixed attacker unchecked.
    return canHurt(*attacker.type, *target.type, isFlying(target)) && reachesFromHere(attacker, target);
}

bool canHurt(const UnitType& attacker, const UnitType& target, bool targetFlies) {
    if (attacker.weapons.empty()) return false;
    const Weapon& weapon = attacker.weapons.front();
    // Bombers are refused against any type that can fly, even one that has landed. The anti-air
    // test below asks instead whether the target is flying now.
    if (attacker.canFly && isMobile(attacker) && attacker.isBomber() && target.canFly) return false;
    if (!targetFlies && weapon.has(WeaponFlag::ToAirWeapon)) return false;
    return !categoryMatch(attacker.noTargetCategory, target) && weapon.damageVs(target) > 0;
}

bool reachesFromHere(const UnitR& attacker, const UnitR& target) {
    constexpr std::uint8_t falls = 2;  // Weapon::guidanceKind
    if (isMobile(*attacker.type)) return true;
    const Weapon& weapon = attacker.type->weapons.front();
    const auto squared = [](std::int64_t length) { return length * length; };
    const std::int64_t distanceSq =
        sim::distanceSq(Fixed::fromRaw(attacker.fixX), Fixed::fromRaw(attacker.fixZ),
                        Fixed::fromRaw(target.fixX), Fixed::fromRaw(target.fixZ));
    // A weapon of this kind skips both the range and the arc test, so this line must precede them.
    if (weapon.guidanceKind == falls) return true;
    // A range of 0 sets no limit. Squares are compared in 64 bits, which avoids a root.
    if (weapon.range > 0 && distanceSq > squared(weapon.range)) return false;
    return !weapon.has(WeaponFlag::Ballistic) || someArcArrives(weapon, attacker, target);
}

bool canAssistSite(const UnitR& unit, const UnitR& site) {
    return site.underConstruction && site.alive() && site.owner == unit.owner && isReady(unit) &&
           unit.type->builder && isMobile(*unit.type);
}

bool canLoadPassenger(const Moment& m, const UnitR& passenger, const UnitR& transport) {
    const auto isFree = [](const UnitR& unit) {
        return isReady(unit) && unit.carrierId == 0 && unit.waitSeconds <= 0;
    };
    if (passenger.id == transport.id || passenger.owner != transport.owner || !isFree(passenger) ||
        !isFree(transport))
        return false;
    const UnitType &cargo = *passenger.type, &carrier = *transport.type;
    // A carrier that does not fly takes only cargo that can go on land. The submerged test
    // concerns where the passenger is now, not its type.
    return isMobile(cargo) && !cargo.canFly && !cargo.cantBeTransported && carrier.canLoad &&
           (carrier.canFly || cargo.landCapable) && !isSubmerged(m, passenger) &&
           hasRoomFor(m, transport, cargo);
}

bool isRaisable(const Moment& m, const UnitR& dead) {
    const sim::FeatType* const wreck = m.facts.featType(dead.corpseDef);
    // The wreck type may be null, so it is tested before its fields. A wreck not marked
    // resurrectable still qualifies if it is reclaimable and names a unit to raise.
    return !dead.alive() && dead.corpseShown && !dead.corpseGone && wreck &&
           (wreck->resurrectable || (wreck->reclaimable && wreck->raisedUnit));
}

bool buildAllowed(const Moment& m, const UnitType& type) {
    // Despite its name the list holds the permitted types. It must be sorted by name, or the
    // binary search misses entries.
    return !m.facts.buildRestricted || std::ranges::binary_search(m.facts.buildRestrictions, type.name);
}

}  // namespace vh::client
