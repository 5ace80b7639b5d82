/*
 * Carries a repair from the order to the last payment. An order names the target,
 * prepareRepairApproach() copies it into the builder's work state and sends ground builders on
 * their way, and tickRepair() then runs each tick until the target is whole, lost, too far off or
 * out of patience. Ground builders go round between approaching, looking again and mending, as the
 * target stands or moves, while flyers share the checks here and leave the rest to
 * tickFlyingRepair(). Every ending goes through endRepair(), which clears the work state and drops
 * the order that belonged to it.
 */
#include "sim/build/repair.h"

#include "sim/build/flying_builders.h"
#include "sim/build/workers.h"
#include "sim/core/trig.h"
#include "sim/economy/payments.h"
#include "sim/orders/chase.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/sight/visibility.h"
#include "sim/units/units.h"
#include "sim/units/work_animation.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

namespace vh::sim::build {
namespace {

using namespace mission_event;

// Stages below Mending belong to the approach, and tickGroundRepair() relies on that order when it
// compares them.
enum RepairStage : std::uint8_t { Waiting, LookingAgain, ComingNearer, Mending = 4 };
constexpr int mostRetries = 10;

bool isRepairer(const Unit& unit) {
    return unit.alive() && unit.type && unit.type->builder && unit.type->mobile && !isStructure(*unit.type);
}

// Tested again on each tick, so reaching full health, being loaded into a carrier or a change of
// alliance ends the repair.
bool canBeRepaired(const World& world, const Unit& builder, const Unit& target) {
    return target.alive() && target.type && !target.underConstruction && target.carrierId == 0 &&
           world.allied(target.owner, builder.owner) && target.health > Fixed() &&
           target.health < Fixed::fromInt(target.type->maxDamage);
}

// A player's order is followed wherever the unit goes. What the builder does by itself must not lead it away.
void countMoves(Order& order, int moves) {
    if (isOnTheWay(order))
        order.approachRetries = static_cast<std::uint8_t>(std::min(order.approachRetries + moves, 255));
}

void wakeLater(World& world, RetailMissionState& mission, std::uint32_t also) {
    // The random share on top of the fixed 7 ticks keeps builders that set out together from all
    // waking in the same tick.
    const std::int32_t chance = world.gameRand(15);
    mission.waitMask = timer | also;
    mission.wakeTick = world.clock.tick + 7 + static_cast<std::uint32_t>(chance);
}

void wakeNext(const World& world, RetailMissionState& mission) {
    mission.waitMask = timer;
    mission.wakeTick = world.clock.tick + 1;
}

// A builder on patrol repairs only what lies near the place from which it saw it.
bool hasStrayed(const World& world, const Unit& builder, const Order& order) {
    if (!order.lookLeg) return false;
    const UnitType& type = *builder.type;
    const std::int32_t sight = (world.rules.doubleSight ? 2 : 1) * type.sightDistance;
    std::int32_t leash = sight;
    // Flyers that do not hold position use their own leash when they manoeuvre and none otherwise.
    // All other builders are bound by their sight.
    if (type.canFly && builder.standing.moveOrder != move_order::holds)
        leash = builder.standing.moveOrder == move_order::manoeuvres ? type.maneuverLeashLength : 0;
    // Zero stands for no limit here, not for a builder that must stay on the spot.
    if (leash <= 0) return false;
    const std::int64_t dx = builder.x.floorInt() - order.moveGoalX.floorInt(),
                       dz = builder.z.floorInt() - order.moveGoalZ.floorInt();
    // Reaching the leash already counts as straying. With a leash of 200, offsets of 120 and 160
    // give 14400 + 25600 = 40000, which equals 200 squared, so the repair ends.
    return dx * dx + dz * dz >= std::int64_t{leash} * leash;
}

// ---------------------------------------------------------------------------------------------------------

void approach(World& world, Unit& builder, Order& order, const Unit& target) {
    // Remembers where the target stood. comeNearer() compares this spot with the present one to
    // see whether the way still leads to the right place.
    order.siteX = target.x;
    order.siteZ = target.z;
    aimAtBorder(order, *builder.type, footprintOf(target));
    order.missionA.stage = ComingNearer;
    wakeLater(world, order.missionA, 0);
    startApproach(world, builder, order);
}

void face(Unit& builder, const Unit& target) {
    const Bam wanted = coarseDirection((target.x - builder.x).raw(), (target.z - builder.z).raw());
    const std::int32_t most = builder.type->turnInPlaceRate;
    // The cast to 16 bits picks the shorter way round: from heading 65500 to 100 the difference is
    // -65400, which becomes 136. The whole difference is stored, but the heading turns by no more
    // than turnInPlaceRate.
    builder.motion.turnDelta = static_cast<std::int16_t>(wanted - builder.heading);
    builder.heading = static_cast<Bam>(builder.heading + std::clamp(builder.motion.turnDelta, -most, most));
}

void repairNow(World& world, Unit& builder, Unit& target) {
    builder.speed = Fixed();
    face(builder, target);
    beginChase(builder);
    startWorkAnimation(world, builder, target.x, target.z);
    breakCloak(world, builder, repairReveals);
    // A true result from payRepair() finishes the job, and endRepair() may drop the current order,
    // so nothing here touches it afterwards.
    if (economy::payRepair(world, builder, target)) endRepair(world, builder);
}

// What moves is followed for a while, and what cannot be reached is not tried for ever.
void comeNearer(World& world, Unit& builder, Unit& target, Order& order) {
    const auto [runs, events] = takeEvents(builder, order.missionA, world.clock.tick);
    if (!runs) return;
    if (hasStrayed(world, builder, order)) return endRepair(world, builder);
    if (order.missionA.stage == LookingAgain) return approach(world, builder, order, target);

    const bool inReach = withinBuildDistance(placed(builder), placed(target));
    // A failed path does not matter when the builder is close enough already.
    const bool foundNoWay = !inReach && (events & pathFailed) != 0;
    if (isMoving(target) || foundNoWay) {
        // A missing way counts against every order, a moving target only against those that
        // countMoves() covers. Found in reach but moving, the target costs 3 each time, so the
        // fourth time makes 12 and passes the limit of 10.
        if (foundNoWay) ++order.approachRetries;
        else countMoves(order, inReach ? 3 : 1);
        if (order.approachRetries > mostRetries) return endRepair(world, builder);
        order.missionA.stage = LookingAgain;
        // A target in reach may be about to stop, so it is given some ticks. One out of reach is
        // pursued from the next tick.
        return inReach ? wakeLater(world, order.missionA, 0) : wakeNext(world, order.missionA);
    }
    if (events & wayOver) {
        if (!inReach) return approach(world, builder, order, target);
        // The work begins in the same tick as the arrival, without another wait.
        stayForWork(world, builder).missionA.stage = Mending;
        return repairNow(world, builder, target);
    }
    // Positions are compared as footprints, so a small shift within the same cells does not cause
    // a new approach. The builder then waits for the timer or the end of its way.
    if (footprintOf(target) == footprintOf(*target.type, order.siteX, order.siteZ))
        return wakeLater(world, order.missionA, wayOver);
    approach(world, builder, order, target);
}

void tickGroundRepair(World& world, Unit& builder, Unit& target) {
    const bool isOrdered = !builder.orders.empty() && currentOf(builder).repairTarget == target.id;
    if (!isOrdered) {
        stopWorkAnimation(world, builder);
        builder.work.repairTarget = 0;
        // The current order is no longer about this target, but one further back in the queue may
        // be. The first such order is handed to putOff().
        const auto later = std::ranges::find(builder.orders, target.id, &Order::repairTarget);
        if (later != builder.orders.end()) putOff(world, builder, *later);
        return;
    }
    Order& order = currentOf(builder);
    // The approach has not been started yet; prepareRepairApproach() does that.
    if (order.missionA.stage == Waiting) return;
    if (order.missionA.stage < Mending) return comeNearer(world, builder, target, order);
    if (hasStrayed(world, builder, order)) return endRepair(world, builder);
    if (!isMoving(target)) return repairNow(world, builder, target);

    stopWorkAnimation(world, builder);
    order.missionA.stage = LookingAgain;
    wakeNext(world, order.missionA);
    countMoves(order, 3);
}

}  // namespace

void repair(World& world, std::int32_t builderId, std::int32_t targetId, bool append) {
    Unit* const builder = world.unit(builderId);
    const Unit* const target = world.unit(targetId);
    // Tested before the queue is cleared, so a command that cannot be carried out leaves the
    // builder's present orders alone.
    if (!builder || !target || !canRepairUnit(world, *builder, *target)) return;
    if (!append) orders::clearOrders(world, *builder);
    Order order = orderAt(world, target->x, target->z);
    order.repairTarget = targetId;
    orders::appendOrder(world, *builder, std::move(order));
}

bool canRepairUnit(const World& world, const Unit& builder, const Unit& target) {
    return builder.id != target.id && isRepairer(builder) && canBeRepaired(world, builder, target) &&
           !(builder.type->canFly && isUnderWater(world, target));
}

void prepareRepairApproach(World& world, Unit& unit) {
    if (unit.orders.empty()) return;
    Order& order = currentOf(unit);
    if (unit.work.repairTarget == 0) {
        // A flyer takes its target from the front of the queue unless it is on a look leg, which
        // can differ from the current order.
        unit.work.repairTarget =
            unit.type->canFly && !order.lookLeg ? unit.orders.front().repairTarget : order.repairTarget;
        beginChase(unit);
    }
    const Unit* const target = world.unit(unit.work.repairTarget);
    // Only an order still at Waiting sets out, so calling this again does not restart a way
    // already begun. Flyers leave here with their target set.
    if (!target || !target->type || order.repairTarget != target->id || order.missionA.stage != Waiting ||
        unit.type->canFly)
        return;
    order.approachRetries = 0;
    approach(world, unit, order, *target);
}

void endRepair(World& world, Unit& builder) {
    // The target is cleared first but its id is kept, because the current order may be dropped
    // only if it was for this very unit.
    const std::int32_t target = std::exchange(builder.work.repairTarget, 0);
    stopWorkAnimation(world, builder);
    if (!builder.orders.empty() && currentOf(builder).repairTarget == target) dropLeg(world, builder);
}

bool isUnderWater(const World& world, const Unit& unit) {
    // The top of the model has to lie below the surface: height 20 and top 30 make 50, which is
    // under water at a sea level of 60, but not at 50.
    return heightOf(unit).floorInt() + unit.type->modelTopUnits() < world.terrain.seaLevel;
}

namespace {

// A patient that drives or flies on is not followed for ever. But whom a player wants mended comes to rest
// where he has sent him.
bool losesPatience(World& world, Unit& builder, const Unit& target) {
    if (!isMoving(target) || builder.orders.empty()) return false;
    const bool isOrdered = !isOnTheWay(currentOf(builder));
    const Order* const way = currentOrder(target);
    // Renewing the chase on each tick keeps the patience from running out for as long as the
    // target follows a move order.
    if (isOrdered && way && kindOf(*way) == OrderKind::Move) beginChase(builder);
    if (turnsInVain(world, builder, target) < chasePatience) return false;
    if (isOrdered) say(world, builder, WorkNotice::NoWay);
    endRepair(world, builder);
    return true;
}

}  // namespace

void tickRepair(World& world, Unit& unit) {
    Unit* const target = world.unit(unit.work.repairTarget);
    // A flyer busy with a pad keeps its repair untouched, even if the target is lost meanwhile.
    // The checks below resume once the landing is over.
    if (unit.type->canFly && !unit.orders.empty() && unit.orders.front().padLanding != pad_landing::none)
        return;
    if (!target || !canBeRepaired(world, unit, *target)) return endRepair(world, unit);
    if (losesPatience(world, unit, *target)) return;
    if (!unit.type->canFly) return tickGroundRepair(world, unit, *target);
    if (!unit.orders.empty() && hasStrayed(world, unit, currentOf(unit))) return endRepair(world, unit);
    tickFlyingRepair(world, unit, *target);
}

}  // namespace vh::sim::build
