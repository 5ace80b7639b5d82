#pragma once

#include "server/ai/geometry.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <ranges>

// What a brain reads from a unit's queue. The legs of a route stand there too, and mean nothing to it.
namespace vh::ai {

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
inline bool isForTower(const sim::Order& order) {
    return order.buildType && !order.buildType->weapons.empty();
}
// True while the builder is at a tower, or on its way there.
inline bool buildsTower(const sim::Unit& unit) {
    const sim::Order* const order = currentOrder(unit);
    return order && isForTower(*order);
}
// True for a queue of two orders or more, of which all but the last are marches to a point.
inline bool hasWaypoints(const sim::Unit& unit) {
    return std::ranges::distance(ordersOf(unit)) >= 2 &&
           std::ranges::all_of(ordersOf(unit), [&](const sim::Order& o) {
               return &o == &unit.orders.back() || isMarchToPoint(o);
           });
}

}  // namespace vh::ai
