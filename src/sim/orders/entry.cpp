#include "sim/orders/entry.h"

#include "sim/membership/kinds.h"
#include "sim/orders/current_order.h"
#include "sim/orders/paths.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vh::sim::orders {
namespace {

bool stands(const Unit& unit) { return unit.type->maxVelocity <= Fixed(); }

Order orderTo(float x, float z) {
    Order made;
    made.x = Fixed::fromFloat(x);
    made.z = Fixed::fromFloat(z);
    return made;
}

void eachFrom(Unit& unit, std::size_t first, const std::function<void(Order&)>& change) {
    for (std::size_t i = first; i < unit.orders.size(); ++i) change(unit.orders[i]);
}

}  // namespace

void identify(World& world, const Unit& unit, Order& made, ConvoyClass kind,
              std::optional<OrderIdentity> identity) {
    if (world.rules.pathfindingMode != PathfindingMode::Rirozo) return;
    const OrderIdentity stamp = identity
                                    ? *identity
                                    : stampIdentity(world.movement.convoys, world.movement.orderContext,
                                                    {unit.id, unit.owner, nav::suitsNavigator(*unit.type)},
                                                    kind, made.x, made.z, world.clock.tick);
    made.convoyId = static_cast<std::int32_t>(stamp.convoyId);
    made.commandId = static_cast<std::int32_t>(stamp.orderNumber);
}

void clearOrders(World& world, Unit& unit) {
    cancelPath(world, unit);
    unit.orders.clear();
}

bool appendOrder(const World& world, Unit& unit, Order made) {
    if (isFull(world, unit.orders)) return false;
    unit.orders.push_back(std::move(made));
    return true;
}

bool addOrder(World& world, Unit& unit, Order made, bool append) {
    if (!append) {
        clearOrders(world, unit);
        unit.lastSearchTick = -1;
    }
    made.base = true;
    made.issueTick = world.clock.tick;
    return appendOrder(world, unit, std::move(made));
}

bool setRally(Unit& unit, const Order& given, bool append) {
    if (!unit.type || !isFactory(unit)) return false;
    std::vector<Order>& rally = unit.standing.rallyOrders;
    if (!append) rally.clear();
    rally.push_back(given);
    rally.back().base = true;
    if (rally.size() > mostRallyOrders) rally.erase(rally.begin());
    return true;
}

void order(World& world, std::int32_t id, float x, float z, bool append, ConvoyClass kind,
           std::optional<OrderIdentity> identity) {
    Unit* const unit = taker(world, id);
    if (!unit) return;
    if (isFactory(*unit)) {
        setRally(*unit, orderTo(x, z), append);
        return;
    }
    if (stands(*unit)) return;
    if (!append) clearOrders(world, *unit);
    if (isFull(world, unit->orders)) return;

    Order& made =
        unit->orders.emplace_back(moveOrder(world, *unit->type, Fixed::fromFloat(x), Fixed::fromFloat(z)));
    identify(world, *unit, made, kind, identity);
    if (unit->type->canFly || unit->orders.size() > 1) return;
    resetGroundSegment(*unit, unit->orders.front());
    allowSearch(world, *unit);
    requestPath(world, *unit, Fixed::fromFloat(x), Fixed::fromFloat(z));
}

void attackMove(World& world, std::int32_t id, float x, float z, bool append) {
    Unit* const unit = taker(world, id);
    if (!unit) return;
    if (stands(*unit) || unit->factory.repeatType) {
        Order made = orderTo(x, z);
        markFightLeg(made);
        setRally(*unit, made, append);
        return;
    }
    const std::size_t before = append ? unit->orders.size() : 0;
    order(world, id, x, z, append, ConvoyClass::AttackMove);
    eachFrom(*unit, before, markFightLeg);
}

void patrolTo(World& world, std::int32_t id, float x, float z, bool append,
              std::optional<OrderIdentity> identity) {
    Unit* const unit = taker(world, id);
    if (!unit) return;
    if (stands(*unit) || unit->factory.repeatType) {
        Order made = orderTo(x, z);
        made.fight = made.patrol = true;
        setRally(*unit, made, append);
        return;
    }
    const std::size_t before = append ? unit->orders.size() : 0;
    order(world, id, x, z, append, ConvoyClass::Patrol, identity);
    eachFrom(*unit, before, [&](Order& o) {
        o.fight = o.patrol = true;
        o.flightMove = false;
        if (unit->type->canFly) o.missionFlags = mission_flag::flyingPatrolPoint;
    });
}

void queuePatrol(World& world, std::int32_t id, float x, float z) {
    Unit* const unit = taker(world, id);
    if (!unit) return;
    const std::size_t before = unit->orders.size();
    patrolTo(world, id, x, z, true);
    if (isFactory(*unit)) {
        if (!unit->standing.rallyOrders.empty()) unit->standing.rallyOrders.back().queuedPatrolPoint = true;
    } else if (!unit->type->canFly) {
        eachFrom(*unit, before, [](Order& o) { o.queuedPatrolPoint = true; });
    }
}

void patrol(World& world, std::int32_t id, float x, float z) {
    Unit* const unit = taker(world, id);
    if (!unit) return;
    const auto hereX = unit->x.toFloat(), hereZ = unit->z.toFloat();

    if (stands(*unit) || unit->factory.repeatType) {
        // What a factory makes turns round before it is back in the door.
        const float dx = x - hereX, dz = z - hereZ, length = std::sqrt(dx * dx + dz * dz);
        const auto clear =
            static_cast<float>(std::max(unit->type->footprintX, unit->type->footprintZ) * 8 + 16);
        const float share = length > 1.0f ? clear / length : 0.0f;
        patrolTo(world, id, x, z, false);
        patrolTo(world, id, hereX + dx * share, hereZ + dz * share, true);
        return;
    }
    if (unit->type->canFly) {
        clearOrders(world, *unit);
        Order out = orderTo(x, z);
        out.fight = out.patrol = out.base = true;
        out.missionFlags = mission_flag::flyingPatrolOut;
        identify(world, *unit, out, ConvoyClass::Patrol);
        Order back = out;
        back.x = unit->x;
        back.z = unit->z;
        back.missionFlags = mission_flag::flyingPatrolPoint;
        unit->orders.push_back(std::move(out));
        unit->orders.push_back(std::move(back));
        return;
    }
    patrolTo(world, id, x, z, false);
    if (unit->orders.empty()) return;
    const Order& out = unit->orders.back();
    patrolTo(
        world, id, hereX, hereZ, true,
        OrderIdentity{static_cast<std::uint32_t>(out.convoyId), static_cast<std::uint32_t>(out.commandId)});
}

Unit* taker(World& world, std::int32_t id) {
    Unit* unit = world.unit(id);
    return unit && unit->alive() && unit->type ? unit : nullptr;
}

bool isFactory(const Unit& unit) { return (unit.type->builder && stands(unit)) || unit.factory.repeatType; }

// However fast somebody sends orders, a queue ends somewhere: every pass looks through it every tick, and
// every copy of the World holds it. With many thousands of units in the match the end comes sooner.
bool isFull(const World& world, const std::vector<Order>& queue) {
    constexpr std::size_t longest = 1000, ofAllUnits = 2'000'000;  // 770 MB
    return queue.size() >=
           std::min(longest, ofAllUnits / std::max<std::size_t>(1, world.roster.units.size()));
}

}  // namespace vh::sim::orders
