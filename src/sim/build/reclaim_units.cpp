/*
 * Runs the job of a builder that takes a living unit apart or captures it, as a chain of stages
 * kept in the builder's current order. Each tick the target is looked up afresh and a short-lived
 * TakeOver moves the order on through as many stages as can follow at once, until one has to wait
 * for a timer, a path or a script. Reclaiming then deals damage in strokes, while capturing counts
 * up to a time fixed beforehand and changes the owner at the end. Losing reach or sight of the
 * conditions sends the order back to an earlier stage.
 */
#include "sim/build/ownership.h"
#include "sim/build/reclaim.h"
#include "sim/build/reclaim_targets.h"
#include "sim/build/workers.h"
#include "sim/combat/hits.h"
#include "sim/flight/flight.h"
#include "sim/orders/chase.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/planes/footprint.h"
#include "sim/sight/visibility.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/units/work_animation.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

// Living units are taken apart, or taken over. Both go the same way until the hands are on the unit.
namespace vh::sim::build {
namespace {

using namespace mission_event;
using Goal = RetailFlightGoal;

// The order matters: enter() stores these numbers in the mission, and a fresh order has to begin
// at NewTarget. A number outside the list ends the job in goesOn().
enum Stage : std::uint8_t { NewTarget, Approaching, Arriving, Unfolding, Beginning, HandsOn };

// An aircraft that has landed or is being carried does not count, so it can be reclaimed. The unit
// must have a type.
bool fliesFree(const Unit& unit) {
    return unit.type->canFly && unit.flightState == flight_state::airborne && unit.carrierId == 0;
}

bool reclaimUnitAllowed(const Unit& builder, const Unit& target) {
    return builder.type && target.type && builder.type->canReclamate != 0 && !fliesFree(target) &&
           target.type->canCapture == 0;
}

// Hit points that a reclaimer takes at each stroke: a costly hull is stubborn, an old hand is quick.
std::int32_t strokeOf(const Unit& builder, const Unit& target) {
    constexpr std::uint64_t ticks = 15;
    const auto speed = static_cast<std::uint16_t>(toInt32(static_cast<double>(builder.type->workerTime)));
    // Every five kills add the basic stroke once more: 0 to 4 kills give a factor of 1, 5 to 9 a
    // factor of 2. The sum is done in 64 bits because the product of four factors can outgrow 32.
    const std::uint64_t work = (std::uint64_t{builder.hits.kills} / 5 + 1) *
                               static_cast<std::uint64_t>(target.type->maxDamage) * speed * ticks;
    // Metal below 10 counts as 10, which also keeps the divisor from being zero. With no kills,
    // 1000 maxDamage, a workerTime of 100 and 500 metal, work is 1500000 and resistance 150000, so
    // a stroke takes 10 points.
    const double resistance = std::max(10.0, static_cast<double>(target.type->buildCostMetal)) * 300;
    return std::max(1, toInt32(static_cast<double>(work) / resistance));
}

// A costly unit takes longer, a damaged one less, and veterans do not give in easily.
std::int32_t ticksToCapture(const Unit& target) {
    // The quotients are rounded to float before they are widened. Plain double constants would
    // differ slightly and could shift the resulting tick count.
    constexpr double perEnergy = static_cast<double>(1.0f / 2000), perMetal = static_cast<double>(1.0f / 140);
    constexpr std::int64_t most = 1800;
    const UnitType& type = *target.type;
    std::int64_t ticks = toInt32(static_cast<double>(type.buildCostEnergy) * ticksPerSecond * perEnergy +
                                 static_cast<double>(type.buildCostMetal) * ticksPerSecond * perMetal + 150);
    // The cap applies before health and kills are counted in, so a veteran can still take longer
    // than 1800 ticks.
    ticks = std::min(ticks, most);
    if (type.maxDamage > 0) {
        // Full health leaves the time as it is, and hardly any health halves it. From 600 ticks,
        // 500 of 1000 points make 600 * 1500 / 2000 = 450.
        ticks = ticks * (target.health.floorInt() + type.maxDamage) / (2 * std::int64_t{type.maxDamage});
        // Ten kills make 450 * 12 * 10 / 100 = 540. Multiplying before dividing keeps the fraction
        // that integer division would lose.
        ticks = ticks * (target.hits.kills / 5 + 10) * 10 / 100;
    }
    return static_cast<std::int32_t>(std::max<std::int64_t>(1, ticks));
}

// One builder's job in one tick.
class TakeOver {
  public:
    TakeOver(World& w, Unit& b, Unit& t) : world(w), builder(b), target(t) {}

    void run() {
        constexpr int mostStages = 8;
        // Starts the patience count for a new job only. An order that has fallen back to NewTarget
        // already has its measure, so a target that keeps slipping away does not win fresh
        // patience by it.
        if (isUnmeasured() && mission().stage == NewTarget) beginChase(builder);
        if (isMoving(target) && turnsInVain(world, builder, target) >= chasePatience) {
            refuse(WorkNotice::NoWay);
            return;
        }
        // While the mission is still waiting, nothing below runs. The patience test above comes
        // first, so a hopeless chase ends even during a wait.
        const auto [runs, events] = takeEvents(builder, mission(), world.clock.tick);
        if (!runs) return;
        if (mission().stage == Approaching && !flies() && (events & wayOver) != 0) {
            constexpr int mostRetries = 10;
            // A failed path is good enough if the builder stands in reach anyway. Otherwise the
            // stage stays at Approaching and the loop below sets out again, until the eleventh
            // failure ends the job.
            if ((events & pathFailed) == 0 || isInReach()) {
                mission().stage = Arriving;
            } else if (++order().approachRetries > mostRetries) {
                refuse(WorkNotice::NoWay);
                return;
            }
        }
        // One tick may pass through Arriving, Unfolding, Beginning and HandsOn when nothing holds
        // the builder up. The bound keeps stages that send each other back from going round
        // without end.
        for (int i = 0; i < mostStages && goesOn(); ++i) {}
    }

  private:
    Order& order() { return currentOf(builder); }
    RetailMissionState& mission() { return order().missionA; }
    bool captures() { return order().capture; }
    bool isUnmeasured() { return order().captureTicks == 0 && order().strokePoints == 0; }
    bool flies() { return !captures() && builder.type->canFly; }  // a flyer lands to capture

    // Whether the next stage follows at once.
    bool goesOn() {
        switch (Stage{mission().stage}) {
            case NewTarget:
                return captures() ? mayCapture() : mayReclaim();
            case Approaching:
                return flies() ? flyThere() : driveThere();
            case Arriving:
                return flies() ? isOverhead() : settleDown();
            case Unfolding:
                // A flyer has nothing to unfold, so its strokes begin in this stage.
                return flies() ? strokeFrom(inBuildDistance(0)) : unfold();
            case Beginning:
                say(world, builder, WorkNotice::TakingOver);
                return enter(HandsOn);
            case HandsOn:
                return captures()
                           ? winOver()
                           : strokeFrom(flies() ? inBuildDistance(radiusOf(*target.type)) : isInReach());
        }
        return finish();
    }

    bool enter(Stage stage) {
        mission().stage = stage;
        return true;
    }
    bool finish() {
        endReclaim(world, builder);
        return false;
    }
    bool refuse(WorkNotice why) {
        say(world, builder, why);
        return finish();
    }
    // Adds the timer to whatever the mission already waits for, and returns false so that a stage
    // can end its turn with it.
    bool wait(std::uint32_t ticks) {
        mission().waitMask |= timer;
        mission().wakeTick = world.clock.tick + ticks;
        return false;
    }

    bool mayCapture() {
        if (!builder.type->mobile || builder.type->canCapture == 0) return finish();
        if (target.type->canCapture != 0) return refuse(WorkNotice::NotCapturable);
        if (target.underConstruction) return refuse(WorkNotice::StillVapor);
        // Measured once per order. After a new approach the old time still holds, and the progress
        // made so far is kept with it.
        if (isUnmeasured()) order().captureTicks = ticksToCapture(target);
        setSlotsManual(world, builder, working);
        return enter(Approaching);
    }

    bool mayReclaim() {
        if (!builder.type->mobile || builder.type->canReclamate == 0)
            return refuse(WorkNotice::ReclamationFailed);
        if (fliesFree(target) || target.type->canCapture != 0) {
            say(world, builder, WorkNotice::NotReclaimable);
            return flies() ? finish() : refuse(WorkNotice::ReclamationFailed);
        }
        setSlotsManual(world, builder, working);
        enter(Approaching);
        if (!flies()) return true;
        switchScriptEdge(world, builder, true);
        follow();
        // A true result ends this turn, and flyThere() checks on later turns whether the builder
        // is up. Otherwise flyThere() follows in the same tick.
        return !flight::flyerTakeOff(world, builder, order(), false);
    }

    void follow() {
        order().x = target.x;
        order().z = target.z;
    }

    // Clearing the progress starts a full interval before the first stroke.
    void takeMeasure() {
        order().strokePoints = strokeOf(builder, target);
        order().reclaimProgress = 0;
    }

    bool flyThere() {
        if (!hasTakenOff(builder, order())) return false;
        takeMeasure();
        follow();
        enter(Arriving);
        say(world, builder, WorkNotice::TakingOver);
        return false;
    }

    bool driveThere() {
        if (!captures()) takeMeasure();
        order().siteX = target.x;
        order().siteZ = target.z;
        aimAtBorder(order(), *builder.type, footprintOf(target));
        // wait() only adds its bit, so the mask is cleared first, or events from an earlier wait
        // would remain in it.
        mission().waitMask = 0;
        wait(15);
        startApproach(world, builder, order());
        return false;
    }

    // The goal is moved to the target on each turn, since the target may have moved on in the
    // meantime.
    bool isOverhead() {
        follow();
        const Goal above{.x = order().x, .y = Fixed(), .z = order().z, .flags = Goal::PointGoal};
        return flight::accepts(above, flight::positionOf(builder)) && enter(Unfolding);
    }

    bool isInReach() const { return withinBuildDistance(placed(builder), placed(target)); }

    bool settleDown() {
        // Only a capture checks its reach here. A reclaimer is checked by strokeFrom() before each
        // step of work.
        if (captures() && !isInReach()) {
            enter(Approaching);
            return wait(15);
        }
        stayForWork(world, builder).approachRetries = 0;
        builder.speed = Fixed();
        startWorkAnimation(world, builder, target.x, target.z);
        return enter(Unfolding);
    }

    bool unfold() {
        if (readyToWork(world, builder)) return enter(Beginning);
        // Replaces the mask instead of adding to it, so a timer left from before cannot wake the
        // builder.
        mission().waitMask = scriptReady;
        return false;
    }

    bool inBuildDistance(std::int64_t besides) const {
        // Compares squares in 64 bits, which needs no root and leaves room for large distances.
        const std::int64_t reach = besides + builder.type->buildDistance;
        return distanceSq(builder.x, builder.z, target.x, target.z) <= reach * reach;
    }
    static std::int64_t radiusOf(const UnitType& type) {
        return (type.footprintX + type.footprintZ) * cellSize / 3;
    }

    bool workOn() {
        constexpr std::uint8_t stepTicks = 2;
        if (!flies()) {
            breakCloak(world, builder, takeOverReveals);
            startWorkAnimation(world, builder, target.x, target.z);
        }
        spray(builder);
        // Patience starts anew with each step of work, so only time spent without working counts
        // against the target.
        beginChase(builder);
        order().reclaimProgress += stepTicks;
        return wait(stepTicks);
    }

    bool strokeFrom(bool inReach) {
        constexpr std::int32_t ticksBetween = 14;
        if (flies()) follow();
        // Checked again at each step, because the target may have taken off since. Going back to
        // NewTarget repeats all the entry checks after the wait.
        if (!inReach || !reclaimUnitAllowed(builder, target)) {
            stopWorkAnimation(world, builder);
            enter(NewTarget);
            return wait(flies() ? 30 : 15);
        }
        // Progress grows by 2 per step and passes 14 at 16, so a stroke falls every eighth step,
        // or every 16 ticks.
        if (order().reclaimProgress > ticksBetween) {
            order().reclaimProgress = 0;
            combat::vhDamageRecord(world, &builder, target, order().strokePoints,
                                   combat::damage_kind::reclaimed);
        }
        return workOn();
    }

    bool winOver() {
        if (!isInReach()) {
            stopWorkAnimation(world, builder);
            return enter(Approaching);
        }
        // A moving target interrupts the work without losing it: the stage and the progress stay,
        // and the builder looks again after 30 ticks.
        if (isMoving(target)) {
            stopWorkAnimation(world, builder);
            return wait(30);
        }
        if (order().reclaimProgress < order().captureTicks) return workOn();
        // The job is ended before the owner changes, and the order is not read after this point.
        finish();
        say(world, builder,
            changeOwner(world, target, builder.owner) ? WorkNotice::Captured : WorkNotice::CaptureFailed);
        return false;
    }

    World& world;
    Unit& builder;
    Unit& target;
};

}  // namespace

void reclaimUnit(World& world, std::int32_t builderId, std::int32_t targetId, bool append) {
    Unit* const builder = world.unit(builderId);
    const Unit* const target = world.unit(targetId);
    if (!builder || !builder->alive() || !builder->type || !builder->type->mobile ||
        builder->type->maxVelocity <= Fixed() || builder->type->canReclamate != 1 || !target ||
        !target->alive() || !target->type || target == builder)
        return;
    Order order = orderAt(world, target->x, target->z);
    order.workTarget = targetId;
    // The same unit is named twice, by its id for tickReclaimUnit() and by the negated id in the
    // form shared with wrecks.
    order.reclaimTarget = -targetId;
    orders::addOrder(world, *builder, std::move(order), append);
}

void tickReclaimUnit(World& world, Unit& unit) {
    const Order& order = currentOf(unit);
    Unit* const target = world.unit(order.workTarget);
    // A target without health is left alone even while it still counts as alive. For a reclaimer
    // that is the normal end of the work, so only a capture reports failure.
    if (target && target->alive() && target->type && target->health > Fixed())
        return TakeOver(world, unit, *target).run();
    if (order.capture) say(world, unit, WorkNotice::CaptureFailed);
    endReclaim(world, unit);
}

}  // namespace vh::sim::build
