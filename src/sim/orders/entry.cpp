#include "sim/orders/entry.h"

#include "sim/build/build_orders.h"
#include "sim/build/production.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/move/paths.h"
#include "sim/orders/missions.h"
#include "sim/types/unit_type.h"
#include "sim/world/units.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

namespace vh::sim::orders {
namespace {

constexpr std::uint32_t patrolOut = 0x1004412;

Unit* taker(World& world, std::int32_t id) {
    Unit* unit = world.unit(id);
    return unit && unit->alive() && unit->type ? unit : nullptr;
}

bool stands(const Unit& unit) { return unit.type->maxVelocity <= Fixed(); }
bool isFactory(const Unit& unit) { return (unit.type->builder && stands(unit)) || unit.factory.repeatType; }

Order orderTo(float x, float z) {
    Order made;
    made.x = Fixed::fromFloat(x);
    made.z = Fixed::fromFloat(z);
    return made;
}

void identify(World& world, const Unit& unit, Order& made, ConvoyClass kind,
              std::optional<OrderIdentity> identity) {
    if (world.rules.pathfindingMode != PathfindingMode::Rirozo) return;
    const bool fine = !unit.type->canFly && unit.type->footprintX <= 8 && unit.type->footprintZ <= 8;
    const OrderIdentity stamp =
        identity ? *identity
                 : stampIdentity(world.movement.convoys, world.movement.orderContext,
                                 {unit.id, unit.owner, fine}, kind, made.x, made.z, world.clock.tick);
    made.convoyId = static_cast<std::int32_t>(stamp.convoyId);
    made.commandId = static_cast<std::int32_t>(stamp.orderNumber);
}

void eachFrom(Unit& unit, std::size_t first, const std::function<void(Order&)>& change) {
    for (std::size_t i = first; i < unit.orders.size(); ++i) change(unit.orders[i]);
}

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
    o.approaching = false;
    o.settleStamp = -1;
    o.strafeState = 0;
    o.strikeMark = false;
    o.reclaimProgress = 0;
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
        if (!o.base) continue;
        if (o.autoAttack && o.targetId != 0) {
            if (o.zoneAttack) ++i;  // with its way back
            continue;
        }
        if (o.padLanding == 0 && !o.flightGoalSet && !o.ownFlags && !o.areaLeg && !o.guardJob &&
            !o.suppressApproach)
            return i;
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
        case OrderKind::Nameless:
            return false;
    }
    return false;
}

// However fast somebody sends orders, a queue ends somewhere: every pass looks through it every tick, and
// every copy of the World holds it. With many thousands of units in the match the end comes sooner.
bool isFull(const World& world, const std::vector<Order>& queue) {
    constexpr std::size_t longest = 1000, ofAllUnits = 2'000'000;  // 770 MB
    return queue.size() >=
           std::min(longest, ofAllUnits / std::max<std::size_t>(1, world.roster.units.size()));
}

}  // namespace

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

void attack(World& world, std::int32_t id, std::int32_t targetId, bool append) {
    Unit* const unit = taker(world, id);
    if (!unit) return;
    Order made;
    made.targetId = targetId;
    const Unit* const target = world.unit(targetId);
    if (target) {
        const Unit* const factory = combat::factoryAround(world, *target);
        if (factory && factory != unit) made.targetId = factory->id;
    }
    if (isFactory(*unit)) {
        setRally(*unit, made, append);
        return;
    }
    if (combat::takesAttackOrders(*unit->type) &&
        (!target || combat::retailAttackMissionExists(world, *unit, *target)))
        addOrder(world, *unit, std::move(made), append);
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
        out.missionFlags = patrolOut;
        identify(world, *unit, out, ConvoyClass::Patrol, {});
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

void stop(World& world, std::int32_t id) {
    Unit* const unit = world.unit(id);
    if (!unit) return;
    clearOrders(world, *unit);
    unit->standing.rallyOrders.clear();
    unit->flight.idleLanding.reset();
    unit->missions.standbyActive = false;
    if (std::exchange(unit->flight.autoRepairSent, false))
        unit->flight.autoRepairHold = std::max(unit->health, Fixed::fromRaw(1));
    unit->factory.repeatType = nullptr;
    build::killProductionOutput(world, *unit, true);
    unit->factory.productionQueue.clear();
    unit->factory.forgetChild();
}

void insertOrderFront(World& world, std::int32_t id, bool rally, const std::function<void()>& apply) {
    Unit* const unit = taker(world, id);
    if (!unit) return;
    if (rally) {
        std::vector<Order>& list = unit->standing.rallyOrders;
        std::vector<Order> before = std::exchange(list, {});
        apply();
        list.insert(list.end(), before.begin(), before.end());
        if (list.size() > mostRallyOrders) list.resize(mostRallyOrders);
        return;
    }
    if (unit->orders.empty()) return apply();
    if (isFull(world, unit->orders)) return;

    noteOrderEnd(world, *unit);
    std::vector<Order> resumed(
        std::make_move_iterator(unit->orders.begin() +
                                static_cast<std::ptrdiff_t>(firstToResume(unit->orders))),
        std::make_move_iterator(unit->orders.end()));
    if (!resumed.empty()) {
        if (resumed.front().buildType) build::leaveSiteForNow(*unit, resumed.front());
        beginAgain(world, resumed.front());
    }
    clearOrders(world, *unit);
    if (!isFactory(*unit)) build::cancelBuilds(world, id);
    apply();
    unit->orders.insert(unit->orders.end(), std::make_move_iterator(resumed.begin()),
                        std::make_move_iterator(resumed.end()));
}

bool removeQueuedMatch(World& world, std::int32_t id, bool rally, const QueuedMatch& match) {
    Unit* const unit = taker(world, id);
    if (!unit || match.kind == OrderKind::None) return false;
    std::vector<Order>& list = rally ? unit->standing.rallyOrders : unit->orders;
    const auto found = std::ranges::find_if(list, [&](const Order& o) { return matches(o, match); });
    if (found == list.end()) return false;
    const bool isCurrent = !rally && static_cast<std::size_t>(found - list.begin()) == currentIndex(*unit);
    if (isCurrent) {
        dropLeg(world, *unit);
        if (unit->factory.repeatType) return true;
        std::vector<Order> later = std::exchange(unit->orders, {});
        build::cancelBuilds(world, id);
        unit->orders = std::move(later);
    } else {
        list.erase(found);
    }
    return true;
}

}  // namespace vh::sim::orders
