#pragma once

#include "sim/world/unit.h"

#include <array>
#include <cstdint>

// Bodies in the air.
namespace vh::sim {

class World;

bool accepts(const RetailFlightGoal& goal, const RetailFlightVector& position);

struct FlightAttitude {
    Bam pitch = 0, roll = 0;
};
FlightAttitude retailFlightAttitude(std::array<std::int32_t, 3>& sum,
                                    const std::array<std::int32_t, 3>& change, Bam angle, std::int32_t scaleA,
                                    std::int32_t scaleB, std::int32_t gravity);
RetailFlightVector retailAirRunPoint(const RetailFlightVector& from, Bam heading, std::uint32_t distance);
RetailFlightGoal retailVhAirReturnToCentre(const RetailFlightVector& position, std::int32_t width,
                                           std::int32_t height);

namespace flight {

void tickFlightBody(World& world, Unit& unit);
std::int32_t flightGround(const World& world, const Unit& unit);  // height that it must clear, map units

// One step along the unit's orders. `noCompletion`: somebody else ends them.
void tickFlightMovement(World& world, Unit& unit, bool noCompletion);
void tickRetainedFlightMovement(World& world, Unit& unit);
bool flyerTakeOff(World& world, Unit& unit, Order& order, bool waitForArrival);

void flyMissionGoal(World& world, Unit& unit, Order& order);
void flyHoverGoal(World& world, Unit& unit, Order& order, const Unit* target);
void flyTransportGoal(World& world, Unit& unit, Order& order, RetailMissionState& mission);
void flyAirPadGoal(World& world, Unit& unit, Order& order);

// A new flyer leaves its factory and looks for a place to land.
void queueFlyerPark(World& world, std::int32_t id, std::int32_t factoryId, std::uint32_t extraDistance);
void resolveFlyerPark(World& world, Unit& flyer, Order& order);

}  // namespace flight
}  // namespace vh::sim
