#include "sim/build/help.h"

#include "sim/build/build_orders.h"
#include "sim/build/construction.h"
#include "sim/build/flying_builders.h"
#include "sim/build/production.h"
#include "sim/build/workers.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/planes/footprint.h"
#include "sim/sight/visibility.h"
#include "sim/units/work_animation.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <tuple>
#include <utility>

namespace vh::sim::build {

void assist(World& world, std::int32_t id, std::int32_t targetId, bool append) {
    Unit* const unit = world.unit(id);
    const Unit* const target = world.unit(targetId);
    if (unit && target && !unit->underConstruction && canHelpBuild(*unit, *target))
        helpApproach(world, *unit, *target, append);
}

void helpApproach(World& world, Unit& unit, const Unit& target, bool append) {
    if (!append) orders::clearOrders(world, unit);
    Order order = orderAt(world, target.x, target.z);
    order.helpTarget = target.id;
    orders::appendOrder(world, unit, std::move(order));
}

void prepareHelpApproach(World& world, Unit& unit) {
    if (unit.orders.empty()) return;
    Order& order = currentOf(unit);
    if (order.helpTarget == 0 || order.missionA.stage != firstStage) return;
    const Unit* const target = world.unit(order.helpTarget);
    if (!target || !canHelpBuild(unit, *target)) {
        if (unit.work.buildTarget == order.helpTarget) unit.work.buildTarget = 0;
        return dropLeg(world, unit);
    }
    workOn(unit, target->id);
    order.missionA.stage = begunStage;
    if (unit.type->canFly) return flyToWork(world, unit, order, target->x, target->z);

    // Anywhere between the target's edge and the end of its arm.
    const CellRect cells = footprintOf(*unit.type, target->x, target->z);
    const std::int32_t inner = halfDiagonal(*target->type),
                       outer = inner + static_cast<std::uint16_t>(unit.type->buildDistance);
    order.rectGoal.reset();
    order.ringGoal.emplace(
        RetailRingGoal{cells.x, cells.z, inner, outer, (outer / cellSize) * (outer / cellSize)});
    std::tie(order.x, order.z) = navigationPoint(*order.ringGoal, unit);
    order.goalSnapped = false;
    startApproach(world, unit, order);
}

Order* groundHelpLeg(Unit& builder, std::int32_t targetId) {
    if (builder.type->canFly || builder.orders.empty() || currentOf(builder).buildType) return nullptr;
    const auto leg = std::ranges::find(builder.orders, targetId, &Order::helpTarget);
    return leg == builder.orders.end() ? nullptr : &*leg;
}

void leaveWork(World& world, Unit& builder) {
    const std::int32_t target = builder.work.buildTarget;
    workOn(builder, 0);
    stopWorkAnimation(world, builder);
    if (builder.orders.empty()) return;
    if (currentOf(builder).helpTarget == target) {
        dropLeg(world, builder);
    } else {
        popBuildOrder(builder);
    }
}

namespace {

// A guard does not try the same work again before its ward has moved on.
void rememberFailure(const World& world, Unit& builder, const Unit& target) {
    const auto behind = builder.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(builder)) + 1;
    const auto guard = std::find_if(behind, builder.orders.end(), [](const Order& o) { return o.guard; });
    const Unit* const ward = guard == builder.orders.end() ? nullptr : world.unit(guard->targetId);
    if (!ward) return;
    UnitMissions& missions = builder.missions;
    missions.guardJobTarget = target.id;
    missions.guardJobWard = ward->id;
    missions.guardJobWardX = ward->x.floorInt();
    missions.guardJobWardZ = ward->z.floorInt();
}

}  // namespace

void tickGroundHelp(World& world, Unit& builder, Unit& target, Order& leg) {
    enum Stage : std::uint8_t { Waiting, OnItsWay, Unfolding, Working };
    std::uint8_t stage = leg.missionA.stage;
    if (stage == Waiting) return;
    if (&leg != &currentOf(builder)) return putOff(world, builder, leg);

    if (stage == OnItsWay) {
        const std::uint32_t events = takeEvents(builder, leg.missionA, world.clock.tick).events;
        if (events == 0) return;
        if (events & mission_event::pathFailed) {
            say(world, builder, WorkNotice::NoWay);
            rememberFailure(world, builder, target);
            return leaveWork(world, builder);
        }
        stage = stayForWork(world, builder).missionA.stage = Unfolding;
    }
    builder.speed = Fixed();
    builder.work.workedThisTick = true;
    startWorkAnimation(world, builder, target.x, target.z);
    if (stage == Unfolding) {
        if (!readyToWork(world, builder)) return;
        builder.orders.front().missionA.stage = Working;
    }
    breakCloak(world, builder, constructionReveals);
    target.site.helped = true;
    if (!constructionWork(world, builder, target)) return;
    say(world, builder, WorkNotice::Complete);
    leaveWork(world, builder);
    leaveFactoryYard(world, builder.id);
}

}  // namespace vh::sim::build
