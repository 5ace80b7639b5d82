#pragma once

#include "sim/world/unit.h"

#include <cstdint>
#include <optional>

// Bodies in the air. A flyer always heads for the point in its `flightSteer`; missions only choose the point.
namespace vh::sim {

class World;
struct RirozoFlightStation;

namespace flight {

// Where a flyer goes, and how high it keeps until it is near.
struct Course {
    RetailFlightVector point;
    Fixed cruiseHeight;
    std::optional<Bam> arriveHeading;  // of the way back, like that of a goal
};
void steer(Unit& unit, const Course& course);
// Moves the body one step towards the point that it steers to.
void tickFlightBody(World& world, Unit& unit);
void stopInAir(Unit& unit);
// Returns where an escort is to fly in this tick, or null for any other flyer.
const RirozoFlightStation* rirozoFlightStation(const World& world, const Unit& unit);

// Takes one of the values in `flight_state`, and moves the body between the planes of ground and air.
void changeFlightState(World& world, Unit& unit, std::uint8_t state);
// Tells the unit's script that it is about to fly.
void beginFlight(World& world, Unit& unit);
void leanInTurn(const World& world, Unit& unit, const RetailFlightVector& velocityChange);

bool accepts(const RetailFlightGoal& goal, const RetailFlightVector& position);
RetailFlightVector positionOf(const Unit& unit);
// Returns the height at which the flyer clears the ground around it.
std::int32_t cruiseAltitude(const World& world, const Unit& unit);
// Returns the height that a flyer takes near its goal.
Fixed nearHeight(std::int32_t altitude);

// The point so many map units back along the heading. With the direction from a target to the unit that is
// the way to the target, and from the target the way beyond it.
RetailFlightVector runPoint(const RetailFlightVector& from, Bam heading, std::int32_t distance);

// Reached within `radius` map units, at whatever height, or exactly at the point.
RetailFlightGoal passBy(const RetailFlightVector& point, std::int32_t radius);
RetailFlightGoal exactly(const RetailFlightVector& point);

bool isOffMap(const World& world, const Unit& unit);
RetailFlightGoal backToMap(const World& world, const Unit& unit);

// Does the movement of a flyer's turn.
void tickFlyer(World& world, Unit& unit);
// Flies one step along the front order. With `arrivalReported` it is for the caller to end that order.
void tickFlightMovement(World& world, Unit& unit, bool arrivalReported);
bool flyerTakeOff(World& world, Unit& unit, Order& order, bool waitForArrival);

// Missions that steer by a flight goal of their own call one of these each tick. The order's mission hears
// when the goal is reached.
void flyMissionGoal(World& world, Unit& unit, Order& order);
void flyMissionGoal(World& world, Unit& unit, Order& order, RetailMissionState& mission);
void flyHoverGoal(World& world, Unit& unit, Order& order, const Unit* target);
void flyTransportGoal(World& world, Unit& unit, Order& order, RetailMissionState& mission);
void flyAirPadGoal(World& world, Unit& unit, Order& order);

// A new flyer leaves its factory and looks for a place to land.
void queueFlyerPark(World& world, std::int32_t id, std::int32_t factoryId, std::uint32_t extraDistance);
void resolveFlyerPark(World& world, Unit& flyer, Order& order);

}  // namespace flight
}  // namespace vh::sim
