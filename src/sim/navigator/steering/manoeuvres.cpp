/*
 * Carries on a manoeuvre that was begun earlier: a press to an exact spot, a list of steps or a
 * single via cell. Each tick the function counts time, drops the manoeuvre if it is reached or
 * overdue, and otherwise drives through driveToWaypoint. A false return means that the unit has
 * not been driven, so something else may still drive it in this tick.
 */
#include "sim/navigator/steering/manoeuvres.h"

#include "sim/navigator/steering/attack/pressing.h"
#include "sim/navigator/steering/drive.h"
#include "sim/navigator/steering/ending/progress.h"
#include "sim/navigator/steering/motion.h"
#include "sim/navigator/steering/patience.h"

namespace vh::sim::nav {
namespace {

constexpr Tick longestPress = 120, longestSteps = 240, longestVia = 45;
// A body that faces away from its waypoint creeps there. It would never get out of a corner if it gave up
// before it has crossed a cell.
constexpr Tick longestCreep = 180;
constexpr Tick longestHoldOnSteps = 30;
constexpr std::size_t lastSteps = 3;

void driveToWaypoint(Mover& mover, Why why, const Aim& aim) {
    mover.member.aimSource = aim.passing ? AimSource::Passing : AimSource::Waypoint;
    mover.member.why = why;
    excuseTick(mover);
    // Mates in a formation flow round each other too closely for that.
    if (why != Why::Press && !mover.inFormation()) keepAim(mover, aim);
    drive(mover, aim);
}

// `viaPass` goes before the kind, so a via that passes reports Pass whatever `viaKind` says.
Why whyOfVia(const Member& member, bool brisk) {
    if (member.viaPass) return Why::Pass;
    if (member.viaKind == ViaKind::Sidestep) return Why::Sidestep;
    if (member.viaKind == ViaKind::Room) return Why::Room;
    return brisk ? Why::FlowBrisk : Why::FlowCap;
}

}  // namespace

bool followsPress(Mover& mover) {
    Member& member = mover.member;
    if (!isPressing(member)) return false;
    const Position spot{member.pressX, member.pressZ};
    const Cell spotCell = mover.cellAt(spot);
    // The count goes up before the test: from 0, calls 1 to 120 may drive and the next one ends
    // the press. A spot beyond the neighbouring cells ends it too.
    if (++member.pressTicks > longestPress || cellsBetween(spotCell, mover.cell) > 1 ||
        spot == exactly(mover.unit)) {
        pressEnd(member);
        return false;
    }
    driveToWaypoint(mover, Why::Press, {.at = spot, .brisk = pressHidden(mover.world, mover.unit, member)});
    // Driving may have left the unit held. The press then ends unless it is worth waiting for, but
    // the result stays true because this tick's drive has been made.
    if (mover.isHeld() && !pressWaits(mover.world, mover.unit, spotCell)) pressEnd(member);
    return true;
}

// `steps` must not be empty, as its front is read without a test. followsSteps makes sure of that.
void driveToNextStep(Mover& mover, Pace pace) {
    const bool brisk = pace == Pace::Brisk;
    const Position next = stepAim(mover, mover.plane.cellOf(mover.member.steps.front()));
    driveToWaypoint(mover, brisk ? Why::RouteBrisk : Why::RouteCap, {.at = next, .brisk = brisk});
}

bool followsSteps(Mover& mover) {
    Member& member = mover.member;
    std::vector<CellIndex>& way = member.steps;
    if (way.empty()) return false;
    while (!way.empty() && way.front() == mover.here) way.erase(way.begin());
    // Cells already reached are gone by now, so an empty list means that the way is finished.
    // Giving up also clears `spotCell`, so that no spot outlives its way.
    if (way.empty() || ++member.stepsTicks > longestSteps ||
        (mover.isHeld() && heldFor(member, mover.now) >= longestHoldOnSteps)) {
        way.clear();
        member.spotCell = noCell;
        return false;
    }
    // With four cells left a member whose rules complete still goes briskly, and with three it
    // turns careful. A target that still stands keeps it brisk to the end.
    const bool brisk = (way.size() > lastSteps && mover.rules.completes) || stillTarget(mover.world, member);
    driveToNextStep(mover, brisk ? Pace::Brisk : Pace::Careful);
    return true;
}

bool followsVia(Mover& mover) {
    Member& member = mover.member;
    if (member.viaCell == noCell) return false;
    // One counter has two limits. At 100 ticks a moving unit keeps its via, but the first tick
    // that finds it held drops it, since 101 is more than 45.
    if (member.viaCell == mover.here || ++member.viaTicks > (mover.isHeld() ? longestVia : longestCreep) ||
        !mover.plane.fitsAt(member.viaCell)) {
        member.viaCell = member.spotCell = noCell;
        member.viaBrisk = false;
        return false;
    }
    // The brisk flow lasts only while progress is recent, up to 46 ticks old, and no opening or
    // meeting concerns the member.
    const bool flows = member.viaBrisk && member.openingRef == noVia && mover.point.meetTick == never &&
                       mover.sinceProgress() <= patience::window + 1;
    const bool brisk = flows || stillTarget(mover.world, member);
    driveToWaypoint(mover, whyOfVia(member, brisk),
                    {.at = stepAim(mover, mover.plane.cellOf(member.viaCell)),
                     .steers = member.viaTurnSlow,
                     .passing = member.viaPass,
                     .brisk = brisk});
    return true;
}

}  // namespace vh::sim::nav
