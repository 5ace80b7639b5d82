/*
 * Runs a flyer's turn from its order queue. `tickFlyer` picks what the turn is: fly on to a kept
 * goal, hold still, head for a pad, or follow the front order through `tickFlightMovement`, which
 * steers, tests for arrival and moves the body. A finished order can leave its goal in
 * `retainedGoal`, so that the flyer glides to rest there unless a new order comes. The last
 * functions choose places: straight up for a take-off, and a chance spot around the factory for a
 * new flyer.
 */
#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::flight {
namespace {

using namespace mission_event;
using Goal = RetailFlightGoal;

constexpr std::int64_t besideWard = 70;  // map units

void steerAt(Unit& unit, const Goal& goal, std::int32_t altitude) {
    // The goal's height is taken as it stands, so the caller has to fill `y` first.
    steer(unit, {{goal.x, goal.y, goal.z},
                 Fixed::fromInt(altitude),
                 goal.flags & Goal::ArriveHeading ? std::optional(goal.heading) : std::nullopt});
}

// A flyer goes on to the goal of its last order after that order is done, until it has come to rest there.
void finishFrontOrder(Unit& unit) {
    Order done = std::move(unit.orders.front());
    unit.orders.erase(unit.orders.begin());
    unit.flight.retainedGoal = std::move(done.flightGoal);
    // A patrol is not over: its order goes to the end of the queue to be flown again, and no goal
    // is retained.
    if (!done.patrol) return;
    unit.flight.retainedGoal.reset();
    unit.orders.push_back(std::move(done));
}

// The flyer is at the goal of its front order. False when that holds its body for this tick.
bool arrive(Unit& unit) {
    // This reference dies when the order leaves the front, and so do those of the caller, which
    // must not touch the order or its goal after this call.
    Order& order = unit.orders.front();
    if (order.flightGoalSet) {
        unit.pendingEvents |= arrived;
        unit.orders.erase(unit.orders.begin());
        return false;
    }
    if (hoversAtWork(order)) {
        stopInAir(unit);
        return false;
    }
    if (plainFlightPatrol(unit)) {
        order.missionA.pending |= arrived | flightGoalReached;
    } else {
        finishFrontOrder(unit);
    }
    return true;
}

// To the goal of the last order, until the body has come to rest.
void flyOn(World& world, Unit& unit) {
    changeFlightState(world, unit, flight_state::airborne);
    steerAt(unit, *unit.flight.retainedGoal, cruiseAltitude(world, unit));
    tickFlightBody(world, unit);
    if (unit.speed <= Fixed()) unit.flight.retainedGoal.reset();
}

}  // namespace

void tickFlightMovement(World& world, Unit& unit, bool arrivalReported) {
    Order& order = unit.orders.front();
    const bool guardsByMission =
        order.guard && (order.missionA.stage == GuardCircles || order.missionA.waitMask != 0);
    if (order.guard && !guardsByMission) {
        const Unit* const ward = world.unit(order.targetId);
        // At 42 and 56 map units off, 1764 and 3136 make 4900, the square of 70, so the guard
        // still stops. This comes before the change to airborne, so one on the ground stays down.
        if (ward && distanceSq(unit.x, unit.z, ward->x, ward->z) <= besideWard * besideWard)
            return stopInAir(unit);
    }
    changeFlightState(world, unit, flight_state::airborne);
    const std::int32_t altitude = cruiseAltitude(world, unit);
    if (!order.flightGoal) {
        if (guardsByMission) return tickFlightBody(world, unit);
        order.flightGoal.emplace(Goal{.x = order.x, .y = Fixed(), .z = order.z, .flags = Goal::PointGoal});
    }
    Goal& goal = *order.flightGoal;
    const bool exactHeight = (goal.flags & Goal::ExactHeight) != 0;
    // These goals follow the order's place, which may have changed since the last tick. Patrols,
    // guard missions and exact goals without an arrival heading keep their own.
    if (!guardsByMission && !order.patrol && (!exactHeight || (goal.flags & Goal::ArriveHeading))) {
        goal.x = order.x;
        goal.z = order.z;
    }
    if (!exactHeight) goal.y = nearHeight(altitude);
    const RirozoFlightStation* const station = guardsByMission ? nullptr : rirozoFlightStation(world, unit);
    // A copy, so that the station bends only the steering; arrival is still tested against the
    // order's own goal.
    Goal aim = goal;
    if (station && station->useStation) {
        aim.x = station->x;
        aim.z = station->z;
    }
    steerAt(unit, aim, altitude);

    if (!(station && station->keepFlying) && accepts(goal, positionOf(unit))) {
        if (guardsByMission) {
            order.missionA.pending |= arrived | flightGoalReached;
        } else if (!arrivalReported && !arrive(unit)) {
            return;
        }
    }
    tickFlightBody(world, unit);
}

void tickFlyer(World& world, Unit& unit) {
    if (unit.orders.empty()) {
        if (unit.flight.retainedGoal) return flyOn(world, unit);
        const bool hoversAtItsProduct =
            unit.factory.childId != 0 && unit.factory.childId == unit.work.hoverWorkTarget;
        if (!hoversAtItsProduct) stopInAir(unit);
        return;
    }
    unit.flight.retainedGoal.reset();
    Order& front = unit.orders.front();
    const bool siteIsBlocked = front.buildType && !front.rectGoal && front.siteRetries != 0;
    if (siteIsBlocked || keepsStill(front)) return stopInAir(unit);
    if (unit.type->maxVelocity <= Fixed()) return;
    if (front.padLanding != pad_landing::none) return flyAirPadGoal(world, unit, front);

    Order& aim = currentOf(unit);
    // Reported here and passed on as `arrivalReported`, so that `tickFlightMovement` leaves the
    // order in the queue.
    const bool atSite = aim.rectGoal && aim.flightGoal && accepts(*aim.flightGoal, positionOf(unit));
    if (atSite) aim.missionA.pending |= arrived;
    tickFlightMovement(world, unit, atSite);
}

bool flyerTakeOff(World& world, Unit& unit, Order& order, bool waitForArrival) {
    if (!unit.type->canFly || unit.flightState != flight_state::onGround) return false;
    changeFlightState(world, unit, flight_state::airborne);
    const std::int32_t ground =
        std::max(groundHeightAt(world.terrain, unit.x, unit.z), world.terrain.seaLevel);
    // Over ground at 100 with a cruise altitude of 80 the goal is at 140, straight above. Where
    // the sea is higher than the ground, its level counts.
    order.flightGoal.emplace(exactly({unit.x, nearHeight(ground + unit.type->cruiseAlt / 2), unit.z}));
    order.missionA.pending &= ~wayNotes;
    if (waitForArrival) order.missionA.waitMask |= wayOver;
    return true;
}

// Factories give their flyers no place of their own: each finds one on a circle, in a direction left to
// chance.
void queueFlyerPark(World& world, std::int32_t id, std::int32_t factoryId, std::uint32_t extraDistance) {
    const Unit* const flyer = world.unit(id);
    if (!flyer || !flyer->type || !flyer->type->canFly) return;
    // The order to the flyer's own place is only a holder; `resolveFlyerPark` puts the real spot
    // in.
    orders::order(world, id, flyer->x.toFloat(), flyer->z.toFloat(), false);
    Unit& unit = *world.unit(id);
    if (unit.orders.empty()) return;
    unit.orders.back().goalArea.emplace(
        RetailParkState{.targetId = factoryId, .reach = saturate32(extraDistance)});
}

void resolveFlyerPark(World& world, Unit& flyer, Order& order) {
    RetailParkState& park = *order.goalArea;
    park.attempts = 1;
    const Unit* factory = world.unit(park.targetId);
    if (factory && (!factory->alive() || !factory->type)) factory = nullptr;
    const UnitType& type = *flyer.type;
    const auto angle = static_cast<Bam>(world.gameRand(65536));

    std::int32_t radius = type.footprintX * cellSize + park.reach;
    if (factory) {
        // Half the diagonal in map units: a factory of 6 by 8 cells gives 100 * 256, whose root is
        // 160, so 80.
        const std::int64_t x = factory->type->footprintX, z = factory->type->footprintZ;
        radius += static_cast<std::int32_t>(isqrt64(static_cast<std::uint64_t>((x * x + z * z) * 256)) / 2);
    }
    const RetailFlightVector centre = positionOf(factory ? *factory : flyer);
    const RetailFlightVector spot = runPoint(centre, angle, radius);
    // Off the map the point opposite will do, and if need be the border itself.
    const auto onMap = [](Fixed middle, Fixed at, std::int32_t footprint, std::int32_t cells) {
        const Fixed low = Fixed::fromInt(footprint * 8);
        // On a map narrower than the footprint the high end would fall below the low one, and
        // `clamp` needs them in order.
        const Fixed high = std::max(low, Fixed::fromInt(cells * cellSize) - low);
        // Each axis is mirrored by itself: with the middle at 40 and the low end at 16, a spot at
        // -30 becomes 110.
        if (at < low || at > high) at = middle + (middle - at);
        return std::clamp(at, low, high);
    };
    order.x = onMap(centre.x, spot.x, type.footprintX, world.terrain.mapWidth);
    order.z = onMap(centre.z, spot.z, type.footprintZ, world.terrain.mapHeight);
    // Cleared so that `tickFlightMovement` makes a new goal from the place just set.
    order.flightGoal.reset();
}

}  // namespace vh::sim::flight
