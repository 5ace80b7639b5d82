#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/missions/air_attacks.h"
#include "sim/missions/air_mission.h"
#include "sim/orders/current_order.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/world/order_facts.h"
#include "sim/world/world.h"

namespace vh::sim::missions {
namespace {

using namespace mission_event;

// A flyer whose target has gone circles the place, as far out as its gun reaches, until it sees somebody
// else.
class AirSearch : AirMission {
  public:
    AirSearch(World& w, Unit& u, bool k) : AirMission(w, u), isUnderWay(k) {}

    void run() {
        for (int budget = 100; unit.alive() && isFree() && isMine(); --budget) {
            const auto [runs, events] = takeEvents(unit, front().missionA, world.clock.tick);
            if (!runs) break;
            if (budget == 0 || !step(events)) {
                giveUpAll();
                break;
            }
            if (hasLeftForPad) return;
        }
        if (found != 0) combat::retailIssueAutoAttack(world, unit, found, false);
        if (!isMine()) return flight::tickFlightBody(world, unit);
        flight::flyMissionGoal(world, unit, front());
    }

  private:
    bool isMine() const { return !unit.orders.empty() && unit.orders.front().seekPoint; }

    // False when it cannot go on.
    bool step(std::uint32_t events) {
        if (flight::isOffMap(world, unit)) {
            flyTo(flight::backToMap(world, unit));
            return true;
        }
        if (front().missionA.stage == firstStage) {
            if (!isAircraft()) return false;
            if (!isUnderWay) begin();
            front().missionA.stage = begunStage;
            return true;
        }
        setSlotsAuto(world, unit);
        if (unit.orders.size() > 1) {  // There is something else to do by now.
            dropLeg(world, unit);
            return true;
        }
        if ((hasLeftForPad = goToPad())) return true;
        const std::int32_t target = combat::retailHostScan(world, unit);
        if (target != 0 && combat::retailIssueAutoAttackAllowed(world, unit, target, false)) {
            found = target;
            dropLeg(world, unit);
            unit.lastSearchTick = -1;
            return true;
        }
        circle(events);
        return true;
    }

    void begin() {
        Order& order = front();
        order.circleAngle = static_cast<Bam>(world.gameRand(65536));
        takeOff();
        if (order.x == Fixed() && order.z == Fixed()) {
            order.x = unit.x;
            order.z = unit.z;
        }
    }

    // On by a third of the way round or more, each time that it is there.
    void circle(std::uint32_t events) {
        Order& order = front();
        if (events & wayOver)
            order.circleAngle = static_cast<Bam>(order.circleAngle - world.gameRand(8192) - 21845);
        flyTo(flight::passBy(flight::runPoint({order.x, Fixed(), order.z}, order.circleAngle, reach() + 160),
                             128));
        order.missionA.waitMask |= timer;
        order.missionA.wakeTick = world.clock.tick + 30 + static_cast<std::uint32_t>(world.gameRand(30));
    }

    bool isUnderWay;
    bool hasLeftForPad = false;
    std::int32_t found = 0;
};

}  // namespace

void tickSeekAttack(World& world, Unit& unit, bool keepScanning) {
    AirSearch(world, unit, keepScanning).run();
}

bool seekLostTarget(World& world, Unit& unit, const Unit* lostTarget, bool keepScanning) {
    if (!unit.type->canFly || !unit.type->mobile || unit.orders.size() != 1 ||
        unit.standing.fireOrder == fire_order::holds)
        return false;
    const Order& attack = unit.orders.front();
    if (!isAttack(attack) || attack.seekMark) return false;

    Order search = orderAt(world, attack.spotX, attack.spotZ);
    if (search.x == Fixed() && search.z == Fixed() && lostTarget) {
        search.x = lostTarget->x;
        search.z = lostTarget->z;
    }
    search.seekPoint = true;
    setSlotsAuto(world, unit);
    cancelPath(world, unit);
    unit.lastSearchTick = -1;
    unit.orders.front() = std::move(search);
    tickSeekAttack(world, unit, keepScanning && lostTarget);
    return true;
}

}  // namespace vh::sim::missions
