#include "sim/orders/queue.h"

#include "sim/core/require.h"
#include "sim/orders/current_order.h"
#include "sim/orders/paths.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {

bool movementQueued(const Unit& unit) { return unit.orders.size() > 1 && leadsAway(unit.orders[1]); }

bool standsAtSite(const Unit& unit) {
    return !unit.orders.empty() && unit.orders.front().buildType && !unit.orders.front().rectGoal;
}

Order orderAt(const World& world, Fixed x, Fixed z) {
    Order made;
    made.x = x;
    made.z = z;
    made.base = true;
    made.issueTick = world.clock.tick;
    return made;
}

Order moveOrder(World& world, const UnitType& type, Fixed x, Fixed z) {
    Order made = orderAt(world, x, z);
    if (type.canFly) {
        made.flightMove = true;
        made.missionFlags = mission_flag::flightMove;
        return made;
    }
    made.moveGoalX = x;
    made.moveGoalZ = z;
    made.groundMission = true;
    made.missionFlags = mission_flag::groundMove;
    made.pathSerial = ++world.clock.orderSerial;
    return made;
}

void markFightLeg(Order& order) {
    order.fight = true;
    if (order.patrol) return;
    order.leashMode = leash_mode::roams;
    order.postX = static_cast<std::int16_t>(order.x.floorInt());
    order.postZ = static_cast<std::int16_t>(order.z.floorInt());
}

void replaceLeg(Unit& unit, const std::vector<Order>& legs) {
    if (unit.orders.empty() || legs.empty()) return;
    const std::size_t current = currentIndex(unit);
    const Order whole = std::move(unit.orders[current]);

    std::vector<Order> queue;
    queue.reserve(legs.size() + unit.orders.size() - current - 1);
    for (const Order& leg : legs) {
        const bool isLast = queue.size() + 1 == legs.size();
        // The last leg is the order itself on its final stretch; the others only lead there. A fight on the
        // way is judged anew from each route.
        Order& next = queue.emplace_back(isLast ? whole : Order{});
        next.approaching = next.slotsArranged = false;
        next.settleStamp = -1;
        next.x = leg.x;
        next.z = leg.z;
        const bool first = queue.size() == 1;
        if (first && leg.segmentStarted) {
            next.segmentX = leg.segmentX;
            next.segmentZ = leg.segmentZ;
        } else {
            next.segmentX = first ? unit.x : legs[queue.size() - 2].x;
            next.segmentZ = first ? unit.z : legs[queue.size() - 2].z;
        }
        next.segmentStarted = true;
        next.reached = next.halted = false;
        next.base = isLast;
        if (isLast) continue;

        next.targetId = whole.targetId;
        next.dgun = whole.dgun;
        next.guard = whole.guard;
        next.load = whole.load;
        next.unload = whole.unload && !whole.groundDrop;
        next.fight = whole.fight;
        next.patrol = whole.patrol;
        next.pickupLeg = whole.pickupLeg;
        next.issueTick = whole.issueTick;
        next.convoyId = whole.convoyId;
        next.commandId = whole.commandId;
        next.autoAttack = whole.autoAttack;
        next.zoneAttack = whole.zoneAttack;
        next.zoneRadius = whole.zoneRadius;
        next.zoneX = whole.zoneX;
        next.zoneZ = whole.zoneZ;
    }
    queue.insert(queue.end(),
                 std::make_move_iterator(unit.orders.begin() + static_cast<std::ptrdiff_t>(current) + 1),
                 std::make_move_iterator(unit.orders.end()));
    unit.orders = std::move(queue);
}

namespace {

constexpr std::uint32_t freshSearchTicks = 10;

}  // namespace

void allowSearch(const World& world, Unit& unit) {
    const auto now = static_cast<std::int64_t>(world.clock.tick);
    if (unit.lastSearchTick <= now - freshSearchTicks) unit.lastSearchTick = 0;
}

void noteOrderEnd(const World& world, Unit& unit) {
    const Order& current = currentOf(unit);
    // What a mission begins with is all given in tick 0, to guards and patrols alike.
    if (current.groundMission && current.issueTick != 0) unit.standing.sentTick = current.issueTick;
    if (!current.groundMission && !current.rectGoal && !current.ringGoal) {
        unit.lastSearchTick = -1;
    } else if (current.pathSerial != 0 && unit.lastSearchTick >= 0) {
        allowSearch(world, unit);
    }
}

void dropLeg(World& world, Unit& unit) {
    if (unit.orders.empty()) return;
    cancelPath(world, unit);
    noteOrderEnd(world, unit);
    unit.orders.erase(unit.orders.begin(),
                      unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit)) + 1);
}

void removeOrders(Unit& unit, const std::function<bool(const Order&)>& isMeant) {
    bool leadsNowhere = false;  // From behind, so that each leg comes after its order.
    const auto kept = std::remove_if(unit.orders.rbegin(), unit.orders.rend(), [&](const Order& order) {
        if (order.base) leadsNowhere = isMeant(order);
        return leadsNowhere || isMeant(order);
    });
    unit.orders.erase(unit.orders.begin(), kept.base());
}

void moveToBack(World& world, Unit& unit) {
    require(!unit.orders.empty(), "a unit without orders puts one off");
    Order again = currentOf(unit);
    dropLeg(world, unit);
    if (again.goalSnapped) {
        again.x = again.snappedGoalX;
        again.z = again.snappedGoalZ;
    }
    again.reached = again.halted = again.segmentStarted = false;
    again.pathSerial = 0;
    again.rectGoal.reset();
    again.missionA.pending = 0;
    again.shutInTick = 0;
    unit.orders.push_back(std::move(again));
}

}  // namespace vh::sim
