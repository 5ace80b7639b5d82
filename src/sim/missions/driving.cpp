#include "sim/missions/driving.h"

#include "sim/core/cells.h"
#include "sim/core/trig.h"
#include "sim/ground/steering.h"
#include "sim/missions/probes.h"
#include "sim/missions/scripted.h"
#include "sim/navigator/navigator.h"
#include "sim/orders/current_order.h"
#include "sim/orders/making_way.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/orders/wards.h"
#include "sim/types/unit_type.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <tuple>

namespace vh::sim::missions {
namespace {

// Within half a footprint of the goal a unit has arrived; small ones need not be more exact than a cell.
std::int32_t arrivalDistance(const Unit& unit) {
    return std::max(16, 8 * std::max(unit.type->footprintX, unit.type->footprintZ));
}

// The way is over; what comes next is for the order's mission to say.
void finishRoute(World& world, Unit& unit, Order& order) {
    cancelPath(world, unit);
    pathMission(order).pending |= mission_event::arrived | mission_event::flightGoalReached;
    order.pathSerial = 0;
    order.halted = true;
    allowSearch(world, unit);
}

void finishOrder(World& world, Unit& unit) {
    Order done = currentOf(unit);
    dropLeg(world, unit);
    unit.lastSearchTick = -1;
    if (!done.patrol) return;
    done.load = done.unload = false;
    done.targetId = 0;
    done.buildType = nullptr;
    unit.orders.push_back(std::move(done));
}

bool standsAt(const Unit& unit, const Order& corner) {
    constexpr std::int64_t nearSq = 25;  // map units
    const std::int64_t dx = unit.x.floorInt() - corner.x.floorInt(),
                       dz = unit.z.floorInt() - corner.z.floorInt();
    return dx * dx + dz * dz <= nearSq;
}

// Whether the unit stands on the stretch between two corners of its way. The far end counts: units slow down
// for the next corner but one, so whoever stood on that would never move again.
bool isBetween(const Unit& unit, const Order& corner, const Order& next) {
    if (standsAt(unit, next)) return true;
    constexpr std::int64_t beside = cellSize;
    const std::int64_t x = next.x.floorInt() - corner.x.floorInt(),
                       z = next.z.floorInt() - corner.z.floorInt();
    const std::int64_t dx = unit.x.floorInt() - corner.x.floorInt(),
                       dz = unit.z.floorInt() - corner.z.floorInt();
    const std::int64_t along = x * dx + z * dz, across = x * dz - z * dx, lengthSq = x * x + z * z;
    return along > 0 && along <= lengthSq && across * across <= beside * beside * lengthSq;
}

// Friends may have pushed the unit past corners to which it would turn back now.
void dropPassedCorners(Unit& unit) {
    const std::size_t last = currentIndex(unit),
                      looked = unit.motion.blockedSteps > 0 ? last : std::min<std::size_t>(last, 1);
    for (std::size_t leg = looked; leg > 0; --leg)
        if (!unit.orders[leg - 1].exitSet && isBetween(unit, unit.orders[leg - 1], unit.orders[leg])) {
            unit.orders.erase(unit.orders.begin(), unit.orders.begin() + static_cast<std::ptrdiff_t>(leg));
            return;
        }
}

// A new unit has left its yard. The straight way might lead back in.
void waitForRoute(World& world, Order& current, Unit& unit) {
    current.halted = pathPending(world, unit) || requestPath(world, unit, current.x, current.z);
}

// The last leg only marks its order: the unit comes to a halt there. Any other gives way to the next.
void passWaypoint(World& world, Unit& unit, Order& current) {
    if (current.reached) return;
    const Order& front = unit.orders.front();
    if (!standsAt(unit, front)) return dropPassedCorners(unit);
    if (front.base || unit.orders.size() == 1) {
        current.reached = current.halted = true;
    } else {
        const bool isOut = front.exitSet;
        unit.orders.erase(unit.orders.begin());
        if (isOut) waitForRoute(world, currentOf(unit), unit);
    }
}

void askForRoute(World& world, Unit& unit, const Order& current) {
    const Order& front = unit.orders.front();
    if (front.unload && !front.groundDrop) return;
    const bool hasMission = current.load || current.groundMission || current.rectGoal || current.ringGoal;
    if (hasMission && current.pathSerial == 0) return;
    const auto ask = [&] {
        if (!pathPending(world, unit) && !requestPath(world, unit, current.x, current.z))
            unit.lastSearchTick = static_cast<std::int32_t>(world.clock.tick);
    };
    if (unit.lastSearchTick < 0) ask();
    // In a jam thousands look round for what holds them up: every fourth tick will do.
    const bool looks = (world.clock.tick + static_cast<std::uint32_t>(unit.id)) % 4 == 0;
    const bool isStuck =
        looks && unit.motion.blockedSteps > 0 && !changesPlaces(world, unit) && !staysInLine(world, unit);
    if (unit.lastSearchTick >= 0 && (isStuck || current.reached)) ask();
}

// Where a fight or a guard leads now. Asked at every step, because an order may have come to its turn only
// after the unit's fight had its own in this tick. False when nobody is there to go to.
bool followTarget(const World& world, const Unit& unit, Order& order) {
    if (!isAttack(order) && !order.guard) return true;
    const Unit* const target = world.unit(order.targetId);
    if (!target || !target->alive()) return false;
    order.x = target->x;
    order.z = target->z;
    if (!order.guard) return true;
    std::tie(order.x, order.z) = navigationPoint(orders::guardRing(unit, *target), unit);
    orders::guardDoorPoint(unit, *target, order.x, order.z);
    return true;
}

}  // namespace

void tickNavigationMovement(World& world, Unit& unit, Fixed topSpeed) {
    if (unit.type->maxVelocity <= Fixed()) return;
    if (unit.orders.empty()) {
        const std::int32_t wish = unit.weapons.facingWish;
        return ground::brakeGround(world, unit,
                                   wish < 0 ? std::nullopt : std::optional(static_cast<Bam>(wish)));
    }
    // An order for an area leads nowhere itself: it puts its ways and its jobs in front of it.
    if (standsAtSite(unit) || keepsStill(unit.orders.front()) || currentOf(unit).reclaimArea ||
        !followTarget(world, unit, currentOf(unit)))
        return ground::brakeGround(world, unit);
    if (nav::supports(world, unit)) return nav::move(world, unit, topSpeed);

    Order& aim = currentOf(unit);
    if (Order* const mission = navigationMissionOrder(unit)) {
        if (mission->pathSerial != 0 && groundMissionAccepts(unit, *mission))
            finishRoute(world, unit, *mission);
    } else if (aim.base && endsOnArrival(aim)) {
        const std::int64_t dx = (aim.x - unit.x).raw(), dz = (aim.z - unit.z).raw();
        const std::uint64_t away = isqrt64(static_cast<std::uint64_t>(dx * dx + dz * dz));
        if (away < static_cast<std::uint64_t>(arrivalDistance(unit)) << 16) return finishOrder(world, unit);
    }

    passWaypoint(world, unit, aim);
    const Order& current = currentOf(unit);  // the legs in front of it may be one less
    askForRoute(world, unit, current);
    if (current.halted) return ground::brakeGround(world, unit);

    if (world.navigator) probeAhead(world, unit);
    Order& leg = unit.orders.front();
    if (!leg.segmentStarted) {
        leg.segmentX = Fixed::fromInt(unit.x.floorInt());
        leg.segmentZ = Fixed::fromInt(unit.z.floorInt());
        leg.segmentStarted = true;
    }
    // A unit slows down for the point after the next, so that it does not brake at every bend.
    const bool goesOn = !leg.base && unit.orders.size() > 1;
    const Order& stop = goesOn ? unit.orders[1] : leg;
    const GroundStep step = ground::steerGround(world, unit, {leg.segmentX, leg.segmentZ}, {leg.x, leg.z},
                                                {stop.x, stop.z}, topSpeed);
    ground::commitGroundStep(world, unit, step, false);
}

}  // namespace vh::sim::missions
