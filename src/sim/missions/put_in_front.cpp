#include "sim/missions/put_in_front.h"

#include "sim/build/build_orders.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/world/order_facts.h"
#include "sim/world/world.h"

#include <cstddef>
#include <iterator>
#include <utility>
#include <vector>

namespace vh::sim::missions {
namespace {

// An order that others were put in front of begins anew: what it had reached is no longer true.
void beginAgain(World& world, Order& o) {
    o.missionA = {};
    if (o.load) {
        o.missionB = {};
        o.missionBFlags = 0;
        o.approachTries = o.attachPiece = o.goalMode = 0;
    }
    o.flightGoal.reset();
    o.goalArea.reset();
    o.airRecord.reset();
    o.reached = o.halted = o.segmentStarted = false;
    if (o.groundMission) {
        o.pathSerial = ++world.clock.orderSerial;
        if (o.goalSnapped) {
            o.x = o.snappedGoalX;
            o.z = o.snappedGoalZ;
            o.goalSnapped = false;
        }
    } else {
        o.pathSerial = 0;
    }
    o.shutInTick = 0;
    o.approaching = false;
    o.settleStamp = -1;
    o.strafeState = 0;
    o.strikeMark = false;
    o.remainsLeft = o.reclaimProgress = o.captureTicks = o.strokePoints = 0;
    o.siteRetries = o.approachRetries = 0;
    o.siteNextTick = 0;
    o.stationState = 0;
    o.stationWatchX = o.stationWatchZ = 0;
    o.stationWatchTick = 0;
    o.circleAngle = 0;
}

// Position of the first order that goes on after others were put in front: what the unit did of its own
// accord on the way is given up, and a transport calls it again.
std::size_t firstToResume(const std::vector<Order>& queue) {
    for (std::size_t i = 0; i < queue.size(); ++i) {
        const Order& o = queue[i];
        const bool isOwnFight = o.autoAttack && o.targetId != 0;
        if (o.base && !isOwnFight && !isPassing(o) && o.carrierId == 0) return i;
    }
    return queue.size();
}

}  // namespace

void putInFront(World& world, Unit& unit, const std::function<void()>& apply) {
    if (unit.orders.empty()) return apply();
    if (orders::isFull(world, unit.orders)) return;

    noteOrderEnd(world, unit);
    std::vector<Order> resumed(std::make_move_iterator(unit.orders.begin() + static_cast<std::ptrdiff_t>(
                                                                                 firstToResume(unit.orders))),
                               std::make_move_iterator(unit.orders.end()));
    if (!resumed.empty()) {
        if (resumed.front().buildType) build::leaveSiteForNow(unit, resumed.front());
        beginAgain(world, resumed.front());
    }
    orders::clearOrders(world, unit);
    if (!orders::isFactory(unit)) build::cancelBuilds(world, unit.id);
    apply();
    unit.orders.insert(unit.orders.end(), std::make_move_iterator(resumed.begin()),
                       std::make_move_iterator(resumed.end()));
}

}  // namespace vh::sim::missions
