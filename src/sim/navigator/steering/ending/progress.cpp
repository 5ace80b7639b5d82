/*
 * Judges whether a member gets on, by three separate clocks: straight distance per window, the
 * value of its cell tick by tick, and a stuck clock for members that are cut off. Cell values come
 * from the route field or, failing that, from a straight line, and the two scales are not compared
 * directly when progress is noted. The results are kept in the member, so each check reads what
 * earlier ticks left there. The settling checks end in settle, which completes the member as one
 * in its crowd.
 */
#include "sim/navigator/steering/ending/progress.h"

#include "sim/membership/listing.h"
#include "sim/navigator/arrival/packing.h"
#include "sim/navigator/arrival/ring_claims.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/steering/ending/ending.h"
#include "sim/navigator/steering/ending/liveness.h"
#include "sim/navigator/steering/ending/rechoose.h"
#include "sim/navigator/steering/ending/settled.h"
#include "sim/navigator/steering/ending/settling.h"
#include "sim/navigator/steering/patience.h"

#include <algorithm>
#include <utility>

namespace vh::sim::nav {
namespace {

// Returns true even when complete makes the member hold or marks it trapped, so the caller treats
// the matter as dealt with.
bool settle(Mover& mover) {
    complete(mover.world, mover.unit, mover.member, Arrived::InCrowd);
    return true;
}

// Ends the present window, and returns true when the member has come no nearer in it by half a footprint:
// neither to the command's target nor to its own place.
bool closeWindow(Mover& mover, std::int64_t toTarget) {
    Member& member = mover.member;
    const std::int64_t enough = mover.body.span() / 2;
    // A negative distance means that no window has been closed yet, so the first cannot count as
    // stalled. With a span of 32, going from 100 to 90 gains 10, less than 16, and is stalled;
    // going to 80 is not.
    bool stalled = member.windowPointDist >= 0 && member.windowPointDist - toTarget < enough;

    const CellIndex place = mover.hasPlace() ? member.goalCell : noCell;
    std::int64_t toPlace = -1;
    if (place != noCell) {
        toPlace = lengthOf(mover.body.centreAt(mover.goal()) - positionOf(mover.unit));
        if (place == member.windowGoal) {
            stalled = stalled && member.windowGoalDist - toPlace < enough;
            // Keeps the nearest distance for an unchanged place. After 90, drifting out to 120 and
            // back to 95 thus gains nothing.
            toPlace = std::min(toPlace, member.windowGoalDist);
        }
    }
    // Stalled windows in a row keep the start of the first one. This has to be read before
    // windowTick is moved on below.
    member.stillSince = stalled ? std::min(member.stillSince, member.windowTick) : never;
    member.windowMark = false;
    member.windowTick = mover.now;
    member.windowPointDist = toTarget;
    member.windowGoal = place;
    member.windowGoalDist = toPlace;
    return stalled;
}

// A distance to the goal. It is read from the field where that tells anything, else measured straight.
struct Measure {
    static constexpr std::uint32_t largest = 0xFFFFFFF;

    ValueSource source;
    FieldId route;
    std::uint32_t value;

    // The cap comes before the multiplication, so the product stays within `largest` and cannot
    // wrap. A cost of 10 becomes 640, while unreached passes through unscaled.
    static std::uint32_t byRoute(std::uint32_t cost) {
        return cost == unreached ? cost : std::min(cost, largest / 64) * 64;
    }
    static std::uint32_t byLine(const Mover& mover, Cell cell) {
        return static_cast<std::uint32_t>(std::min<std::int64_t>(cellsApartSq(cell, mover.goal()), largest));
    }
    std::uint32_t of(const Mover& mover, CellIndex cell) const {
        if (cell == noCell) return unreached;
        return source == ValueSource::Route ? byRoute(mover.field->known(cell))
                                            : byLine(mover, mover.plane.cellOf(cell));
    }
};

void noteValue(Member& member, const Measure& measure) {
    member.lastValue = measure.value;
    member.valueSource = measure.source;
    member.valueRoute = measure.route;
}

void noteBest(Mover& mover, const Measure& measure) {
    mover.member.bestValue = measure.value;
    mover.member.bestCell = mover.here;
    liveGain(mover);
}

// Measures the cells on which the member has lately been on the new scale. A new field every few seconds
// would otherwise make a member that only shuffles about look as if it got on.
void rescale(Mover& mover, const Measure& measure) {
    Member& member = mover.member;
    // If the new field gives 640 here and 512 on a recent cell, the best becomes 512, and merely
    // going back to that cell is no new best. The progress clock is left alone.
    member.bestValue = std::min(measure.value, measure.of(mover, member.bestCell));
    for (const CellIndex cell : member.recentCells)
        member.bestValue = std::min(member.bestValue, measure.of(mover, cell));
    noteValue(member, measure);
}

// A new best of all times gives the member back its patience for detours.
void noteBestEver(Member& member, const Measure& measure) {
    // A change of scale restarts bestInSource but does not test bestEver in that call. With
    // bestEver at 640, a new field that reads 576 leaves sinceBest alone; a later 512 on the same
    // field beats both and resets it.
    const bool sameScale = measure.source == member.bestSource && measure.route == member.bestRoute;
    if (member.bestEver != unreached && !sameScale) {
        member.bestInSource = measure.value;
    } else if (measure.value < member.bestInSource) {
        member.bestInSource = measure.value;
        if (measure.value < member.bestEver) {
            member.bestEver = measure.value;
            member.sinceBest = 0;
        }
    }
    member.bestSource = measure.source;
    member.bestRoute = measure.route;
}

// True when the member is stuck for a reason that no other route would mend: it only queues, or is in its
// crowd.
bool routeIsFine(Mover& mover) {
    const Field* const field = mover.readableField();
    const std::uint32_t value = field ? field->known(mover.cell) : unreached;
    return value != unreached && (freeDescent(mover.world, mover.group, mover.plane, *field, mover.cell) ||
                                  areaBound(mover.world, mover.group, mover.member) >= value);
}

}  // namespace

void noteRecentCell(Mover& mover) {
    auto& recent = mover.member.recentCells;
    if (recent.front() == mover.here) return;
    // Moves the present cell to the front without duplicates. From A B C D, entering C gives C A B
    // D; entering E finds no match, so the search stops at the last entry and D drops out.
    const auto dropped = std::find(recent.begin(), recent.end() - 1, mover.here);
    std::copy_backward(recent.begin(), dropped, dropped + 1);
    recent.front() = mover.here;
}

void forgetBestCell(Member& member) {
    member.bestValue = unreached;
    member.bestCell = noCell;
    member.reachedEnd = false;
    member.recentCells.fill(noCell);
}

bool settlesShortOfGoal(Mover& mover) {
    constexpr Tick stuckFor = 12, period = 4;
    Member& member = mover.member;
    if (!member.cutOff) return false;
    const std::uint32_t value = mover.field ? mover.field->known(mover.cell) : unreached;
    const Tick unseen = mover.now - std::exchange(member.cutSeenTick, mover.now);
    if (value == unreached) {
        // Time spent where the field tells nothing is added to the clock, so that it does not
        // count as being stuck.
        member.cutValueTick += unseen;
        return false;
    }
    // A new field restarts the value but not the clock, so a replaced route does not hide that the
    // member is stuck.
    if (member.cutRoute != mover.field->serial) {
        member.cutRoute = mover.field->serial;
        member.cutValue = value;
    } else if (value < member.cutValue) {
        member.cutValue = value;
        member.cutValueTick = mover.now;
    }
    // The search of the crowd comes after the cheaper tests. As the member is cut off, settle
    // leads through complete into trapped, not to Done.
    return mover.now - member.cutValueTick >= stuckFor && (mover.isHeld() || hasWaypoint(member)) &&
           mover.hasTurn(period) && approachSettled(mover) && settle(mover);
}

bool settlesInWindow(Mover& mover) {
    Member& member = mover.member;
    if (mover.now - member.windowTick < patience::window) return false;
    const std::int64_t toTarget = lengthOf(goalOf(member.commandKey) - positionOf(mover.unit));
    // closeWindow has to run first, because it also starts the next window; the crowd is asked
    // about only after a stalled one.
    if (closeWindow(mover, toTarget) && settleWindow(mover, toTarget)) return settle(mover);

    // Only a successful new choice of ring place uses up one of the member's tries.
    if (mover.isHeld() && mover.group.ring.has(member.slot) &&
        heldFor(member, mover.now) >= patience::window && member.ringRechooses < maxRechooses &&
        ringRechoose(mover.claimant()))
        ++member.ringRechooses;
    return false;
}

void measureProgress(Mover& mover) {
    Member& member = mover.member;
    const std::uint32_t cost = mover.field ? mover.field->cellAt(mover.cell) : unreached;
    // A cost of 0, at the field's end, says nothing about what is left to the goal, so the
    // straight line takes over there.
    const Measure measure = cost != 0 && cost != unreached
                                ? Measure{ValueSource::Route, mover.field->serial, Measure::byRoute(cost)}
                                : Measure{ValueSource::Line, noField, Measure::byLine(mover, mover.cell)};

    if (member.lastValue != unreached &&
        (measure.source != member.valueSource || measure.route != member.valueRoute)) {
        rescale(mover, measure);
        // Driving on to the field's very end changes the scale too, and that is progress.
        if (cost == 0 && member.routeLowId == mover.field->serial && member.routeLow != 0) {
            member.progressTick = mover.now;
            if (!member.reachedEnd) noteBest(mover, measure);
        }
    } else if (measure.value < member.lastValue) {
        noteValue(member, measure);
        member.progressTick = mover.now;
        if (measure.value < member.bestValue) noteBest(mover, measure);
    }
    // Set after the branches above, so that the first arrival at the field's end can still count
    // as a new best.
    member.reachedEnd |= cost == 0;
    noteBestEver(member, measure);

    if (!mover.field) return;
    // The lowest cost seen on this field. It is updated last because the test for reaching the end
    // needs the earlier value: a low of 3 followed by 0 is progress, a second 0 is not.
    member.routeLow = member.routeLowId == mover.field->serial ? std::min(member.routeLow, cost) : cost;
    member.routeLowId = mover.field->serial;
}

bool settlesWhenStalled(Mover& mover) {
    if (contactArrival(mover)) return settle(mover);
    if (mover.sinceProgress() < patience::stall || routeIsFine(mover)) return false;
    // The member itself carries on; the stamp on the group is what remains of its being stuck.
    mover.group.boundTick = mover.now;
    if (mover.group.serveStamp != never) promoteImprovement(mover.world, mover.group);
    return false;
}

}  // namespace vh::sim::nav
