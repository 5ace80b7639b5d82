#include "sim/navigator/steering/aiming.h"

#include "sim/core/require.h"
#include "sim/navigator/arrival/meetings.h"
#include "sim/navigator/arrival/ring_bend.h"
#include "sim/navigator/bodies/lines.h"
#include "sim/navigator/bodies/vertex.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/fields/seeds.h"
#include "sim/navigator/steering/attack/firing_places.h"
#include "sim/navigator/steering/drive.h"
#include "sim/navigator/steering/ending/ending.h"
#include "sim/navigator/steering/field_watch.h"
#include "sim/navigator/steering/holding.h"
#include "sim/navigator/steering/lanes/gates.h"
#include "sim/navigator/steering/lanes/lanes.h"
#include "sim/navigator/steering/lanes/passing.h"
#include "sim/navigator/steering/lanes/pivots.h"
#include "sim/navigator/steering/manoeuvres.h"
#include "sim/navigator/steering/motion.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/remedies/detours.h"
#include "sim/navigator/steering/remedies/stuck.h"

#include <utility>

namespace vh::sim::nav {
namespace {

// Lines longer than so many cells are not tested. The places of a formation are worth the longer look: a
// crowd that drives straight at them keeps its shape.
constexpr std::int32_t longestLine = 160, longestFormationLine = 640;
constexpr std::int32_t uncrossWithin = 24;  // Cells from the goal.
constexpr std::uint32_t laneMargin =
    1148;  // By so much a field must have grown beyond a member that looks for lanes.

bool hasFormationPlace(const Mover& mover) { return mover.hasPlace() && mover.inFormation(); }

RouteProbe probeOf(const Mover& mover) {
    return {mover.claimant(), *mover.field, mover.cell, mover.goalLabel()};
}

// The line is tested once in each cell.
void testLine(Mover& mover, Position goal) {
    Member& member = mover.member;
    const bool placed = hasFormationPlace(mover);
    member.spotCell = mover.here;
    member.lineOpen =
        cellsBetween(mover.cell, mover.goal()) <= (placed ? longestFormationLine : longestLine) &&
        lineClear(mover.world, mover.unit, member, mover.group, mover.plane, goal);
    member.bendX = goal.x;
    member.bendZ = goal.z;
    member.bent =
        placed && !fights(member.missionKind) && ringBend(mover.claimant(), member.bendX, member.bendZ);
}

// Members that took a bend in each other's lanes would have to cross on the last stretch.
void uncrossAfterBend(Mover& mover) {
    Member& member = mover.member;
    if (member.uncrossed || member.lastCornerCell == noCell || !hasFormationPlace(mover) ||
        cellsBetween(mover.cell, mover.goal()) > uncrossWithin)
        return;
    member.uncrossed = true;
    laneUncross(mover.world, mover.unit, member);
}

void lookStraightAhead(Mover& mover, Aim& aim) {
    const Member& member = mover.member;
    if (member.spotCell != mover.here) testLine(mover, aim.at);
    aim.direct |= member.lineOpen;
    if (isInBend(mover)) {
        aim.direct = aim.direct && !cutsBend(mover);
    } else {
        uncrossAfterBend(mover);
    }
    if (member.bent && !mover.isMilling()) {
        aim.at = {member.bendX, member.bendZ};
        aim.direct = true;
    }
}

// Only the members of a large formation look for lanes, and only on a field that has grown far enough to show
// them.
bool usesLanes(Mover& mover) {
    if (!mover.field || !hasFormationPlace(mover) || !mover.field->readable() || !inLargePart(mover))
        return false;
    if (mover.field->complete || mover.field->ahead(mover.cell, laneMargin)) return true;
    RouteProbe probe = probeOf(mover);
    if (laneTrigger(probe)) need(mover.world, mover.group, mover.here, laneMargin, RouteNeed::Step);
    return false;
}

// Steers at the cell that one look down the route finds. Returns false when it finds none and has all the
// field that it needs.
bool tryLane(Mover& mover, Aim& aim, AimSource source, CellIndex (*look)(RouteProbe&)) {
    RouteProbe probe = probeOf(mover);
    const CellIndex cell = look(probe);
    if (probe.offRoute) runOnRoute(mover.world, mover.group, RouteNeed::Step);
    if (cell == noCell) return probe.offRoute;
    aim.at = mover.middleOf(mover.plane.cellOf(cell));
    aim.laneCell = cell;
    aim.direct = false;
    mover.member.aimSource = source;
    return true;
}

void keepToLanes(Mover& mover, Aim& aim) {
    const Member& member = mover.member;
    if (!aim.direct && !tryLane(mover, aim, AimSource::Lane, gateAim) && !mover.isMilling())
        tryLane(mover, aim, AimSource::Pivot, pivotAim);
    if (aim.atGoal) return;
    if (member.aimSource != AimSource::Lane && !fights(member.missionKind))
        tryLane(mover, aim, AimSource::Lane, passageLane);
    // A member stays in its lane round a corner even when it can see its goal already.
    if (member.aimSource == AimSource::Goal && member.commitSlides && member.commitCell != noCell)
        tryLane(mover, aim, AimSource::Lane, gateAim);
}

void instrument(Mover& mover) {
    Member& member = mover.member;
    if (!mover.field->complete || std::exchange(member.instrumentCell, mover.here) == mover.here) return;
    vertexInstrument(mover.world, mover.unit, member, mover.group, mover.plane, *mover.field);
}

bool followField(Mover& mover, Aim& aim) {
    const CellIndex cell = aimCell(mover);
    if (cell == noCell) return false;
    aim.at = mover.middleOf(mover.plane.cellOf(cell));
    mover.member.aimSource = AimSource::Field;
    return true;
}

void moveOverForCrowd(Mover& mover, Aim& aim) {
    if (mover.point.meetTick == never || aim.atGoal || aim.laneCell != noCell || !mover.inFormation() ||
        !inLargePart(mover))
        return;
    if (meetAim(mover.claimant(), mover.field, mover.cell, aim.at.x, aim.at.z) && mover.field)
        aim.direct = false;
}

// Until the field has come, the member sets out straight for its goal for as long as the ground ahead is
// clear.
void driveWithoutRoute(Mover& mover) {
    constexpr std::int32_t lookAhead = 8;  // Cells.
    const Field* const field = mover.field;
    const bool cutOff = seedReach(mover.group, mover.plane, mover.here) == SeedReach::CutOff;
    const bool fieldDenies = field && !field->bounded && !field->staticHit;
    const bool hopeless = mover.member.state == MemberState::Trapped || inPocket(mover) ||
                          mover.sinceProgress() >= patience::stall;
    if (fieldDenies || (cutOff && hopeless)) return trapped(mover.world, mover.unit, mover.member);
    if (!cutOff) {
        mover.group.demandTick = mover.now;
        mover.nav.routes.demandGroups.insert(mover.group.id);
    }

    if (const std::int32_t left = cellsBetween(mover.cell, mover.goal()); left > lookAhead) {
        const Cell way = (mover.goal() - mover.cell) * lookAhead,
                   ahead = mover.cell + Cell{way.x / left, way.z / left};
        if (sweep(mover.plane, mover.unit, ahead)) {
            mover.member.aimSource = AimSource::Goal;
            mover.member.why = Why::Direct;
            const Aim aim{.at = mover.middleOf(ahead), .steers = true};
            keepAim(mover, aim);
            return drive(mover, aim);
        }
    }
    cutOff ? trapped(mover.world, mover.unit, mover.member) : waitForField(mover);
}

CellIndex neighbourNearestToGoal(const Mover& mover) {
    Cell best = mover.cell;
    for (const Cell direction : neighbourSteps)
        if (cellsApartSq(mover.cell + direction, mover.goal()) < cellsApartSq(best, mover.goal()) &&
            step(mover.plane, mover.cell, direction))
            best = mover.cell + direction;
    return best == mover.cell ? noCell : mover.plane.indexOf(best);
}

// Where all cells between the two are passable, every line is, and no test is needed until the unit leaves
// its cell.
bool boxIsClear(const Mover& mover, std::int32_t stepNumber, Cell cell) {
    DescentMemo& memo = mover.member.descent;
    const auto bit = static_cast<std::uint8_t>(1U << stepNumber);
    if (!(memo.aimBoxTested & bit)) {
        Box box = boxAround(mover.cell, 0);
        box.include(cell);
        bool clear = true;
        forCells(box, [&](Cell inside) { clear = clear && mover.plane.fitsAt(inside); });
        memo.aimBoxTested |= bit;
        if (clear) memo.aimBoxClear |= bit;
    }
    return (memo.aimBoxClear & bit) != 0;
}

}  // namespace

CellIndex aimCell(Mover& mover) {
    constexpr std::int32_t farthest = 4;
    require(mover.field, "a member without a field is to go down it");
    Member& member = mover.member;
    descentAt(member, mover.plane, *mover.field, mover.here);
    CellIndex aim = descentStep(member, mover.plane, *mover.field, 1, mover.here);
    if (aim == noCell) return neighbourNearestToGoal(mover);
    for (std::int32_t n = 2; n <= farthest; ++n) {
        const CellIndex next = descentStep(member, mover.plane, *mover.field, n, aim);
        if (next == noCell) break;
        const Cell cell = mover.plane.cellOf(next);
        if (!boxIsClear(mover, n, cell) && !sweep(mover.plane, mover.unit, cell)) break;
        aim = next;
    }
    return aim;
}

void driveToGoal(Mover& mover) {
    Member& member = mover.member;
    if (firesBetterFromHere(mover)) return hold(mover, Why::HoldRing);
    const SpotRoute spot = spotRoute(mover);
    if (spot == SpotRoute::NoWay) return hold(mover, Why::HoldSpot);
    if (spot == SpotRoute::Around) return driveToNextStep(mover, Pace::Brisk);

    Aim aim{.at = mover.middleOf(mover.goal()),
            .field = mover.field,
            .atGoal = mover.onGoal(),
            .direct = mover.onGoal() || spot == SpotRoute::Straight,
            .steers = true};
    if (!aim.atGoal) lookStraightAhead(mover, aim);
    aim.direct = aim.direct || isLevelWithRingPlace(mover);

    const bool lanes = usesLanes(mover);
    if (aim.direct) {
        member.aimSource = AimSource::Goal;
    } else {
        if (!mover.field || mover.field->cellAt(mover.cell) == unreached) return driveWithoutRoute(mover);
        // The field ends at the point of the command. It would lead whoever has a place behind an obstacle
        // there back again and again.
        if (mover.field->cellAt(mover.cell) == 0 && detourToPlace(mover))
            return driveToNextStep(mover, Pace::Careful);
        if (!followField(mover, aim)) return holdBlocked(mover, Why::HoldNoAim);
        if (!lanes) member.commitCell = noCell;
        if (lanes && mover.nav.tuning.instrumentProbes) instrument(mover);
    }
    if (lanes) keepToLanes(mover, aim);
    moveOverForCrowd(mover, aim);

    if (!aim.atGoal && !mover.isMilling() && passAhead(mover, aim)) return;
    member.why = aim.direct ? Why::Direct : Why::Steer;
    keepAim(mover, aim);
    drive(mover, aim);
}

}  // namespace vh::sim::nav
