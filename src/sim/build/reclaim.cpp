/*
 * Carries a unit's order to take apart or raise remains from the approach to its end; orders with
 * a workTarget go to tickReclaimUnit instead. prepareReclaimApproach copies the order's target to
 * unit.work.reclaimTarget and sets the unit on its way. tickReclaim then moves missionA.stage on
 * through arrival, turning and work. takeApart pays for the remains and removes them at the very
 * end, while raise only leaves its request in unit.work. A positive target is a feature's id, a
 * negative one is minus the id of a wrecked unit, and zero means none.
 */
#include "sim/build/reclaim.h"

#include "sim/build/reclaim_targets.h"
#include "sim/build/workers.h"
#include "sim/combat/corpses.h"
#include "sim/core/trig.h"
#include "sim/economy/payments.h"
#include "sim/flight/flight.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/planes/features.h"
#include "sim/sight/visibility.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/units/work_animation.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vh::sim::build {
namespace {

using namespace mission_event;

// The order of the values counts: a ground builder's stage goes up by adding one, and Done is
// tested with >=. When remains are taken apart, Raising is just the step between Working and Done.
enum ReclaimStage : std::uint8_t { New, OnItsWay, Facing, Working, Raising = Working + 1, Done };

constexpr std::int32_t stepTicks = 2;

// Where the target lies, if it is one that can be taken apart.
std::optional<GroundPoint> placeOf(const World& world, const Unit& builder, std::int32_t target) {
    if (const Feature* const feature = target >= 0 ? reclaimableFeature(world, target) : nullptr)
        return GroundPoint{feature->x, feature->z};
    const Unit* const wrecked = wreckedUnit(world, target);
    const FeatType* const type = wrecked && wrecked != &builder ? wreckType(world, *wrecked) : nullptr;
    if (!type || !type->reclaimable) return std::nullopt;
    return GroundPoint{wrecked->x, wrecked->z};
}

// A unit that is dying now leaves its wreck in a moment.
bool wreckIsComing(const World& world, std::int32_t target) {
    const Unit* const unit = wreckedUnit(world, target);
    if (!unit || !unit->type || unit->death.corpseGone) return false;
    // Zero health while still alive counts as dying. Afterwards the wreck is awaited only until
    // the death script ends or the corpse's time is up, whichever comes first.
    if (unit->alive()) return unit->health <= Fixed();
    return unit->deathAge < unit->death.deathScriptEnd && unit->deathAge < unit->death.corpseTick;
}

// Flyers take off first, and then fly right over the work.
bool isAbove(const Unit& flyer, Order& order) {
    if (!hasTakenOff(flyer, order)) return false;
    constexpr std::int64_t near = 32768;  // half a map unit
    const std::int64_t dx = std::int64_t{order.x.raw()} - flyer.x.raw(),
                       dz = std::int64_t{order.z.raw()} - flyer.z.raw();
    // The box test has to come first. Raw positions can lie so far apart that their squares
    // overflow even 64 bits; within the box they stay at or below 2^30 each.
    return std::abs(dx) <= near && std::abs(dz) <= near && dx * dx + dz * dz <= near * near;
}

// False: it does not yet, or never will.
bool hasArrived(World& world, Unit& unit, Order& order) {
    if (unit.type->canFly) {
        if (reclaimTargetValid(world, order.reclaimTarget, order.resurrect)) return isAbove(unit, order);
        endReclaim(world, unit);
        return false;
    }
    // For ground units any run without pathFailed counts as arrival. A failed path ends the order
    // here, so the caller needs to do nothing more on false.
    const auto [runs, events] = takeEvents(unit, order.missionA, world.clock.tick);
    if (runs && (events & pathFailed) != 0) endReclaim(world, unit);
    return runs && (events & pathFailed) == 0;
}

GroundPoint middleOf(const CellRect& cells) {
    return {centreOf(cells.x, cells.width), centreOf(cells.z, cells.height)};
}

void settleDown(World& world, Unit& unit, const Remains& remains) {
    Order& order = stayForWork(world, unit);
    const bool flies = unit.type->canFly;
    // Remains worth 100 take a ground builder 50 + 15 = 65 ticks and a flyer 80. Raising has its
    // own time, see raise.
    order.remainsLeft =
        order.resurrect ? 0
                        : toInt32(static_cast<double>(0.5f * remains.worth + (flies ? 15.0f : 0) + 15.0f));
    const GroundPoint middle = middleOf(remains.cells);
    order.reclaimFacing = retailDirection((unit.x - middle.x).raw(), (unit.z - middle.z).raw());
    order.missionA.stage = Facing;
    unit.speed = Fixed();
    startWorkAnimation(world, unit, middle.x, middle.z);
}

// A vehicle turns to its work and unfolds its tools.
bool isReady(const World& world, Unit& unit, const Order& order) {
    if (unit.type->canFly) return true;
    const std::int32_t rate = unit.type->turnInPlaceRate;
    // The cast to 16 signed bits picks the shorter way round. A facing of 0xF000 and a heading of
    // 0x1000 give 0x16000, which is cut to 0x6000, a turn in the positive direction.
    const auto turn = static_cast<std::int16_t>(order.reclaimFacing + 0x8000 - unit.heading);
    // A builder with no turn rate works with whatever heading it has. One that turns reports false
    // even on the tick that completes the turn, so its tools are asked for on the next.
    if (rate > 0 && turn != 0) {
        unit.speed = Fixed();
        unit.motion.turnDelta = turn;
        unit.heading = static_cast<Bam>(unit.heading + std::clamp<std::int32_t>(turn, -rate, rate));
        return false;
    }
    return readyToWork(world, unit);
}

// A wreck does not rot away under the hands of who takes it apart.
void preserve(World& world, std::int32_t target) {
    constexpr std::int32_t ticksToFade = 58;
    if (target >= 0) return;
    Unit& wrecked = *world.unit(-target);
    UnitDeath& death = wrecked.death;
    const std::int32_t lasts =
        world.terrain.featTypes[static_cast<std::size_t>(death.corpseFeature)].decomposeTicks;
    // Wrecks without a decay time, or set never to vanish, need no help.
    if (lasts <= 0 || death.corpseTick == neverTick) return;
    const std::int32_t left = death.corpseTick - wrecked.deathAge;
    // With a decay time of 1000, a wreck aged 300 whose corpseTick is 1058 has 758 left and is put
    // off to 1358. One in its last 58 ticks is left to go, unless its whole decay time is so short
    // that it has hardly begun.
    if (left > ticksToFade || left >= lasts - 1)
        death.corpseTick = saturate32(std::int64_t{wrecked.deathAge} + lasts + ticksToFade);
}

void remove(World& world, std::int32_t target) {
    constexpr std::uint8_t ticksToFade = 34;
    if (target < 0) return corpses::fadeCorpse(world, *world.unit(-target));
    features::fadeFeature(world, *features::feature(world, target), ticksToFade);
}

// Works once every stepTicks, held back by wakeTick. The target is looked up afresh at each step
// because it may have gone since the last one. Nothing is paid before Done, so work broken off
// earlier brings nothing.
void takeApart(World& world, Unit& unit, Order& order) {
    const std::uint32_t now = world.clock.tick;
    if (now < order.missionA.wakeTick) return;
    const std::int32_t target = order.reclaimTarget;
    const std::optional<Remains> remains = remainsOf(world, target);
    if (!remains || !reclaimTargetValid(world, target, false)) return endReclaim(world, unit);
    const GroundPoint middle = middleOf(remains->cells);
    startWorkAnimation(world, unit, middle.x, middle.z);
    if (order.missionA.stage >= Done) {
        economy::creditReclaimed(world, unit, static_cast<double>(remains->energy),
                                 static_cast<double>(remains->metal));
        remove(world, target);
        return endReclaim(world, unit);
    }

    const bool flies = unit.type->canFly;
    order.missionA.wakeTick = now + stepTicks;
    order.remainsLeft = std::max(order.remainsLeft - stepTicks, -stepTicks);
    if (order.remainsLeft <= 0) {
        // A count of 65 runs out at the 33rd step. A flyer is then Done and collects at its next
        // step; a ground builder passes through Raising first and needs one step more.
        order.missionA.stage =
            flies ? std::uint8_t{Done} : static_cast<std::uint8_t>(order.missionA.stage + 1);
    } else {
        // These equal the fixed part of the time set in settleDown, so the spray lasts about as
        // long as the part that depends on worth: 50 of 65 ticks in the example there.
        const std::int32_t lastSparks = flies ? 30 : 15;
        if (order.remainsLeft > lastSparks) spray(unit);
        breakCloak(world, unit, reclaimReveals);
    }
    preserve(world, target);
}

// The raising itself is done for all builders together, see tickAbilities.
void raise(World& world, Unit& unit, Order& order) {
    const std::int32_t target = order.reclaimTarget;
    if (order.missionA.stage >= Done || !reclaimTargetValid(world, target, true))
        return endReclaim(world, unit);
    if (order.missionA.stage == Working) {
        const UnitType* const type = raisedType(world, target);
        if (!type) return endReclaim(world, unit);
        // Whole division: a workerTime below ticksPerSecond gives speed 0, which the next line
        // turns into a time of 0 instead of dividing by it. Speed 10 and a buildTime of 5000 give
        // 5000 * 0.3 / 10 = 150 ticks. This is set once, on leaving Working; later ticks only
        // renew abilityTarget.
        const std::int32_t speed = toInt32(static_cast<double>(unit.type->workerTime)) / ticksPerSecond;
        const double ticks = speed == 0 ? 0 : std::trunc(static_cast<double>(type->buildTime)) * 0.3 / speed;
        unit.work.abilityFlag = true;
        unit.work.abilityTime = toInt32(ticks);
        order.missionA.stage = Raising;
    }
    unit.work.abilityTarget = target;
}

}  // namespace

// Clearing work.reclaimTarget matters for what follows: prepareReclaimApproach takes up a new
// order's target only when this is zero.
void endReclaim(World& world, Unit& unit) {
    stopWorkAnimation(world, unit);
    dropLeg(world, unit);
    unit.work.reclaimTarget = unit.work.abilityTarget = 0;
}

bool canReclaim(const World& world, const Unit& builder, std::int32_t target) {
    return isReclaimer(builder) && placeOf(world, builder, target).has_value();
}

void reclaim(World& world, std::int32_t builderId, std::int32_t target, bool append) {
    Unit* const builder = world.unit(builderId);
    if (!builder || !canReclaim(world, *builder, target)) return;
    const GroundPoint at = *placeOf(world, *builder, target);
    Order order = orderAt(world, at.x, at.z);
    order.reclaimTarget = target;
    orders::addOrder(world, *builder, std::move(order), append);
}

void prepareReclaimApproach(World& world, Unit& unit) {
    if (unit.orders.empty()) return;
    const Order& front = unit.orders.front();
    if (keepsStill(front)) return;
    Order& order = currentOf(unit);
    if (order.reclaimTarget == 0) return;
    // If an earlier target is still set, the new order waits at New until tickReclaim has noticed
    // the difference and cleared it.
    if (unit.work.reclaimTarget == 0) unit.work.reclaimTarget = order.reclaimTarget;
    if (unit.work.reclaimTarget != order.reclaimTarget || order.missionA.stage != New) return;
    if (order.workTarget != 0) return tickReclaimUnit(world, unit);

    const std::optional<Remains> remains = remainsOf(world, order.reclaimTarget);
    if (!remains || !reclaimTargetValid(world, order.reclaimTarget, order.resurrect)) {
        // While a wreck is still to come the order stays at New, so that a later call can start
        // it.
        if (!wreckIsComing(world, order.reclaimTarget)) endReclaim(world, unit);
        return;
    }
    order.missionA.stage = OnItsWay;
    order.missionA.waitMask = 0;
    order.remainsLeft = 0;
    if (unit.type->canFly) {
        flight::flyerTakeOff(world, unit, order, false);
        return;
    }
    // A flyer makes for the order's own point, against which isAbove measures. A ground builder is
    // aimed by the cells that the remains cover.
    aimAtBorder(order, *unit.type, remains->cells);
    startApproach(world, unit, order);
}

void tickReclaim(World& world, Unit& unit) {
    // The current order is no longer the one the work was for. Only the work is stopped;
    // endReclaim would also drop a leg, and that might now belong to another order.
    if (unit.orders.empty() || currentOf(unit).reclaimTarget != unit.work.reclaimTarget) {
        stopWorkAnimation(world, unit);
        unit.work.reclaimTarget = 0;
        return;
    }
    Order* order = &currentOf(unit);
    if (order->missionA.stage == New) return;
    if (order->workTarget != 0) return tickReclaimUnit(world, unit);

    if (order->missionA.stage == OnItsWay) {
        if (!hasArrived(world, unit, *order)) return;
        const std::optional<Remains> remains = remainsOf(world, order->reclaimTarget);
        if (!remains || !reclaimTargetValid(world, order->reclaimTarget, order->resurrect))
            return endReclaim(world, unit);
        settleDown(world, unit, *remains);
        // stayForWork, called in settleDown, hands back the order to go on with, so the pointer is
        // fetched again rather than kept.
        order = &currentOf(unit);
    }
    // There is no else between the stages: a flyer that arrives can face its work and do the first
    // step in the same tick, as wakeTick is set to now.
    if (order->missionA.stage == Facing) {
        if (!isReady(world, unit, *order)) return;
        order->missionA.stage = Working;
        order->missionA.waitMask = 0;
        order->missionA.wakeTick = world.clock.tick;
    }
    order->resurrect ? raise(world, unit, *order) : takeApart(world, unit, *order);
}

}  // namespace vh::sim::build
