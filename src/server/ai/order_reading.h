#pragma once

#include "server/ai/geometry.h"
#include "sim/orders/queue.h"
#include "sim/world/unit.h"

#include <algorithm>
#include <ranges>

// What a brain reads from a unit's queue. The legs of a route stand there too, and mean nothing to it.
namespace vh::ai {

// A move, or an attack on a unit.
inline bool isUnmarked(const sim::Order& o) {
    return !o.buildType && o.reclaimTarget == 0 && o.repairTarget == 0 && o.helpTarget == 0 && !o.load &&
           !o.unload && !o.guard && !o.patrol && !o.reclaimArea;
}
// Every other order counts as work.
inline bool isPlainMove(const sim::Order& o) { return isUnmarked(o) && o.targetId == 0; }
inline bool isPointOrder(const sim::Order& o) { return o.targetId == 0 && !o.buildType && !o.reclaimArea; }
// What a unit has begun by itself is no attack of the brain's.
inline bool isAttack(const sim::Order& o) { return o.targetId != 0 && !o.guard && !o.load && !o.autoAttack; }

inline Point goalOf(const sim::Order& order) {
    const sim::GroundPoint goal = orderPoint(order);
    return {goal.x.toFloat(), goal.z.toFloat()};
}

inline auto ordersOf(const sim::Unit& unit) { return unit.orders | std::views::filter(&sim::Order::base); }
inline bool hasOnly(const sim::Unit& unit, bool (*test)(const sim::Order&)) {
    return std::ranges::all_of(ordersOf(unit), test);
}
inline bool hasBuildOrder(const sim::Unit& unit) {
    return std::ranges::any_of(unit.orders, [](const sim::Order& o) { return o.buildType != nullptr; });
}
// True for a queue of two orders or more, of which all but the last are plain moves.
inline bool hasWaypoints(const sim::Unit& unit) {
    return std::ranges::distance(ordersOf(unit)) >= 2 &&
           std::ranges::all_of(ordersOf(unit), [&](const sim::Order& o) {
               return &o == &unit.orders.back() || isPlainMove(o);
           });
}

}  // namespace vh::ai
