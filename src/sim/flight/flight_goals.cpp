/*
 * Flies the goals that missions set. The flights share one path: take to the air, aim at the
 * order's `flightGoal`, note an arrival, then move the body. Without a goal the body still moves,
 * towards the point it was last steered to. They differ in whose height and heading count, and in
 * whether a goal outlives its arrival.
 */
#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/units/piece_points.h"
#include "sim/world/world.h"

namespace vh::sim::flight {
namespace {

using Goal = RetailFlightGoal;

void steerAt(Unit& unit, const Goal& goal, std::int32_t altitude, bool goalsHeight, bool goalsHeading) {
    steer(unit, {{goal.x, goalsHeight ? goal.y : nearHeight(altitude), goal.z},
                 Fixed::fromInt(altitude),
                 goalsHeading ? std::optional(goal.heading) : std::nullopt});
}

// Tested before the body moves, so that a mission hears of it in the tick in which the flyer is there.
void noteArrival(const Unit& unit, Order& order, RetailMissionState& mission, bool keepsGoal) {
    if (!accepts(*order.flightGoal, positionOf(unit))) return;
    mission.pending |= mission_event::arrived;
    // A kept goal reports `arrived` again in each tick that the flyer is there, while another is
    // reported once and dropped. Callers hold a reference into that goal, so they must not read it
    // after this call.
    if (keepsGoal) return;
    mission.pending |= mission_event::flightGoalReached;
    order.flightGoal.reset();
}

// Where the pad is now: it may be flying itself.
void followPad(const World& world, const Order& order, Goal& goal) {
    // Without a living pad the goal stays where it last was.
    const Unit* const pad = world.unit(order.carrierId);
    if (order.goalMode == goal_mode::followsNothing || !pad || !pad->alive()) return;
    const Point3 point =
        unitPiecePoint(world, *pad, order.goalMode == goal_mode::followsPad ? -1 : order.attachPiece);
    goal.x = point[0];
    goal.y = point[1] + order.attachOffset;
    goal.z = point[2];
}

}  // namespace

void flyMissionGoal(World& world, Unit& unit, Order& order) {
    flyMissionGoal(world, unit, order, order.missionA);
}

void flyMissionGoal(World& world, Unit& unit, Order& order, RetailMissionState& mission) {
    changeFlightState(world, unit, flight_state::airborne);
    unit.flight.retainedGoal.reset();
    if (order.flightGoal) {
        const Goal& goal = *order.flightGoal;
        const bool turnsThere = (goal.flags & Goal::ArriveHeading) != 0;
        // A goal with an arrival heading is approached at the near height, even if it names an
        // exact one.
        steerAt(unit, goal, cruiseAltitude(world, unit), (goal.flags & Goal::ExactHeight) && !turnsThere,
                turnsThere);
        noteArrival(unit, order, mission, false);
    }
    tickFlightBody(world, unit);
}

void flyHoverGoal(World& world, Unit& unit, Order& order, const Unit* target) {
    changeFlightState(world, unit, flight_state::airborne);
    unit.flight.retainedGoal.reset();
    if (order.flightGoal) {
        Goal& goal = *order.flightGoal;
        const bool facesTarget = (goal.flags & Goal::FaceTarget) != 0;
        order.x = goal.x;
        order.z = goal.z;
        // Taken anew each tick, as the target may move. It leads from the target to the flyer, the
        // way round that `steer` expects, and turns the body only if `ArriveHeading` is set too.
        if (facesTarget)
            goal.heading = retailDirection((unit.x - (target ? target->x : order.spotX)).raw(),
                                           (unit.z - (target ? target->z : order.spotZ)).raw());
        steerAt(unit, goal, cruiseAltitude(world, unit), goal.flags & Goal::ExactHeight,
                goal.flags & Goal::ArriveHeading);
        noteArrival(unit, order, order.missionA, facesTarget);
    }
    tickFlightBody(world, unit);
}

void flyTransportGoal(World& world, Unit& unit, Order& order, RetailMissionState& mission) {
    changeFlightState(world, unit, flight_state::airborne);
    if (order.flightGoal) {
        // The goal's height counts here whether or not it is flagged as exact.
        steerAt(unit, *order.flightGoal, cruiseAltitude(world, unit), true, false);
        noteArrival(unit, order, mission, order.goalMode != goal_mode::followsNothing);
    }
    tickFlightBody(world, unit);
}

void flyAirPadGoal(World& world, Unit& unit, Order& order) {
    changeFlightState(world, unit, flight_state::airborne);
    unit.flight.retainedGoal.reset();
    if (order.flightGoal) {
        Goal& goal = *order.flightGoal;
        // Comes first, so that both the steering and the arrival test see the pad where it is in
        // this tick.
        followPad(world, order, goal);
        steerAt(unit, goal, cruiseAltitude(world, unit), goal.flags & Goal::ExactHeight, false);
        noteArrival(unit, order, order.missionA, order.goalMode != goal_mode::followsNothing);
    }
    tickFlightBody(world, unit);
}

}  // namespace vh::sim::flight
