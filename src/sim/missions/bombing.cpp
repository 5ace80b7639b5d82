#include "sim/combat/own_attacks.h"
#include "sim/core/trig.h"
#include "sim/missions/air_attacks.h"
#include "sim/missions/air_mission.h"
#include "sim/orders/current_order.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <cmath>

namespace vh::sim::missions {
namespace {

using namespace mission_event;

// Bombs fall ahead of the plane that drops them, so a bomber needs a straight run at its target: it goes
// away first if it is too near, comes in, lets go at the right distance, and turns back for the next run.
class BombRun : AirMission {
  public:
    BombRun(World& w, Unit& u, const Unit* t) : AirMission(w, u), target(t) {}

    void run() {
        for (int budget = 100; unit.alive() && isFree() && isMine(); --budget) {
            const auto [runs, events] = takeEvents(unit, front().missionA, world.clock.tick);
            if (!runs) break;
            if (hasLeftZone()) {
                combat::endAttack(world, unit);
                continue;
            }
            if (budget == 0 || !step(events)) {
                giveUpAll();
                break;
            }
            if (hasLeftForPad) return;
        }
        if (!isMine()) return flight::tickFlightBody(world, unit);
        Order& order = front();
        if (target && order.flightGoal && order.strikeMark) {
            order.flightGoal->x = target->x;
            order.flightGoal->z = target->z;
        }
        flight::flyMissionGoal(world, unit, order);
    }

  private:
    enum Stage : std::uint8_t { TakeOff, Distance, Approach, LineUp, BombingRun, Release, TurnBack };

    bool isMine() const {
        if (unit.orders.empty()) return false;
        const Order& order = unit.orders.front();
        return target ? order.targetId == target->id
                      : order.airSuppress != air_suppress::none && order.targetId == 0;
    }

    bool hasLeftZone() const {
        const Order& order = unit.orders.front();
        const std::int64_t radius = order.zoneRadius;
        return order.zoneAttack && distanceSq(unit.x, unit.z, Fixed::fromInt(order.zoneX),
                                              Fixed::fromInt(order.zoneZ)) >= radius * radius;
    }

    void flyStraight(Bam heading, std::int32_t distance, std::int32_t radius) {
        flyTo(flight::passBy(flight::runPoint(flight::positionOf(unit), heading, distance), radius));
        front().strikeMark = false;
    }

    void noteSpot(const RetailFlightVector& point) {
        front().spotX = point.x;
        front().spotZ = point.z;
    }

    // False when it cannot go on.
    bool step(std::uint32_t events) {
        constexpr std::int64_t tooNear = 480;
        RetailMissionState& mission = front().missionA;
        const RetailFlightVector aimed = aimPoint(target);
        const Bam away = retailDirection((unit.x - aimed.x).raw(), (unit.z - aimed.z).raw());
        switch (Stage{mission.stage}) {
            case TakeOff:
                if (!isAircraft()) return false;
                for (int slot = 0; slot < weaponSlots; ++slot) setSlotMode(world, unit, slot, false);
                takeOff();
                noteSpot(aimed);
                break;
            case Distance:
                dropTargets();
                front().slotsArranged = true;
                setSlotMode(world, unit, 0, false);
                if (distanceSq(unit.x, unit.z, aimed.x, aimed.z) >= tooNear * tooNear) {
                    noteSpot(aimed);
                } else {
                    flyStraight(away, 2240, 960);
                }
                break;
            case Approach:
                flyTo(approach(aimed, 480));
                front().strikeMark = false;
                break;
            case LineUp:
                noteSpot(aimed);
                break;
            case BombingRun:
                noteSpot(aimed);
                if (events & wayOver) break;
                if (world.rules.mapGravity == 0) return false;  // nothing falls here
                return comeIn(aimed);
            case Release:
                aim(target);
                flyStraight(away, unit.type->attackRunLength + 960, 960);
                break;
            case TurnBack:
                dropSlotTarget(world, unit, 0);
                if (isPointDone(target)) {
                    dropLeg(world, unit);
                    return true;
                }
                flyStraight(static_cast<Bam>(unit.heading + 0x8000), 1440, 128);
                noteSpot(aimed);
                hasLeftForPad = goToPad();
                if (!hasLeftForPad) mission.stage = LineUp;
                return true;
        }
        ++mission.stage;
        return true;
    }

    // Aims anew every tick, until it is as far away as its bombs fly.
    bool comeIn(const RetailFlightVector& aimed) {
        const double fall = std::sqrt(2.0 * unit.type->cruiseAlt / world.rules.mapGravity);  // seconds
        const std::int32_t lead = toInt32(unit.speed.floorInt() * fall * ticksPerSecond);
        flyTo(flight::passBy({aimed.x, Fixed(), aimed.z}, lead + unit.type->attackRunLength + 1));
        front().strikeMark = target != nullptr;
        front().missionA.waitMask |= timer;
        front().missionA.wakeTick = world.clock.tick + 1;
        return true;
    }

    const Unit* target;
    bool hasLeftForPad = false;
};

}  // namespace

void tickAirStrike(World& world, Unit& unit, const Unit* target) { BombRun(world, unit, target).run(); }

}  // namespace vh::sim::missions
