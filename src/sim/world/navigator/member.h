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

// Where a member drives on to while it crosses a cell, for it looks round only now and then.
struct KeptAim {
    CellIndex from = noCell;      // The cell that it crosses.
    CellIndex waypoint = noCell;  // The cell to which a manoeuvre leads it, if any does.
    Position at;
    Fixed pace;  // How fast it drives at most.
    Tick until = 0;
    bool onRoute = false;                                 // Its group had a field.
    bool steers = false, passing = false, brisk = false;  // As in an Aim.
};

// One navigated unit. Thousands of them step in every tick, and the tick waits for each line of memory that
// they touch. So the first line holds what the passes over all members read, the next two what a member reads
// that drives on within its cell or waits in a queue, and the four behind them what nearly every full step
// does. What only a manoeuvre or a mishap needs comes after those, and the long memos last.
//
// Registration sets the clocks that begin at 0 here to the present tick.
struct alignas(64) Member {
    // Who it is, how it is, and whether it still carries out the order for which it was registered.
    std::int32_t unit = 0;
    std::int32_t groupId = 0;
    std::uint64_t orderKey = 0;  // When the unit's key differs from this, it has another order.
    PointId point = 0;
    MissionKind missionKind = MissionKind::None;
    MemberState state = MemberState::Fresh;
    Why why = Why::None;
    AimSource aimSource = AimSource::None;
    Tick registerTick = 0;
    Tick stepTick = 0;              // When it last took a step.
    Tick heldSince = never;         // May lie in the future; see heldFor.
    Tick stuckSince = never;        // Since when it has been Fresh, Waiting or Trapped.
    Tick liveTick = 0;              // Its last sign of life, or that of somebody for whom it waits.
    Tick standTick = 0;             // Gives up by this clock, which it takes over from those as well.
    CellIndex targetCell = noCell;  // Where the order leads.
    CellIndex goalCell = noCell;    // Its own place there, or the same cell.
    std::int32_t slot = noSlot;     // Which of the places that is.
    bool cutOff = false;            // The goal cannot be reached, so it goes as near as it can.
    bool alone = false;             // It has a group of its own.
    bool restValid = false;         // The fields from `restX` on tell how things were in its last step.
    bool reachedEnd = false;        // It has been where its field has the value 0.

    // What it is doing. A manoeuvre goes before the field.
    std::vector<CellIndex> steps;  // The cells that it walks one by one.
    CellIndex viaCell = noCell;    // The neighbouring cell through which it goes round somebody.
    Fixed pressX = noPress;        // Where it edges into reach, with pressZ.
    CellIndex spotCell = noCell;   // The cell from which the line to its goal was last tested.
    KeptAim kept;
    std::uint32_t restCount = 0;  // For how many steps in a row it has been held.
    std::uint32_t restWake = 8;   // The `restCount` at which it next looks for a detour.

    // Its course, which the heading of the body follows more calmly.
    Bam courseHeading = 0;  // The heading that its last step left. After another's turn the course is void.
    Bam courseBase = 0;     // The course itself.
    Bam drift = 0;          // The mean bearing of its last few aims.
    std::uint16_t admitRef = 0;  // The passage before which it waits for its turn.
    std::int32_t turnTotal = 0;  // How much further the course turned than the body, in `turnTick`.
    Tick turnTick = never;
    CellIndex reservedCell = noCell;  // The cell that it has reserved, because it has waited longest.
    Tick progressTick = 0;            // When it last got nearer to its goal.
    Tick windowTick = 0;              // When the present window began, in which it has to get nearer.
    Tick flowUntil = 0;               // Until then it keeps to the side `flowX`, `flowZ`.
    // While it is held: how it was in its last step, and the bodies round it.
    Fixed restX, restZ, restHealth;
    std::uint64_t restHash = 0;

    // What else a full step reads.
    CellIndex offCell = noCell;    // The cell to which it slides back onto its plane.
    CellIndex claimFrom = noCell;  // The cell from which it last claimed one ahead.
    std::uint16_t openingRef = 0;  // The passage into which it has been let, with its side.
    bool lineOpen = false;         // Nothing but other units is on the line to its goal.
    bool bent = false;             // It goes there by way of bendX and bendZ.

    // Its progress: the lowest costs to the goal so far, each with the field that it was read from.
    AreaEntry areaEntry = AreaEntry::Unknown;  // How far it is into an arrival area with a narrow entrance.
    ValueSource valueSource = ValueSource::None, bestSource = ValueSource::None;
    FieldId valueRoute = noField, bestRoute = noField, routeLowId = noField;
    std::uint32_t lastValue = unreached;     // The lowest on the present scale.
    std::uint32_t bestValue = unreached;     // The lowest that counts as a sign of life.
    std::uint32_t bestEver = unreached;      // The lowest under this order.
    std::uint32_t bestInSource = unreached;  // The lowest since the scale last changed.
    std::uint32_t routeLow = unreached;      // The lowest in the field `routeLowId`.
    std::uint32_t nearDist = unreached;      // The shortest straight way to `nearGoal`, in map units.
    CellIndex nearGoal = noCell;
    Tick stillSince = never;  // Since when none of its windows has brought it nearer.
    Tick asideTick = never;   // When another last made way for it.
    Tick reseedTick = 0;      // When a follower last looked where its target is.

    // The lanes that it keeps to.
    std::int16_t ribbonOffset = 0;      // How far out of the bend ahead it drives, in cells.
    bool uncrossed = false;             // It has seen to it that its way crosses no mate's.
    CellIndex cornerCell = noCell;      // Where the bend begins that it is taking.
    CellIndex lastCornerCell = noCell;  // The same of the bend before.
    CellIndex commitCell = noCell;      // The cell of a gate or corner to which it has committed itself.
    CellIndex instrumentCell = noCell;  // Where it last looked for gates and bends.
    CellIndex admitMark = noCell;       // The cell that it could not enter when it was last held.
    std::array<CellIndex, 8> recentCells{noCell, noCell, noCell, noCell, noCell, noCell, noCell, noCell};
    DescentMemo descent;

    // The manoeuvre under way.
    ViaKind viaKind = ViaKind::Flow;
    bool viaPass = false;      // It keeps right for oncoming traffic.
    bool viaTurnSlow = false;  // It takes the way to the via cell for its course.
    bool viaBrisk = false;     // It does not slow down for it.
    std::uint32_t viaTicks = 0, stepsTicks = 0, pressTicks = 0;  // For how long each has lasted.
    std::uint32_t offTries = 0;  // How often it has tried to get to `offCell`.
    Fixed pressZ;
    CellIndex driveMemoCell = noCell, driveMemoFrom = noCell;  // The last flow. It does not flow back.
    std::int8_t flowX = 0, flowZ = 0;                          // To which side it keeps.

    // Who sent it, for all that is settled among the members of one command.
    CommandKey commandKey;
    std::uint32_t partKey = 0;  // Tells apart the orders that went to one point.
    std::int32_t footprintX = 1, footprintZ = 1, footprintArea = 1;  // Cells.

    // Living without a way.
    CellIndex originCell = noCell;                    // The cell that a member which is cut off cannot reach.
    Tick cutOffTick = 0;                              // Since when it has been cut off.
    std::uint64_t cutOffEpoch = 0, trappedEpoch = 0;  // The state of the map for which that is known.
    std::uint32_t cutValue = unreached;  // While cut off, the lowest cost in the field `cutRoute`,
    FieldId cutRoute = noField;
    Tick cutValueTick = 0;  // when that was reached,
    Tick cutSeenTick = 0;   // and when it was last looked at. The time without a field does not count.

    // Its windows, at the end of each of which it may settle short of its goal.
    std::int64_t windowPointDist = -1;  // How far it was from the command's target at the start of this one,
    std::int64_t windowGoalDist = -1;   // and from its own place,
    CellIndex windowGoal = noCell;      // which was this.
    CellIndex bestCell = noCell;        // Where it had its `bestValue`.
    bool windowMark = false;            // It was in its crowd when the last window ended.
    std::uint8_t ringRechooses = 0;     // How often it has looked for a better place.

    // Being held. Its remedies come one after the other, and it skips steps while nothing changes.
    std::uint32_t sinceBest = 0;           // How many detours it has tried without a new `bestEver`.
    std::uint32_t detourBest = unreached;  // Its `bestEver` at the last detour.
    Tick reservedTick = 0;                 // When it last wanted its reserved cell.
    CellIndex claimCell = noCell;          // The narrow cell ahead that it has claimed.

    // An attacker's search for a place from which it can fire.
    bool ringFlag = false;            // It has pressed in at a ring with places that see nothing.
    std::uint8_t shotWalks = 0;       // How often it has walked out of a gap that it blocked.
    CellIndex spotFailCell = noCell;  // From here it found no way to its place in the ring.
    CellIndex shotCell = noCell;      // Where it last looked for such a walk,
    Tick shotTick = 0;                // and when.
    CellIndex shotFrom = noCell, shotWalkEnd = noCell;  // The start and the end of the last walk.

    // The rest of its lanes.
    CellIndex lineBlockCell = noCell;  // What closed the line to its goal when it was last tested.
    CellIndex pivotFrom = noCell, pivotCell = noCell;  // From the one it aims at the other, beside the bend.
    CellIndex cornerExit = noCell, lastCornerExit = noCell;  // Where a bend ends.
    std::int16_t cornerInX = 0, cornerInZ = 0, cornerOutX = 0,
                 cornerOutZ = 0;                     // The ways into and out of it.
    std::int16_t lastRibbonOffset = 0;               // Its ribbon in the bend before.
    std::int8_t cornerSide = 0, lastCornerSide = 0;  // To which side a bend turns.
    Tick ribbonTick = 0;                             // When it was given its ribbon.
    bool commitSlides = false;                       // The commitment moves on with it along a wall.
    std::int8_t commitSign = 0;                      // In which direction of the axis it passes the gate.
    std::uint8_t commitAxis = 0;                     // Along which axis.
    Fixed bendX, bendZ;  // The point by which it goes round an attack ring that is not its own.

    // Memos. Each is keyed by all that its answer depends on.
    LaneTriggerMemo laneTriggerMemo;
    CommitMemo gateMemo, cornerMemo;
    PassageMemo passageMemo;
    MeetMemo meetMemo;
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
