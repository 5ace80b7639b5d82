#include "sim/commands/queue_edits.h"

#include "sim/build/build_orders.h"
#include "sim/missions/put_in_front.h"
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
    missions::putInFront(world, *unit, apply);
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
