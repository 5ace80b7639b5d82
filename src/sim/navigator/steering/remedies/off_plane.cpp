/*
 * Brings a member back to ground that its plane allows, and moves its goal when that is no longer
 * passable. A unit off its plane slides to a chosen cell, drives towards its order's target or
 * picks a free neighbour, in that order. One in a pocket follows a short search outwards, a cell
 * at a time. Both ways share offCell, the cell being slid to, and offTries, which limits the
 * attempts. Where a function registers the unit anew, the mover's member must not be used
 * afterwards.
 */
#include "sim/navigator/steering/remedies/off_plane.h"

#include "sim/ground/steering.h"
#include "sim/membership/leaving.h"
#include "sim/membership/marks.h"
#include "sim/navigator/ground/proximity.h"
#include "sim/navigator/members/registration.h"
#include "sim/navigator/rings/geometry.h"
#include "sim/navigator/steering/ending/liveness.h"
#include "sim/navigator/steering/ending/progress.h"
#include "sim/navigator/steering/field_watch.h"
#include "sim/navigator/steering/motion.h"
#include "sim/navigator/steering/remedies/stuck.h"
#include "sim/world/unit_facts.h"

#include <array>
#include <utility>

namespace vh::sim::nav {
namespace {

// Counted for each chosen cell, and set back to 0 wherever a new offCell is picked.
constexpr std::uint32_t maxOffTries = 60;

// Corners are not tested here: a unit that stands inside a wall has to cut some to get out.
bool pushBody(Mover& mover, GroundStep step) {
    // The change of position is the only sign of success, so a step that was refused or came to
    // nothing counts as failure.
    const Position before = exactly(mover.unit);
    ground::commitGroundStep(mover.world, mover.unit, step, false);
    return exactly(mover.unit) != before;
}

bool slidesToOffCell(Mover& mover) {
    Member& member = mover.member;
    Unit& unit = mover.unit;
    const Cell wanted = mover.plane.cellOf(member.offCell);
    // At least 1, so that ground which slows the unit to nothing does not hold it there for good.
    const std::int64_t speed = std::max<std::int64_t>(1, speedHere(unit, mover.pace));
    const Vec stride = strideAlong(wayTo(unit, stepAim(mover, wanted)), speed);
    // The push comes last because it moves the unit. It is made only while tries remain and the
    // wanted cell is free of bodies.
    const bool moved = ++member.offTries <= maxOffTries && bodiesFree(mover.world, unit, wanted) &&
                       pushBody(mover, groundStepOf(stride));
    if (!moved) {
        member.offCell = noCell;
        return false;
    }
    showLife(member, mover.now);
    unit.speed = Fixed::fromRaw(saturate32(lengthOf(stride)));
    return true;
}

bool drivesTowards(Mover& mover, Position target) {
    Unit& unit = mover.unit;
    const std::int32_t heading = unit.heading;
    const Position from = exactly(positionOf(unit));
    const RetailSteeringPoint to{target.x, target.z};
    // Steering may turn the unit even if the push fails. The old heading is put back then, so that
    // a wedged unit does not spin on the spot.
    if (pushBody(mover, ground::steerGround(mover.world, unit, {from.x, from.z}, to, to, mover.pace)))
        return true;
    unit.heading = heading;
    stop(unit);
    return false;
}

// Of equally near cells the earlier in neighbourSteps wins, which keeps the choice the same on
// every run.
std::optional<Cell> freeNeighbour(const Mover& mover, Vec target) {
    const auto distanceSq = [&](Cell cell) { return lengthSq(mover.body.centreAt(cell) - target); };
    std::optional<Cell> best;
    for (const Cell direction : neighbourSteps) {
        const Cell cell = mover.cell + direction;
        if (mover.plane.fitsAt(cell) && (!best || distanceSq(cell) < distanceSq(*best)) &&
            bodiesFree(mover.world, mover.unit, cell))
            best = cell;
    }
    return best;
}

void getOut(Mover& mover) {
    Member& member = mover.member;
    if (member.offCell != noCell && slidesToOffCell(mover)) return;
    const Order& order = currentOf(mover.unit);
    const Position target =
        order.goalSnapped ? Position{order.snappedGoalX, order.snappedGoalZ} : Position{order.x, order.z};
    if (drivesTowards(mover, target)) return;

    if (const std::optional<Cell> cell = freeNeighbour(mover, {target.x.floorInt(), target.z.floorInt()})) {
        // Only chosen here. The slide begins with the next call, which finds offCell set.
        member.offCell = mover.plane.indexOf(*cell);
        member.offTries = 0;
    } else if (standKind(member)) {
        // Bodies stand on all the fitting neighbours, or freeNeighbour would have returned one.
        for (const Cell direction : neighbourSteps)
            if (mover.plane.fitsAt(mover.cell + direction)) liveStep(mover, mover.cell + direction);
        holdBlocked(mover, Why::HoldRefused);
    }
}

// Among trees or between buildings a unit may be able to stand on a few cells only, with a gap from corner to
// corner as its way out. Routes cut no corners, but whoever was set down there has to. Returns the next cell
// on the shortest such way to open country.
std::optional<Cell> wayOutOfPocket(const Mover& mover) {
    // The window is 25 by 25 cells, and seen admits each cell once, so the queue of 625 can't
    // overflow.
    constexpr std::int32_t reach = 12;
    constexpr std::size_t side = 2 * reach + 1;
    const Plane& plane = mover.plane;
    const Box window = boxAround(mover.cell, reach);
    std::array<Cell, side * side> queue;
    std::array<Cell, side * side> firstStep;
    std::array<bool, side * side> seen{};
    std::size_t queued = 0;
    queue[queued++] = mover.cell;
    seen[slotIn(window, mover.cell)] = true;
    for (std::size_t next = 0; next < queued; ++next) {
        const Cell from = queue[next];
        // The search spreads by rings, so the first cell found in a large component is the fewest
        // steps away.
        if (plane.component(plane.labelAt(from)).cells >= largeComponentCells) return firstStep[next];
        for (const Cell direction : neighbourSteps) {
            const Cell to = from + direction;
            if (!window.contains(to) || !plane.fitsAt(to) || std::exchange(seen[slotIn(window, to)], true))
                continue;
            // Each cell inherits the first step of the way that led to it, so no path has to be
            // traced back.
            firstStep[queued] = next == 0 ? to : firstStep[next];
            queue[queued++] = to;
        }
    }
    return std::nullopt;
}

// Returns true when the step is spent on the way out of a pocket that holds neither the goal nor a way to it.
bool leavesPocket(Mover& mover) {
    constexpr Tick period = 30;
    Member& member = mover.member;
    if (!member.cutOff && member.state != MemberState::Trapped) {
        member.offCell = noCell;
        return false;
    }
    if (!inPocket(mover)) {
        // Only a member that was on its way out registers again. One that was never sliding goes
        // on as before.
        if (std::exchange(member.offCell, noCell) == noCell) return false;
        // Its goal is within reach now, or another place is nearer to it.
        registerNow(mover.world, mover.unit);
        ground::brakeGround(mover.world, mover.unit);
        return true;
    }
    if (member.offCell == noCell || member.offCell == mover.here) {
        // Searches at once after reaching a cell, otherwise on two ticks in thirty: registered at
        // tick 100, it looks at 100, 101, 130, 131 and so on.
        const bool isDue = member.offCell != noCell || (mover.now - member.registerTick) % period <= 1;
        const std::optional<Cell> next = isDue ? wayOutOfPocket(mover) : std::nullopt;
        member.offCell = next ? mover.plane.indexOf(*next) : noCell;
        member.offTries = 0;
        if (!next) return false;
    }
    return slidesToOffCell(mover);
}

bool replaceGoal(Mover& mover) {
    Member& member = mover.member;
    releaseSlot(mover.world, member);
    // The caller found the goal impassable, so this holds only if releasing the slot has changed
    // it.
    if (mover.plane.fitsAt(member.goalCell)) return true;

    const std::int32_t label = mover.plane.labelAt(mover.cell);
    const CellIndex nearest = nearestLegal(mover.plane, mover.goal(), label, mover.nav.work.nearestWork);
    // A cell with another label can't be reached from here, so it is no use as a goal.
    if (nearest == noCell || mover.plane.labelAt(nearest) != label) return false;
    member.goalCell = nearest;
    // The steps, the spot and the best values were measured against the old goal. Kept, they would
    // make progress towards the new one look like a loss.
    member.steps.clear();
    member.spotCell = noCell;
    member.lineOpen = false;
    member.lastValue = member.bestInSource = member.bestEver = unreached;
    forgetBestCell(member);
    return true;
}

}  // namespace

bool regainsPlane(Mover& mover) {
    if (mover.plane.fitsAt(mover.cell)) return leavesPocket(mover);
    getOut(mover);
    return true;
}

bool losesGoal(Mover& mover) {
    if (mover.plane.fitsAt(mover.member.goalCell)) return false;
    if (replaceGoal(mover)) {
        // The mark has to name the new goal, so it follows the replacement.
        markPass(mover.world, mover.unit, mover.member.goalCell);
        return false;
    }
    registerNow(mover.world, mover.unit);
    ground::brakeGround(mover.world, mover.unit);
    return true;
}

}  // namespace vh::sim::nav
