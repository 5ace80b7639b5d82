#pragma once

#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/descent_memo.h"
#include "sim/world/navigator/places.h"
#include "sim/world/navigator/step_records.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <vector>

namespace vh::sim::nav {

enum class MemberState : std::uint8_t {
    Fresh,  // It has not taken a step yet.
    Moving,
    Held,     // Something stands in its way.
    Waiting,  // Its field has not reached it yet.
    Done,
    Trapped,  // No way leads to its goal.
    Engaged,  // It has stopped to fight.
};
constexpr std::size_t memberStates = 7;

// Values of Member::slot. From 0 up it is the index of the held place, and 0 for a formation cell.
constexpr std::int32_t slotQueued = -3, slotNotFound = -2, noSlot = -1;

// One navigated unit. What every step reads comes first, and the memos come last. Registration sets the
// clocks that begin at 0 here to the present tick.
struct alignas(64) Member {
    // Identity, written by registration.
    std::int32_t unit = 0, groupId = 0;
    std::uint64_t orderKey = 0;  // When the unit's key differs from this, it has another order.
    PointId point = 0;
    MissionKind missionKind = MissionKind::None;
    bool cutOff = false;  // The goal cannot be reached, so the member goes as near as it can.
    bool alone = false;   // It has a group of its own.
    CommandKey commandKey;
    std::uint32_t partKey = 0;
    std::int32_t footprintX = 1, footprintZ = 1, footprintArea = 1;
    CellIndex targetCell = noCell;  // Where the order leads.
    CellIndex originCell = noCell;  // The cell that a member which is cut off cannot reach.
    Tick registerTick = 0, cutOffTick = 0, reseedTick = 0;
    std::uint64_t cutOffEpoch = 0, trappedEpoch = 0;

    // State.
    MemberState state = MemberState::Fresh;
    Why why = Why::None;
    AimSource aimSource = AimSource::None;
    Tick heldSince = never;   // May lie in the future; see heldFor.
    Tick stuckSince = never;  // Since when it has been Fresh, Waiting or Trapped.
    std::uint32_t restCount = 0, restWake = 8;

    // Its own place at the goal.
    CellIndex goalCell = noCell;
    std::int32_t slot = noSlot;
    CellIndex spotCell = noCell, claimFrom = noCell, claimCell = noCell;
    CellIndex admitMark = noCell;  // The cell that a held member waits to enter.
    std::uint16_t openingRef = 0, admitRef = 0;
    AreaEntry areaEntry = AreaEntry::Unknown;
    std::uint8_t ringRechooses = 0;
    bool ringFlag = false;

    // Signs of life, which decide when the member gives up.
    Tick liveTick = 0, standTick = 0, progressTick = 0, stepTick = 0, windowTick = 0;
    Tick cutValueTick = 0, cutSeenTick = 0;
    Tick stillSince = never, asideTick = never;
    CellIndex nearGoal = noCell, windowGoal = noCell, bestCell = noCell, spotFailCell = noCell;
    std::array<CellIndex, 8> recentCells{noCell, noCell, noCell, noCell, noCell, noCell, noCell, noCell};
    std::int64_t windowPointDist = -1, windowGoalDist = -1;

    // Progress: the lowest costs to the goal so far, each with the field that it was read from.
    std::uint32_t nearDist = kUnreached, lastValue = kUnreached, bestValue = kUnreached,
                  bestEver = kUnreached;
    std::uint32_t bestInSource = kUnreached, detourBest = kUnreached, routeLow = kUnreached,
                  cutValue = kUnreached;
    FieldId valueRoute = noField, bestRoute = noField, routeLowId = noField, cutRoute = noField;
    ValueSource valueSource = ValueSource::None, bestSource = ValueSource::None;
    bool reachedEnd = false, windowMark = false;
    std::uint32_t sinceBest = 0, settleLimit = 0;

    // Rest: a held member skips steps while none of this changes.
    bool restValid = false;
    Fixed restX, restZ, restHealth;
    std::uint64_t restEpoch = 0, restHash = 0;

    // The manoeuvre under way.
    CellIndex offCell = noCell, viaCell = noCell, reservedCell = noCell;
    CellIndex driveMemoCell = noCell, driveMemoFrom = noCell;
    CellIndex shotWalkEnd = noCell, shotCell = noCell, shotFrom = noCell;
    std::vector<CellIndex> steps;
    Fixed pressX = noPress, pressZ;
    std::uint32_t offTries = 0, viaTicks = 0, stepsTicks = 0, pressTicks = 0;
    Tick flowUntil = 0, reservedTick = 0, shotTick = 0;
    ViaKind viaKind = ViaKind::Flow;
    std::uint8_t shotWalks = 0;
    bool viaPass = false, viaTurnSlow = false, viaBrisk = false;
    std::int8_t flowX = 0, flowZ = 0;

    // The course, which the heading of the body follows more calmly.
    Bam courseHeading = 0, courseBase = 0;
    Bam drift = 0;  // The mean bearing of its last few aims.
    std::int32_t turnTotal = 0;
    Tick turnTick = never;

    // What it aims at.
    CellIndex lineBlockCell = noCell, pivotFrom = noCell, pivotCell = noCell;
    CellIndex cornerCell = noCell, cornerExit = noCell, lastCornerCell = noCell, lastCornerExit = noCell;
    CellIndex commitCell = noCell, instrumentCell = noCell;
    bool lineOpen = false, bent = false, uncrossed = false, commitSlides = false;
    Fixed bendX, bendZ;
    std::int16_t ribbonOffset = 0, lastRibbonOffset = 0;
    std::int16_t cornerInX = 0, cornerInZ = 0, cornerOutX = 0, cornerOutZ = 0;
    Tick ribbonTick = 0;
    std::int8_t cornerSide = 0, lastCornerSide = 0, commitSign = 0;
    std::uint8_t commitAxis = 0;

    // Memos. Each is keyed by all that its answer depends on.
    DescentMemo descent;
    CommitMemo gateMemo, cornerMemo;
    LaneTriggerMemo laneTriggerMemo;
    MeetMemo meetMemo;
    PassageMemo passageMemo;
};

constexpr bool isOnItsWay(const Member& member) {
    return member.state == MemberState::Moving || member.state == MemberState::Held ||
           member.state == MemberState::Waiting;
}

// Returns for how many ticks the member has been held, 0 when it is not.
constexpr Tick heldFor(const Member& member, Tick now) {
    return member.heldSince > now ? 0 : now - member.heldSince;
}

}  // namespace vh::sim::nav
