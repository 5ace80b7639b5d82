#include "sim/combat/ranges.h"
#include "sim/core/trig.h"
#include "sim/missions/air_attacks.h"
#include "sim/missions/air_mission.h"
#include "sim/orders/current_order.h"
#include "sim/orders/queue.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::missions {
namespace {

using namespace mission_event;

// A fighter cannot stop: it flies over its target with guns firing, on beyond it, turns, and comes again. A
// gunship hovers instead and goes from one side of its target to the other.
class AttackRun : AirMission {
  public:
    AttackRun(World& w, Unit& u, const Unit* t, bool h) : AirMission(w, u), target(t), hovers(h) {}

    void run() {
        for (int budget = 100; unit.alive() && isFree() && isMine(); --budget) {
            const auto [runs, events] = takeEvents(unit, front().missionA, world.clock.tick);
            if (!runs) break;
            if (budget == 0 || !step()) {
                giveUpAll();
                break;
            }
            if (hasLeftForPad) return;
        }
        if (!isMine()) return flight::tickFlightBody(world, unit);
        if (hovers) return flight::flyHoverGoal(world, unit, front(), target);
        flight::flyMissionGoal(world, unit, front());
    }

  private:
    enum Stage : std::uint8_t { TakeOff, Approach, Attack, Overshoot, Turn, Again, Strafe = Overshoot };

    bool isMine() const {
        if (unit.orders.empty()) return false;
        const Order& order = unit.orders.front();
        if (target) return order.targetId == target->id;
        return !hovers && order.airSuppress != air_suppress::none && order.targetId == 0;
    }

    Bam awayFrom(const RetailFlightVector& point) const {
        return retailDirection((unit.x - point.x).raw(), (unit.z - point.z).raw());
    }

    // False when it cannot go on.
    bool step() {
        RetailMissionState& mission = front().missionA;
        if (flight::isOffMap(world, unit)) {
            if (hovers) {
                flyTo(flight::backToMap(world, unit));
                return true;
            }
            mission.stage = Attack;
        }
        const RetailFlightVector aimed = aimPoint(target);
        switch (Stage{mission.stage}) {
            case TakeOff:
                if (!isAircraft()) return false;
                takeOff();
                mission.stage = Approach;
                return true;
            case Approach:
                dropTargets();
                front().slotsArranged = true;
                flyTo(approach(aimed, 128));
                mission.stage = Attack;
                return true;
            case Attack:
                aim(target);
                flyTo(flight::passBy(aimed, reach()));
                front().strafeState = 0;
                mission.stage = Overshoot;
                return true;
            case Overshoot:
                if (hovers) return strafe();
                flyTo(flight::passBy(flight::runPoint(aimed, awayFrom(aimed), 3 * reach()),
                                     128 + world.gameRand(128)));
                mission.stage = Turn;
                return true;
            case Turn:
                if (hovers) return false;
                if (isPointDone(target)) {
                    dropTargets();
                    dropLeg(world, unit);
                    return true;
                }
                if (!(hasLeftForPad = goToPad())) turn();
                return true;
            case Again:
                front().spotX = aimed.x;
                front().spotZ = aimed.z;
                mission.stage = Attack;
                return true;
        }
        return false;
    }

    void turn() {
        const Bam side = world.gameRand(2) == 0 ? 0x4000 : 0xC000;
        flyTo(flight::passBy(
            flight::runPoint(flight::positionOf(unit), static_cast<Bam>(unit.heading + side), reach()), 128));
        front().missionA.stage = Again;
    }

    // From side to side, at two thirds of its reach. When nothing is in reach after two such moves, the
    // gunship stays until it gets there or its gun complains.
    bool strafe() {
        constexpr std::int32_t otherSide = 0x10000;
        Order& order = front();
        std::int32_t& state = order.strafeState;  // useless moves, and the side
        if (unit.type->weapons.empty() || !combat::slotInRange(world, unit, *target, 0)) ++state;
        if ((state & 0xFFFF) > 1) {
            state &= otherSide;
            order.missionA.waitMask = wayOver | weaponOutOfRange;
            return true;
        }
        const Bam angle =
            static_cast<Bam>(awayFrom(aimPoint(target)) + (state & otherSide ? -0x2000 : 0x2000));
        state ^= otherSide;
        RetailFlightVector spot =
            flight::runPoint(aimPoint(target), static_cast<Bam>(angle + 0x8000), 2 * reach() / 3);
        const std::int32_t ground =
            std::max(groundHeightAt(world.terrain, spot.x, spot.z), world.terrain.seaLevel);
        spot.height = flight::nearHeight(ground + unit.type->cruiseAlt);
        RetailFlightGoal goal = flight::passBy(spot, 16);
        goal.flags = RetailFlightGoal::WithinTolerance | RetailFlightGoal::ExactHeight |
                     RetailFlightGoal::ArriveHeading | RetailFlightGoal::FaceTarget;
        flyTo(goal);
        hasLeftForPad = goToPad();
        return true;
    }

    const Unit* target;
    bool hovers;
    bool hasLeftForPad = false;
};

}  // namespace

void tickVhAirAttack(World& world, Unit& unit, const Unit* target, bool hover) {
    AttackRun(world, unit, target, hover).run();
}

void tickAirPoint(World& world, Unit& unit) {
    if (unit.orders.front().airSuppress == air_suppress::bombs) return tickAirStrike(world, unit, nullptr);
    tickVhAirAttack(world, unit, nullptr, false);
}

}  // namespace vh::sim::missions
