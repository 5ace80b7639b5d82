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
    std::int32_t reach() const;  // of its first weapon, map units

    void takeOff();
    void flyTo(const RetailFlightGoal& goal);  // and wait until it is there
    // Half way to the target, but from a side that nobody can foresee.
    RetailFlightGoal approach(const RetailFlightVector& target, std::int32_t radius);

    // Without a target they go for the order's point.
    RetailFlightVector aimPoint(const Unit* target) const;
    void aim(const Unit* target);  // with the first slot
    void dropTargets();            // all slots choose for themselves again

    bool goToPad();  // when it is damaged and there is one; flies the body for this tick
    void giveUpAll();

    World& world;
    Unit& unit;
};

}  // namespace missions
}  // namespace vh::sim
