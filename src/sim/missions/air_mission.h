#pragma once

#include "sim/flight/flight.h"
#include "sim/world/mission_state.h"

#include <cstdint>

// What the missions of flyers at war have in common: they go from one flight goal to the next, by the stages
// of their front order.
namespace vh::sim {

class World;

namespace missions {

class AirMission {
  protected:
    AirMission(World& w, Unit& u) : world(w), unit(u) {}

    Order& front() { return unit.orders.front(); }
    bool isFree() const { return unit.paralysisTicks < 1 && !unit.underConstruction && unit.carrierId == 0; }
    bool isAircraft() const;
    // Returns the range of the first weapon in map units.
    std::int32_t reach() const;

    void takeOff();
    // Sets the flight goal, and lets the mission sleep until it is reached.
    void flyTo(const RetailFlightGoal& goal);
    // Half way to the target, but from a side that nobody can foresee.
    RetailFlightGoal approach(const RetailFlightVector& target, std::int32_t radius);

    // Returns where the target is or, without a target, the order's point.
    RetailFlightVector aimPoint(const Unit* target) const;
    // Points the first slot at the target.
    void aim(const Unit* target);
    // Lets all slots choose their own targets again.
    void dropTargets();

    // True after a run at a point on the ground when something else is queued behind it.
    bool isPointDone(const Unit* target) const;
    // Sends a damaged flyer to a pad, if there is one, and then also flies its body for this tick.
    bool goToPad();
    void giveUpAll();

    World& world;
    Unit& unit;
};

}  // namespace missions
}  // namespace vh::sim
