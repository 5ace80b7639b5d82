#include "sim/commands/queue_edits.h"

#include "sim/build/build_orders.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vh::sim::commands {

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
// accord on the way is given up.
std::size_t firstToResume(const std::vector<Order>& queue) {
    for (std::size_t i = 0; i < queue.size(); ++i) {
        const Order& o = queue[i];
        const bool isOwnFight = o.autoAttack && o.targetId != 0;
        if (o.base && !isOwnFight && !isPassing(o)) return i;
    }
    return queue.size();
}

bool matches(const Order& o, const QueuedMatch& match) {
    if (queuedKind(o) != match.kind) return false;
    const GroundPoint point = orderPoint(o);
    const auto isAt = [&](Fixed x, Fixed z) {
        constexpr std::int64_t reach = 16 << 16;
        return std::abs(std::int64_t{point.x.raw()} - x.raw()) <= reach &&
               std::abs(std::int64_t{point.z.raw()} - z.raw()) <= reach;
    };
    switch (match.kind) {
        case OrderKind::Move:
        case OrderKind::AttackMove:
        case OrderKind::Patrol:
        case OrderKind::Unload:
        case OrderKind::Suppress:
            return isAt(match.x, match.z);
        case OrderKind::Build:
            return o.buildType == match.buildType && isAt(snappedGoal(match.x, match.buildType->footprintX),
                                                          snappedGoal(match.z, match.buildType->footprintZ));
        case OrderKind::Reclaim:
            return o.reclaimTarget == match.targetId;
        case OrderKind::Repair:
            return o.repairTarget == match.targetId;
        case OrderKind::Assist:
            return o.helpTarget == match.targetId;
        case OrderKind::ReclaimUnit:
        case OrderKind::Capture:
            return o.workTarget == match.targetId;
        case OrderKind::Attack:
        case OrderKind::Guard:
        case OrderKind::Load:
            return o.targetId == match.targetId;
        case OrderKind::None:
        case OrderKind::ReclaimArea:
        case OrderKind::Resurrect:
        case OrderKind::Wait:
        case OrderKind::Scripted:
            break;  // no command takes it back
    }
    return false;
}

bool isPatrolPoint(const Order& o) { return o.base && o.patrol; }

// One end of a patrol that has begun may be the place where the unit stood at the click.
bool patrols(const Unit& unit, const std::vector<Order>& list) {
    return std::ranges::any_of(list, [&](const Order& o) {
        return isPatrolPoint(o) && (unit.type->canFly ? (o.missionFlags & mission_flag::hasPatrolStart) != 0
                                                      : !o.queuedPatrolPoint);
    });
}

}  // namespace

void insertOrderFront(World& world, std::int32_t id, bool rally, const std::function<void()>& apply) {
    Unit* const unit = orders::taker(world, id);
    if (!unit) return;
    if (rally) {
        std::vector<Order>& list = unit->standing.rallyOrders;
        std::vector<Order> before = std::exchange(list, {});
        apply();
        list.insert(list.end(), before.begin(), before.end());
        if (list.size() > orders::mostRallyOrders) list.resize(orders::mostRallyOrders);
        return;
    }
    if (unit->orders.empty()) return apply();
    if (orders::isFull(world, unit->orders)) return;

    noteOrderEnd(world, *unit);
    std::vector<Order> resumed(
        std::make_move_iterator(unit->orders.begin() +
                                static_cast<std::ptrdiff_t>(firstToResume(unit->orders))),
        std::make_move_iterator(unit->orders.end()));
    if (!resumed.empty()) {
        if (resumed.front().buildType) build::leaveSiteForNow(*unit, resumed.front());
        beginAgain(world, resumed.front());
    }
    orders::clearOrders(world, *unit);
    if (!orders::isFactory(*unit)) build::cancelBuilds(world, id);
    apply();
    unit->orders.insert(unit->orders.end(), std::make_move_iterator(resumed.begin()),
                        std::make_move_iterator(resumed.end()));
}

bool removeQueuedMatch(World& world, std::int32_t id, bool rally, const QueuedMatch& match) {
    Unit* const unit = orders::taker(world, id);
    if (!unit || match.kind == OrderKind::None) return false;
    std::vector<Order>& list = rally ? unit->standing.rallyOrders : unit->orders;
    const auto found = std::ranges::find_if(list, [&](const Order& o) { return matches(o, match); });
    if (found == list.end()) return false;
    const bool patrolled = match.kind == OrderKind::Patrol && patrols(*unit, list);
    const auto takeOut = [&](std::vector<Order>::iterator order) {
        if (rally || static_cast<std::size_t>(order - list.begin()) != currentIndex(*unit)) {
            list.erase(order);
            return;
        }
        dropLeg(world, *unit);
        if (unit->factory.repeatType) return;
        std::vector<Order> later = std::exchange(unit->orders, {});
        build::cancelBuilds(world, id);
        unit->orders = std::move(later);
    };
    takeOut(found);
    // Nobody patrols a single point, least of all the one where he set out.
    if (patrolled && std::ranges::count_if(list, isPatrolPoint) == 1)
        takeOut(std::ranges::find_if(list, isPatrolPoint));
    return true;
}

}  // namespace vh::sim::commands
