#include "sim/build/flying_builders.h"

#include "sim/build/construction.h"
#include "sim/build/repair.h"
#include "sim/build/workers.h"
#include "sim/core/trig.h"
#include "sim/economy/payments.h"
#include "sim/flight/flight.h"
#include "sim/orders/chase.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/units/work_animation.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vh::sim::build {
namespace {

using Goal = RetailFlightGoal;

// A good seventh of the way round, facing the work.
Goal nextPlaceRound(const Unit& target, const Unit& builder, Bam outwards) {
    constexpr std::int32_t step = 9362, clearance = 24;
    const auto heading = static_cast<Bam>(outwards - step);
    const std::int32_t radius = std::max(builder.type->buildDistance, 0) + clearance +
                                8 * std::max(target.type->footprintX, target.type->footprintZ);
    const RetailFlightVector place =
        flight::runPoint({target.x, Fixed(), target.z}, static_cast<Bam>(heading + 0x8000), radius);
    return {.x = place.x,
            .y = Fixed(),
            .z = place.z,
            .flags = Goal::PointGoal | Goal::ArriveHeading,
            .heading = heading};
}

Goal straightOver(Fixed x, Fixed z) { return {.x = x, .y = Fixed(), .z = z, .flags = Goal::PointGoal}; }

void hoverAndRepair(World& world, Unit& builder, Unit& target) {
    beginChase(builder);
    startWorkAnimation(world, builder, target.x, target.z);
    builder.work.workedThisTick = true;
    tickBuildHover(world, builder, target, true);
    if (economy::payRepair(world, builder, target)) endRepair(world, builder);
}

}  // namespace

void flyToWork(World& world, Unit& builder, Order& order, Fixed x, Fixed z) {
    flight::beginFlight(world, builder);
    flight::changeFlightState(world, builder, flight_state::airborne);
    order.x = x;
    order.z = z;
    order.flightGoal.emplace(flight::passBy({x, Fixed(), z}, std::max(0, builder.type->buildDistance)));
}

void tickBuildHover(World& world, Unit& builder, const Unit& target, bool close) {
    constexpr std::uint32_t ticksAtOnePlace = 150;
    Owned<Goal>& goal = builder.work.hoverGoal;
    if (std::exchange(builder.work.hoverWorkTarget, target.id) != target.id) goal.reset();
    const Bam outwards = retailDirection((builder.x - target.x).raw(), (builder.z - target.z).raw());
    if (!close && world.clock.tick % ticksAtOnePlace == 0) {
        goal.emplace(nextPlaceRound(target, builder, outwards));
    } else if (!goal) {
        goal.emplace(close ? straightOver(target.x, target.z) : straightOver(builder.x, builder.z));
        if (!close) {
            goal->flags |= Goal::ArriveHeading;
            goal->heading = outwards;
        }
    }

    // A body flies along an order, so it gets one for this step.
    Order step;
    step.x = goal->x;
    step.z = goal->z;
    step.buildType = target.type;
    step.flightGoal = std::move(goal);
    std::vector<Order> queue = std::exchange(builder.orders, {});
    builder.orders.push_back(std::move(step));
    flight::tickFlightMovement(world, builder, true);
    goal = std::move(builder.orders.front().flightGoal);
    builder.orders = std::move(queue);
}

// First right over the target, then the work. Over a target that moves off it waits until that stands.
void tickFlyingRepair(World& world, Unit& builder, Unit& target) {
    enum Stage : std::uint8_t { Waiting, OnItsWay };
    constexpr std::uint32_t untilItStands = 15;  // ticks between looks
    if (builder.orders.empty()) repair(world, builder.id, target.id, false);
    if (builder.orders.empty()) return endRepair(world, builder);
    Order& order = currentOf(builder);
    const bool isOrdered = order.repairTarget == target.id;
    RetailMissionState& mission = order.missionA;
    const auto wait = [&] {
        mission.stage = Waiting;
        mission.wakeTick = world.clock.tick + untilItStands;
    };
    if (builder.work.hoverWorkTarget == target.id) {
        if (!isMoving(target)) return hoverAndRepair(world, builder, target);
        stopWorkAnimation(world, builder);
        if (isOrdered) wait();
        return;
    }
    if (!isOrdered) return;

    const auto isAtGoal = [&] { return flight::accepts(*order.flightGoal, flight::positionOf(builder)); };
    if (mission.stage == Waiting) {
        const bool takesOff =
            order.flightGoal &&
            (order.flightGoal->flags & (Goal::ExactHeight | Goal::ArriveHeading)) == Goal::ExactHeight;
        if (takesOff) {
            if (!isAtGoal()) return;
        } else {
            if (mission.wakeTick != noTimer && mission.wakeTick > world.clock.tick) return;
            mission.wakeTick = noTimer;
            if (isUnderWater(world, target)) return endRepair(world, builder);
            if (flight::flyerTakeOff(world, builder, order, false)) return;
        }
        order.x = target.x;
        order.z = target.z;
        order.flightGoal.emplace(straightOver(target.x, target.z));
        mission.stage = OnItsWay;
        return;
    }
    if (!order.flightGoal) order.flightGoal.emplace(straightOver(order.x, order.z));
    if (!isAtGoal()) return;
    if (isMoving(target)) return wait();
    stayForWork(world, builder).flightGoal.reset();
    hoverAndRepair(world, builder, target);
}

}  // namespace vh::sim::build
