/*
 * Makes units fire at points on the ground, including shots of the commander's gun. suppress and
 * dgun check the unit and queue an order; for ground units tickSuppress then plays it through
 * Suppression, while flyers get an airSuppress order that is not played here. Each round notes the
 * weapon's reach, aims the slots and waits for news of a shot: a shot sends the order to the back
 * of the queue, and a miss in range puts a drive in front of it. The stage and the shrinking reach
 * are kept in the order itself, so Suppression can be built anew each tick.
 */
#include "sim/missions/suppress.h"

#include "sim/combat/aiming.h"
#include "sim/combat/firing.h"
#include "sim/combat/firing_spots.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/ground/steering.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/nav_classes.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::missions {
namespace {

using namespace mission_event;

bool drives(const UnitType& type) { return type.mobile && type.maxVelocity > Fixed(); }

enum Stage : std::uint8_t { Prepare, Aim, Judge };

// A ground unit's fire at a point, one step after the other.
class Suppression {
  public:
    Suppression(World& w, Unit& u) : world(w), unit(u) {}

    void run() {
        // Steps may follow each other within one tick, and each can drop, move or precede the
        // order, so isOn is asked again before every one. After 100 steps without a wait the unit
        // loses all its orders, which keeps the loop finite.
        for (int budget = 100; isOn(); --budget) {
            const auto [runs, events] = takeEvents(unit, current().missionA, world.clock.tick);
            if (!runs) return;
            if (budget == 0) return giveUpAll();
            step(events);
        }
    }

    bool isOn() {
        return unit.alive() && !unit.underConstruction && unit.carrierId == 0 && !unit.orders.empty() &&
               current().suppress && !keepsStill(unit.orders.front());
    }

  private:
    Order& current() { return currentOf(unit); }

    void giveUpAll() {
        orders::clearOrders(world, unit);
        unit.lastSearchTick = -1;
    }

    void step(std::uint32_t events) {
        // This comes before the stages: the commander's gun fires once, so its order ends here and
        // does not go to the back of the queue.
        if (events & commandWeaponFired) return dropLeg(world, unit);
        std::uint8_t& stage = current().missionA.stage;
        switch (Stage{stage}) {
            case Prepare:
                // Every turn starts again from the full range; closeIn shortens it from there.
                current().suppressReach = unit.type->weapons[slotOf(current().suppressSlot)].range;
                stage = Aim;
                return;
            case Aim:
                aim(current());
                stage = Judge;
                return;
            case Judge:
                // Takes back the mode that aim set on the slots, whether or not a shot was fired.
                for (int slot = 0; slot < weaponSlots; ++slot) setSlotMode(world, unit, slot, true);
                // The stage is written before the order moves, because the reference points into
                // the queue. After a shot the order's next turn begins at Prepare with full reach;
                // without one it resumes at Aim and keeps the reach already shortened.
                stage = Prepare;
                if (events & weaponFired) return moveToBack(world, unit);
                stage = Aim;
                return closeIn(current());
        }
        giveUpAll();  // no stage of this mission
    }

    // The last slot that the script knows by this number, else the first.
    std::size_t slotOf(int scriptWeapon) const {
        auto slot = static_cast<std::size_t>(slotCount(*unit.type) - 1);
        while (slot > 0 && unit.type->scriptSlot(slot) != scriptWeapon) --slot;
        return slot;
    }

    void aim(Order& order) {
        // The slots aim at whole map units, rounded down: 12.75 becomes 12.
        const RetailGroundPoint point{static_cast<std::int16_t>(order.spotX.floorInt()),
                                      static_cast<std::int16_t>(order.spotZ.floorInt())};
        const bool byCommander = order.suppressSlot == commandersGun;
        const std::size_t gun = slotOf(commandersGun);
        unit.weapons.slotManualKind = ordered;
        order.slotsArranged = true;
        for (std::size_t slot = 0; slot < std::min<std::size_t>(unit.type->weapons.size(), weaponSlots);
             ++slot) {
            const int number = static_cast<int>(slot);
            // The third weapon is for commands: without one it goes on as it likes.
            if (!byCommander && unit.type->scriptSlot(slot) == commandersGun) continue;
            setSlotMode(world, unit, number, false);
            // For the commander's gun all slots leave their former mode, but only the gun itself
            // is given the point.
            if (!byCommander || slot == gun) setSlotPoint(unit, number, point);
        }
        // No timer is among these, so Judge waits for a shot or for word that the point is out of
        // range.
        order.missionA.waitMask = weaponFired | commandWeaponFired | weaponOutOfRange;
    }

    // Out of reach. Each approach goes a little nearer than the last, unless it is too near already. Who
    // cannot get there, or has tried it all, gives up.
    void closeIn(Order& order) {
        const std::size_t slot = slotOf(order.suppressSlot);
        const std::int32_t reach = order.suppressReach, range = unit.type->weapons[slot].range;
        if (!drives(*unit.type) || reach <= 0 ||
            !pathLeadsNear(world.terrain, *unit.type, unit.x, unit.z, order.spotX, order.spotZ, range))
            return dropLeg(world, unit);
        // At least 1 comes off each time, so the reach runs out even when the draw is 0. With a
        // range of 300 and a draw of 40, this approach still uses 300 and the next one 260.
        order.suppressReach -= std::max(1, world.gameRand(range / 3));
        const Point3 point = combat::pointAimPoint(world, wholePoint(order.spotX, order.spotZ));
        if (const auto spot = combat::standOffFrom(world, unit, point, static_cast<int>(slot)))
            return drive(*spot, 0);
        // With no stand-off spot it drives at the point itself and may stop short of it: a reach
        // of 300 gives an arrival radius of 296.
        drive({order.spotX, order.spotZ}, reach - 4);
    }

    // The point is passed by value, since inserting at the front can shift the order it was read
    // from. The drive goes ahead of the fire order, which stays queued behind it.
    void drive(GroundPoint to, std::int32_t radius) {
        Order way = moveOrder(world, *unit.type, to.x, to.z);
        way.spotX = way.x;
        way.spotZ = way.z;
        way.suppressApproach = true;
        way.arrivalRadius = radius;
        cancelPath(world, unit);
        unit.orders.insert(unit.orders.begin(), std::move(way));
        resetGroundSegment(unit, unit.orders.front());
    }

    World& world;
    Unit& unit;
};

}  // namespace

// The first weapon decides, and one made for air targets rules the type out. A ground type may be
// immobile, but a flyer must be able to move.
bool suppressRule(const UnitType& type) {
    return combat::takesAttackOrders(type) && !type.weapons.front().has(WeaponFlag::ToAirWeapon) &&
           (!type.canFly || type.maxVelocity > Fixed());
}

bool suppressAccepts(const World& world, std::int32_t id) {
    const Unit* const unit = world.unit(id);
    return unit && unit->alive() && unit->type && suppressRule(*unit->type);
}

bool suppress(World& world, std::int32_t id, float x, float z, bool append, int scriptWeapon) {
    if (!suppressAccepts(world, id)) return false;
    Unit& unit = *world.unit(id);
    // Flyers take only weapon number 0, so the commander's gun is refused to them.
    if (unit.type->canFly && scriptWeapon != 0) return false;
    Order made;
    made.x = made.spotX = Fixed::fromFloat(x);
    made.z = made.spotZ = Fixed::fromFloat(z);
    if (unit.type->canFly) {
        made.airSuppress = unit.type->isBomber() ? air_suppress::bombs : air_suppress::strafes;
    } else {
        made.suppress = true;
        // Despite its name this holds the script's weapon number, not an index; slotOf finds the
        // slot for it.
        made.suppressSlot = static_cast<std::uint8_t>(scriptWeapon);
    }
    return orders::addOrder(world, unit, std::move(made), append);
}

bool tickSuppress(World& world, Unit& unit) {
    Suppression fire(world, unit);
    fire.run();
    if (!fire.isOn()) return false;
    // Whatever is queued ahead of the current order is discarded, so that the fire order becomes
    // the front one.
    unit.orders.erase(unit.orders.begin(),
                      unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit)));
    if (drives(*unit.type)) {
        // A negative wish means that no heading is asked for, and the unit brakes without turning
        // to one.
        const std::int32_t wish = unit.weapons.facingWish;
        ground::brakeGround(world, unit, wish >= 0 ? std::optional(static_cast<Bam>(wish)) : std::nullopt);
    }
    return true;
}

// Target 0 or an ally means a shot at the ground, which needs a ground unit fit for suppress;
// other targets must pass canAttackTarget. An id that finds no unit is refused, so dgun can use
// its target without a null check.
bool canDgun(const World& world, const Unit& unit, std::int32_t targetId) {
    if (!unit.alive() || !unit.type->canDgun || combat::dgunSlot(*unit.type) < 0) return false;
    const Unit* const target = world.unit(targetId);
    const bool atGround = targetId == 0 || (target && world.allied(unit.owner, target->owner));
    return atGround ? suppressAccepts(world, unit.id) && !unit.type->canFly
                    : target && combat::canAttackTarget(world, unit, *target);
}

bool dgun(World& world, std::int32_t id, std::int32_t targetId, bool append, float x, float z) {
    Unit* const unit = world.unit(id);
    if (!unit || !canDgun(world, *unit, targetId)) return false;
    if (targetId == 0) return missions::suppress(world, id, x, z, append, commandersGun);
    // For an ally the place is read once, now: the shot does not follow it if it moves on.
    const Unit* const target = world.unit(targetId);
    // Nobody attacks an ally; the ground where it stands is another matter.
    if (world.allied(unit->owner, target->owner))
        return missions::suppress(world, id, target->x.toFloat(), target->z.toFloat(), append, commandersGun);
    Order shot;
    shot.targetId = targetId;
    shot.dgun = true;
    return orders::addOrder(world, *unit, std::move(shot), append);
}

}  // namespace vh::sim::missions
