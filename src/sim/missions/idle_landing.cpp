#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/missions/standby.h"
#include "sim/orders/current_order.h"
#include "sim/planes/air_grid.h"
#include "sim/planes/landing_stage.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::missions {
namespace {

using namespace landing_stage;
using namespace mission_event;

// It has come to rest in the air, and nobody needs it there.
bool mayLand(const Unit& unit) {
    const UnitWork& work = unit.work;
    return unit.flightState == flight_state::airborne && unit.orders.empty() && !unit.flight.retainedGoal &&
           unit.speed == Fixed() && unit.type->maxVelocity > Fixed() && work.buildTarget == 0 &&
           work.repairTarget == 0 && work.reclaimTarget == 0 && unit.factory.childId == 0 &&
           unit.transport.attached.empty();
}

class Landing {
  public:
    Landing(World& w, Unit& u) : world(w), unit(u), record(*u.flight.idleLanding) {}

    // False when it is over.
    bool step(std::uint32_t events) {
        if (flight::isOffMap(world, unit)) {
            flyTo(flight::backToMap(world, unit));
            return true;
        }
        switch (Stage{record.state.stage}) {
            case Begin:
                begin();
                return true;
            case LookForGround:
                lookForGround(events);
                return true;
            case Descend:
                if (events & arrived) return !touchDown();
                return false;
        }
        return false;
    }

  private:
    void flyTo(const RetailFlightGoal& goal) {
        unit.pendingEvents &= ~wayNotes;
        std::erase_if(unit.orders, [](const Order& o) { return o.flightGoalSet; });
        Order leg;
        leg.x = goal.x;
        leg.z = goal.z;
        leg.flightGoal.emplace(goal);
        leg.flightGoalSet = true;
        unit.orders.insert(unit.orders.begin(), std::move(leg));
        record.state.waitMask = wayOver;
    }

    void begin() {
        record.centreX = unit.x;
        record.centreY = unit.flightHeight;
        record.centreZ = unit.z;
        record.circleAngle = static_cast<std::uint32_t>(world.gameRand(65536));
        record.state.stage = LookForGround;
    }

    void lookForGround(std::uint32_t events) {
        if (air_grid::flightLandingFree(world, unit, unit.x, unit.z)) {
            const Fixed ground = Fixed::fromInt(
                std::max(groundHeightAt(world.terrain, unit.x, unit.z), world.terrain.seaLevel));
            flyTo(flight::exactly({unit.x, ground, unit.z}));
            unit.activated = false;
            switchScriptEdge(world, unit, false);
            record.state.stage = Descend;
            return;
        }
        const auto offset = [&](std::int32_t reach) {
            return Fixed::fromInt(world.gameRand(2 * reach + 1) - reach);
        };
        for (std::int32_t reach = 64; reach <= 240; reach += 16) {
            const Fixed east = offset(reach), south = offset(reach);
            const Fixed x = snappedGoal(unit.x + east, unit.type->footprintX),
                        z = snappedGoal(unit.z + south, unit.type->footprintZ);
            if (!air_grid::flightLandingFree(world, unit, x, z)) continue;
            return flyTo({.x = x, .y = unit.flightHeight, .z = z, .flags = RetailFlightGoal::PointGoal});
        }
        circle(events);
    }

    // A third of a turn further at each arrival, and farther out each time round: over a lake, or where an
    // army has landed, there is no use in looking at the same places for ever.
    void circle(std::uint32_t events) {
        constexpr std::int32_t narrowest = 160;
        if (events & wayOver) {
            constexpr std::uint32_t thirdOfTurn = 0x5555;
            record.circleAngle -= thirdOfTurn;
            ++record.arrivals;
        }
        const std::int32_t radius = narrowest * (1 + record.arrivals / 3);
        const RetailFlightVector centre{record.centreX, record.centreY, record.centreZ};
        flyTo(flight::passBy(flight::runPoint(centre, static_cast<Bam>(record.circleAngle), radius), 64));
    }

    // False when somebody has driven under it meanwhile. It must not pin him, so it looks for another place.
    bool touchDown() {
        if (!air_grid::flightLandingFree(world, unit, unit.x, unit.z)) {
            switchScriptEdge(world, unit, true);
            flyTo(flight::exactly({unit.x, record.centreY, unit.z}));
            record.state.stage = LookForGround;
            return false;
        }
        flight::stopInAir(unit);
        flight::leanInTurn(world, unit, {});
        flight::changeFlightState(world, unit, flight_state::onGround);
        return true;
    }

    World& world;
    Unit& unit;
    IdleLanding& record;
};

}  // namespace

void tickIdleLanding(World& world, Unit& unit) {
    Owned<IdleLanding>& record = unit.flight.idleLanding;
    if (!record) {
        if (!mayLand(unit)) return;
        record.emplace();
    }
    const auto isLeg = [](const Order& o) { return o.flightGoalSet; };
    // Each stage but the first ends with a way to fly, so this does not go round for long.
    while (std::ranges::all_of(unit.orders, isLeg)) {
        const auto [runs, events] = takeEvents(unit, record->state, world.clock.tick);
        if (!runs) return;
        if (!Landing(world, unit).step(events)) break;
    }
    // It stands on the ground, or has something better to do.
    std::erase_if(unit.orders, isLeg);
    record.reset();
}

}  // namespace vh::sim::missions
