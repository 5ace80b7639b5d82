#include "sim/missions/fights.h"

#include "sim/combat/aiming.h"
#include "sim/combat/firing.h"
#include "sim/combat/firing_spots.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/ranges.h"
#include "sim/combat/targets.h"
#include "sim/core/trig.h"
#include "sim/ground/steering.h"
#include "sim/missions/air_attacks.h"
#include "sim/missions/guard.h"
#include "sim/missions/standby.h"
#include "sim/missions/suppress.h"
#include "sim/navigator/navigator.h"
#include "sim/orders/chase.h"
#include "sim/orders/current_order.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/orders/wards.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <utility>

namespace vh::sim::missions {
namespace {

// How a flyer attacks; None for all that stand on the ground.
enum class AirStyle { None, Chase, Bombs, Hover, Runs };

AirStyle airStyle(const UnitType& type, const Unit& target) {
    if (!type.canFly || type.maxVelocity <= Fixed()) return AirStyle::None;
    if (target.type->canFly) return AirStyle::Chase;
    if (type.isBomber()) return AirStyle::Bombs;
    return type.hoverAttack ? AirStyle::Hover : AirStyle::Runs;
}

// One tick of an attack on a unit that can still be attacked.
class Attack {
  public:
    Attack(World& w, Unit& u, const Unit& t) : world(w), unit(u), target(t) {}

    bool run() {
        if (hasLeftZone() || isCarried() || hasParalysed()) return giveUpAndGo();
        unit.weapons.scriptTarget = target.id;
        noteReach();
        if (style == AirStyle::None) {
            const Stand stand = findStand();
            if (stand == Stand::Hopeless) return giveUpAndGo();
            if (stand == Stand::OnTheWay) return false;
            if (stand == Stand::TooFar) return approach();
        }
        const bool mayFire = unit.type->canFly || takeStand();
        const bool isDone = mayFire && fireSlots();
        if (unit.weapons.firedThisTick && !unit.type->canFly) beginChase(unit);
        if (isDone) combat::endAttack(world, unit);
        else if (!unit.orders.empty() && order().targetId == target.id) flyOn();
        return unit.type->canFly || (drives && !walksOn);
    }

  private:
    enum class Stand { Good, TooFar, OnTheWay, Hopeless };

    const Order& order() const { return unit.orders.front(); }

    bool giveUpAndGo() {
        combat::endAttack(world, unit);
        return false;
    }

    bool hasLeftZone() const {
        const Order& o = order();
        const std::int64_t dx = unit.x.floorInt() - o.zoneX, dz = unit.z.floorInt() - o.zoneZ;
        return o.zoneAttack && o.zoneRadius != 0 &&
               dx * dx + dz * dz >= std::int64_t{o.zoneRadius} * o.zoneRadius;
    }

    // A plane on a pad still stands in the open, and planes can get at it there.
    bool isCarried() const { return target.carrierId != 0 && (drives || !target.type->canFly); }

    // That is all that some can do to it, and others are waiting.
    bool hasParalysed() const {
        return target.paralysisTicks > 0 && currentIndex(unit) + 1 < unit.orders.size() &&
               combat::onlyParalyses(*unit.type);
    }

    // Asked again and again, also after the unit has come to a halt.
    bool reaches(int slot) const {
        const Point3 place{unit.x, heightOf(unit), unit.z};
        if (std::exchange(reachFrom, place) != place) inReach = {};
        std::optional<bool>& known = inReach[static_cast<std::size_t>(slot)];
        if (!known) known = combat::slotInRange(world, unit, target, slot);
        return *known;
    }

    // Attack runs want to know that a weapon did not reach.
    void noteReach() {
        for (int slot = 0; slot < slots; ++slot)
            if ((unit.weapons.slotAuto >> slot & 1) == 0 &&
                unit.weapons.slotTarget[static_cast<std::size_t>(slot)] == target.id && !reaches(slot))
                noteSlotOutOfRange(unit, slot);
    }

    // Can the unit fight from where it stands, and if not, may it go elsewhere?
    Stand findStand() {
        const bool mayMove = drives && (unit.standing.moveOrder != move_order::holds || !order().autoAttack ||
                                        order().zoneAttack);
        const Stand otherwise = mayMove ? Stand::TooFar : Stand::Hopeless;
        if (combat::isTooNear(world, unit, target, chief))
            return mayMove && !order().autoAttack && combat::backOff(world, unit, target, chief)
                       ? Stand::OnTheWay
                       : Stand::Hopeless;
        if (!reaches(chief)) return otherwise;
        if (combat::shotBlockedHere(unit, target)) {
            if (!mayMove && !(drives && movementQueued(unit))) return Stand::Hopeless;
            if (combat::repositionForShot(world, unit, target, chief)) return Stand::OnTheWay;
            if (combat::knowsNoBetterPlace(unit.blocked)) return Stand::Hopeless;
        }
        if (combat::approachNeedsClearLine(unit, target) && !hasClearLine())
            return mayMove || order().autoAttack || !targetRoams() ? otherwise : Stand::Good;
        return hasArc() ? Stand::Good : otherwise;
    }

    // A tower waits until a target that it cannot hit moves into its fire, but not for a building or whoever
    // has settled there: meanwhile it defends nobody.
    bool targetRoams() const {
        constexpr std::uint32_t settled = 1800;
        return target.type->maxVelocity > Fixed() && world.clock.tick < target.motion.bodyMovedTick + settled;
    }

    // Near the end of its range a shell may reach the target from the middle of the body, and not from the
    // barrel, or not the part at which the gun aims.
    bool hasArc() const {
        constexpr std::int32_t margin = 128;
        const Weapon& weapon = unit.type->weapons[static_cast<std::size_t>(chief)];
        const Point3 below{unit.x, heightOf(unit) - Fixed::fromInt(margin), unit.z};
        if (combat::fliesInArc(weapon) && !combat::ballisticInRange(world, below, target, weapon)) {
            const auto aim = combat::queryWeaponAim(world, unit, target, chief);
            if (aim && aim->noArc) return false;
        }
        return weapon.launchKind == launch_kind::none || (!drives && targetRoams()) ||
               combat::vhRangeGate(world, unit, combat::vhTargetPoint(world, unit, {.unit = &target}, weapon),
                                   weapon);
    }

    // Whoever gets no nearer loses patience, soon when nobody has told it to attack. Such a one also lets go
    // of a plane that has flown on, and of a target that it has no way to. Who was told to goes as near as it
    // can.
    bool isInVain() {
        constexpr std::uint32_t betweenLooks = 30;
        constexpr std::int32_t asNearAsItCan = 150, ownPatience = 300;
        const bool isTold = !order().autoAttack, flies = target.flightState == flight_state::airborne;
        if (!isTold && flies) return true;
        const bool begins = std::exchange(currentOf(unit).missionA.stage, begunStage) == firstStage;
        if (begins) beginChase(unit);
        // The navigator knows what a unit waits for in a queue, and ends that by itself.
        const std::int32_t patience = !isTold ? ownPatience : world.navigator && !flies ? 5100 : 1800;
        const std::int32_t inVain = turnsInVain(world, unit, target);
        if (inVain >= patience) return true;
        const bool looks =
            begins || (world.clock.tick + static_cast<std::uint32_t>(unit.id)) % betweenLooks == 0;
        return looks && !flies && (!isTold || inVain >= asNearAsItCan) &&
               !combat::canGetAt(world, unit, target, chief);
    }

    bool approach() {
        if (isInVain()) return giveUpAndGo();
        unit.orders.front().approaching = true;
        return false;
    }

    // Comes to a halt and turns to the target. Whoever has just arrived needs a moment before it fires.
    bool takeStand() {
        if (!drives) return true;
        const std::uint32_t now = world.clock.tick;
        Order& o = unit.orders.front();
        if (o.settleStamp < 0) o.settleStamp = static_cast<std::int32_t>(now) + (o.approaching ? 2 : 0);
        const auto settled = static_cast<std::uint32_t>(o.settleStamp);
        walksOn = nav::walkOnShot(world, unit);
        if (!walksOn) {
            nav::noteEngaged(world, unit);
            ground::brakeGround(world, unit, now > settled ? std::optional(facing()) : std::nullopt);
        }
        return now >= settled;
    }

    Bam facing() const {
        if (combat::slotNeedsFacing(*unit.type))
            for (int slot = slots - 1; slot >= 0; --slot)
                if (const auto aim =
                        canFire(slot) ? combat::queryWeaponAim(world, unit, target, slot) : std::nullopt)
                    return aim->facing;
        return retailDirection((target.x - unit.x).raw(), (target.z - unit.z).raw());
    }

    bool hasClearLine() const {
        if (!clearLine) clearLine = combat::combatLineOfSight(world, *unit.type, unit.x, unit.z, target);
        return *clearLine;
    }

    bool canFire(int slot) const {
        const auto index = static_cast<std::size_t>(slot);
        const Weapon& weapon = unit.type->weapons[index];
        if ((unit.weapons.slotAuto >> slot & 1) != 0 || isDgunSlot(*unit.type, slot) != byCommand ||
            (style == AirStyle::Bombs && unit.weapons.slotTarget[index] != target.id) ||
            (weapon.has(WeaponFlag::ToAirWeapon) && target.flightState != flight_state::airborne))
            return false;
        return reaches(slot) && !combat::aimPointSubmerged(world, weapon, target) &&
               (!combat::needsClearLine(*unit.type, weapon, *target.type) || hasClearLine());
    }

    // True when the order asked for a single shot, and this was it.
    bool fireSlots() {
        for (int slot = 0; slot < slots; ++slot) {
            if ((!byCommand && combat::isLoading(unit, slot)) || !canFire(slot)) continue;
            if (!combat::tickScriptWeapon(world, unit, {.unit = &target}, slot, false)) fireAtOnce(slot);
            if (byCommand && (unit.weapons.firedMask >> slot & 1) != 0) return true;
        }
        return false;
    }

    void fireAtOnce(int slot) {
        constexpr std::int32_t usual = 312;
        const Weapon& weapon = unit.type->weapons[static_cast<std::size_t>(slot)];
        if (unit.weapons.reloadLeft[static_cast<std::size_t>(slot)] > 0) return;
        if (unit.type->maxVelocity > Fixed() && !weapon.has(WeaponFlag::Dropped) &&
            std::abs(static_cast<std::int16_t>(facing() - unit.heading)) >= std::max(weapon.tolerance, usual))
            return;
        combat::fire(world, unit, {.unit = &target}, slot, false);
    }

    void flyOn() {
        switch (style) {
            case AirStyle::None:
                return;
            case AirStyle::Chase:
                return tickAirToAir(world, unit, target);
            case AirStyle::Bombs:
                return tickAirStrike(world, unit, &target);
            case AirStyle::Hover:
            case AirStyle::Runs:
                return tickVhAirAttack(world, unit, &target, style == AirStyle::Hover);
        }
    }

    World& world;
    Unit& unit;
    const Unit& target;
    const int slots = slotCount(*unit.type);
    const int chief = combat::approachSlot(unit);
    const bool drives = combat::chasesOnOrderSlot(unit);
    const bool byCommand = order().dgun;  // with the commander's gun
    const AirStyle style = airStyle(*unit.type, target);
    bool walksOn = false;  // It fires on the way, because the navigator has a better place for it.
    mutable std::optional<bool> clearLine;  // asked for at most once
    mutable std::array<std::optional<bool>, weaponSlots> inReach;
    mutable Point3 reachFrom{};
};

bool tickAttack(World& world, Unit& unit) {
    const Order& order = unit.orders.front();
    const Unit* const target = world.unit(order.targetId);
    const bool lives = target && target->alive() && target->health > Fixed();
    if (lives && !combat::isCloakedFrom(world, unit, *target) &&
        !(order.autoAttack && world.allied(unit.owner, target->owner)) &&
        combat::canAttackTarget(world, unit, *target) &&
        combat::retailAttackMissionExists(world, unit, *target))
        return Attack(world, unit, *target).run();
    if (unit.weapons.scriptTarget != 0) clearScriptWeaponTarget(world, unit);
    if (seekLostTarget(world, unit, target, lives)) return true;
    combat::endAttack(world, unit);
    return false;
}

// A guard that finds no way to its ward halts. What it knows of the way is worth nothing once the ward drives
// on.
bool hasMovedSinceSearch(const World& world, const Unit& guard, const Unit& ward) {
    constexpr std::uint32_t ticksBetweenSearches = 60;
    const auto searched = static_cast<std::uint32_t>(std::max(guard.lastSearchTick, 0));
    return ward.motion.bodyMovedTick > searched && world.clock.tick - searched >= ticksBetweenSearches;
}

// While a ward waits for room to build, a guard that came closer would stand on the site again.
bool leavesRoomToBuild(const Unit& guard, const Unit& ward, const RetailRingGoal& ring) {
    if (!standsAtSite(ward) || ward.orders.front().siteRetries == 0) return false;
    const UnitType& building = *ward.orders.front().buildType;
    const std::int64_t near =
        ring.outerRadius + cellSize * std::max(building.footprintX, building.footprintZ);
    return distanceSq(guard.x, guard.z, ward.x, ward.z) <= near * near;
}

// Stays near the ward; what else a guard does is its mission's business.
bool tickGuard(World& world, Unit& unit) {
    const Unit* const ward = world.unit(unit.orders.front().targetId);
    if (!ward || !ward->alive()) {
        if (seekLostWard(world, unit)) return true;
        combat::endAttack(world, unit);
        return false;
    }
    Order& current = currentOf(unit);
    current.x = ward->x;
    current.z = ward->z;
    if (unit.type->canFly) {
        constexpr std::int64_t near = 70;
        if (unit.orders.front().missionA.stage == GuardTakesOff &&
            distanceSq(unit.x, unit.z, ward->x, ward->z) <= near * near)
            unit.speed = std::max(Fixed(), unit.speed - unit.type->brakeRate);
        return false;
    }
    const RetailRingGoal ring = orders::guardRing(unit, *ward);
    const bool isBeingMended = ward->work.repairTarget == unit.id;  // It would run away from its helper.
    if (isBeingMended || leavesRoomToBuild(unit, *ward, ring) ||
        (standsOnRing(unit, ring) &&
         !orders::guardInDoorLane(unit, *ward, unit.x.floorInt(), unit.z.floorInt()))) {
        if (unit.type->maxVelocity > Fixed()) ground::brakeGround(world, unit);
        nav::noteEngaged(world, unit);
        return true;
    }
    if (current.halted && hasMovedSinceSearch(world, unit, *ward)) {
        current.halted = current.reached = false;
        unit.lastSearchTick = -1;
    }
    return false;
}

// A unit that is switched off cannot fight. It stays where it is, and keeps a commanded attack for later.
bool waitSwitchedOff(World& world, Unit& unit) {
    if (unit.orders.empty() || unit.orders.front().targetId == 0) return false;
    const Order& order = unit.orders.front();
    if (order.guard) return tickGuard(world, unit);
    const Unit* const target = world.unit(order.targetId);
    if (!target || !target->alive() || order.autoAttack) {
        combat::endAttack(world, unit);
        return false;
    }
    if (unit.type->canFly) {
        currentOf(unit).x = unit.x;
        currentOf(unit).z = unit.z;
        return false;
    }
    if (unit.type->maxVelocity > Fixed()) ground::brakeGround(world, unit);
    return true;
}

}  // namespace

bool tickCombat(World& world, Unit& unit) {
    const std::int32_t aimedAt = unit.weapons.scriptTarget;
    if (unit.type->onOffable && !isOn(world, unit)) return waitSwitchedOff(world, unit);
    if (unit.orders.empty()) {
        if (aimedAt != 0) clearScriptWeaponTarget(world, unit);
        return false;
    }
    if (unit.orders.front().padLanding != pad_landing::none) return false;
    const Order& fight = unit.orders.front();
    if (aimedAt != 0 && (fight.guard || fight.targetId != aimedAt)) clearScriptWeaponTarget(world, unit);

    if (currentOrder(unit)->suppress) {
        if (tickSuppress(world, unit)) return true;
        if (unit.orders.empty() || currentOrder(unit)->suppress) return false;
    }
    const Order& order = unit.orders.front();
    if (order.seekPoint) {
        tickSeekAttack(world, unit, false);
    } else if (order.seekWard) {
        tickSeekGuard(world, unit);
    } else if (order.airSuppress != air_suppress::none) {
        tickAirPoint(world, unit);
    } else {
        return order.targetId != 0 && (order.guard ? tickGuard(world, unit) : tickAttack(world, unit));
    }
    return true;
}

}  // namespace vh::sim::missions
