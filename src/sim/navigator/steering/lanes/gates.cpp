#include "sim/navigator/steering/lanes/gates.h"

#include "sim/membership/occupancy.h"
#include "sim/navigator/arrival/gate_span.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/bodies/lines.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/ground/soft.h"
#include "sim/navigator/steering/lanes/lanes.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <optional>
#include <utility>

namespace vh::sim::nav {

namespace {

// All in cells, or in steps of the way.
constexpr std::int32_t narrowRoom =
    6;  // A corridor with more room than this beside a footprint is not narrow.
constexpr std::size_t commitReach = 12;  // A member commits when a gate or a corner begins this near.
constexpr std::size_t longestGate =
    24;                                 // A narrow place that goes on so far beyond its throat is a corridor.
constexpr std::size_t cornerSteps = 3;  // A turn counts when the way then keeps its direction for so long.
constexpr std::int32_t queueReach = 6;  // A lane's queue is counted this far before it and to each side.

// What came of the search for a commitment.
enum class Search : std::uint8_t {
    Found,
    NotNow,   // Bodies are in the way, or the field is not ready.
    NotHere,  // The answer stays the same for as long as the member's situation does.
};

// Lanes that lie side by side in the middle of the room that a corridor has.
struct LaneSet {
    std::int32_t count, first, pitch;

    LaneSet(std::int32_t cap, std::int32_t position, Room room, std::int32_t size)
        : count(std::min(cap, room.total() / size + 1)),
          first(position - room.low + (room.total() - (count - 1) * size) / 2),
          pitch(size) {}

    std::int32_t positionOf(std::int32_t lane) const { return first + lane * pitch; }
};

// A search down a member's way for a narrow place.
class NarrowsSearch {
  public:
    explicit NarrowsSearch(RouteProbe& look)
        : probe(look), plane(look.plane), path(look), cap(laneCap(pointOf(look.world, look.member))) {}

    Search gate() {
        const std::optional<std::size_t> throat = findThroat();
        if (!throat) return Search::NotHere;
        const GateSpan span = spanOf(*throat);
        const Cell cell = path[*throat];
        if (span.sign * on(span.axis, probe.cell - cell) >= 0) return Search::NotHere;
        const std::optional<std::uint32_t> value = probe.valueAt(cell);
        if (value && *value < lanelessRange) return Search::NotHere;

        const SoftView soft(probe.world, plane, probe.group);
        if (probe.offRoute || soft.blocks(cell)) return Search::NotNow;
        const Axis beside = across(span.axis);
        const auto freeCells = [&](std::int32_t direction, std::int32_t most) {
            std::int32_t count = 0;
            while (count < most && !soft.blocks(cell + cellOn(beside, direction * (count + 1), 0))) ++count;
            return count;
        };
        const LaneSet lanes(cap, on(beside, cell),
                            {freeCells(-1, span.room.low), freeCells(1, span.room.high)},
                            sizeOn(plane, beside));
        if (lanes.count < 2) return Search::NotNow;
        commit(span, cell, lanes, shortestQueue(span, cell, lanes));
        probe.member.commitSlides = false;
        return Search::Found;
    }

    // The lane that a member takes round a corner is the one that it has in the corridor before it, counted
    // from the inner wall, so that no two ways cross.
    Search corner() {
        const GateSpan before = spanOf(0);
        const std::int32_t size = sizeOn(plane, across(before.axis));
        if (before.sign == 0 || !isNarrow(before) || before.width < 2 * size) return Search::NotHere;
        const std::optional<std::size_t> exit = findTurn(before.axis);
        if (!exit) return Search::NotHere;
        const Cell cell = path[*exit];
        const std::optional<std::uint32_t> value = probe.valueAt(cell);
        if (probe.offRoute || *value < lanelessRange) return Search::NotHere;

        const GateSpan after = spanOf(*exit);
        const LaneSet lanes(cap, on(before.axis, cell), after.room, sizeOn(plane, before.axis));
        const std::int32_t fromInside =
            std::min(lanes.count - 1, (after.sign > 0 ? before.room.high : before.room.low) / size);
        const std::int32_t lane = before.sign > 0 ? fromInside : lanes.count - 1 - fromInside;
        if (lanes.count < 2 || !plane.fitsAt(laneCell(after, cell, lanes, lane))) return Search::NotHere;
        commit(after, cell, lanes, lane);
        probe.member.commitSlides = true;
        return Search::Found;
    }

    std::int32_t stepsSeen() const { return static_cast<std::int32_t>(path.size()); }

  private:
    GateSpan spanOf(std::size_t index) {
        path.extendTo(index + headingSteps + 1);
        return gateSpan(plane, path.cells(), index);
    }

    // True when the crowd cannot use all its lanes there.
    bool isNarrow(const GateSpan& span) const {
        const std::int32_t size = bodyOf(plane).size();
        return span.room.total() <= narrowRoom && span.width < cap * (size + 1) + 1;
    }
    bool isNarrowAt(std::size_t index) { return path.extendTo(index + 1) && isNarrow(spanOf(index)); }

    // Returns the narrowest step of a narrow stretch that begins ahead, is longer than one step, and ends.
    std::optional<std::size_t> findThroat() {
        std::size_t entry = 0;
        while (entry <= commitReach && !isNarrowAt(entry)) ++entry;
        if (entry == 0 || entry > commitReach) return std::nullopt;
        std::size_t throat = entry, next = entry + 1;
        for (; isNarrowAt(next); ++next) {
            if (spanOf(next).width < spanOf(throat).width) throat = next;
            if (next >= throat + longestGate) return std::nullopt;
        }
        return next < path.size() && next > entry + 1 ? std::optional(throat) : std::nullopt;
    }

    // Returns the step at which the way has turned off the axis into a narrow corridor for good.
    std::optional<std::size_t> findTurn(Axis axis) {
        for (std::size_t turn = 1;
             turn <= commitReach && path.extendTo(turn + cornerSteps + headingSteps + 1); ++turn) {
            const std::int32_t sign = spanOf(turn).sign;
            bool holds = sign != 0;
            for (std::size_t index = turn; holds && index <= turn + cornerSteps; ++index) {
                const GateSpan span = spanOf(index);
                holds = span.axis != axis && span.sign == sign && isNarrow(span);
            }
            if (holds) return turn + cornerSteps;
        }
        return std::nullopt;
    }

    static Cell laneCell(const GateSpan& span, Cell cell, const LaneSet& lanes, std::int32_t lane) {
        return cellOn(span.axis, on(span.axis, cell), lanes.positionOf(lane));
    }

    // Returns how many cells before the lane are taken by the owner's other units.
    std::int32_t queueBefore(const GateSpan& span, Cell lane) const {
        Box box;
        box.include(lane + cellOn(span.axis, -span.sign, -queueReach));
        box.include(lane + cellOn(span.axis, -span.sign * queueReach, queueReach));
        std::int32_t count = 0;
        forCells(box.clipped(plane.width, plane.height), [&](Cell cell) {
            const std::int32_t id = occAt(probe.world, plane.indexOf(cell));
            const Unit* const other = id != 0 && id != probe.unit.id ? probe.world.unit(id) : nullptr;
            if (other && other->owner == probe.unit.owner && other->type->maxVelocity > Fixed()) ++count;
        });
        return count;
    }

    std::int32_t shortestQueue(const GateSpan& span, Cell throat, const LaneSet& lanes) const {
        const auto rankOf = [&](std::int32_t lane) {
            return std::pair(queueBefore(span, laneCell(span, throat, lanes, lane)),
                             std::abs(lanes.positionOf(lane) - on(across(span.axis), probe.cell)));
        };
        std::pair best{rankOf(0), 0};
        for (std::int32_t lane = 1; lane < lanes.count; ++lane) best = std::min(best, {rankOf(lane), lane});
        return best.second;
    }

    void commit(const GateSpan& span, Cell cell, const LaneSet& lanes, std::int32_t lane) {
        Member& member = probe.member;
        member.commitCell = plane.indexOf(laneCell(span, cell, lanes, lane));
        member.commitAxis = static_cast<std::uint8_t>(span.axis);
        member.commitSign = static_cast<std::int8_t>(span.sign);
    }

    RouteProbe& probe;
    const Plane& plane;
    RoutePath path;
    const std::int32_t cap;
};

// A member asks in every tick and changes its cell in every tenth, so it remembers where it found nothing.
bool tryCommit(RouteProbe& probe, CommitMemo& memo, Search (NarrowsSearch::*search)()) {
    const RouteSituation situation = probe.situation();
    static_assert(narrowRoom < widestLanePassage);
    if (waysStillHold(probe.plane, memo.situation.planeVersion, memo.situation.cell, memo.steps))
        memo.situation.planeVersion = situation.planeVersion;
    if (memo.situation == situation) return false;
    NarrowsSearch narrows(probe);
    const Search result = (narrows.*search)();
    if (result == Search::NotHere && probe.field.complete) memo = {situation, narrows.stepsSeen()};
    return result == Search::Found;
}

bool isInCorridor(const Plane& plane, Cell cell, Axis along) {
    return roomOn(plane, cell, across(along)).total() <= narrowRoom;
}

void commitAhead(RouteProbe& probe) {
    if (tryCommit(probe, probe.member.gateMemo, &NarrowsSearch::gate) || probe.offRoute) return;
    if (isInCorridor(probe.plane, probe.cell, Axis::X) || isInCorridor(probe.plane, probe.cell, Axis::Z))
        tryCommit(probe, probe.member.cornerMemo, &NarrowsSearch::corner);
}

// True while the way goes on along a narrow corridor in this direction.
bool corridorGoesOn(RouteProbe& probe, Axis axis, std::int32_t sign) {
    const std::uint32_t value = probe.field.cellAt(probe.cell);
    if (value == unreached || value < lanelessRange || !isInCorridor(probe.plane, probe.cell, axis))
        return false;
    RoutePath path(probe);
    return path.extendTo(2) && !probe.offRoute && on(axis, path[1] - probe.cell) == sign;
}

// Returns the cell that the member is committed to from now on. A gate's ends at its throat. A corner's moves
// on ahead of the member for as long as the corridor lasts.
CellIndex heldCommitment(RouteProbe& probe) {
    const Member& member = probe.member;
    if (!probe.plane.fitsAt(member.commitCell)) return noCell;
    const auto axis = static_cast<Axis>(member.commitAxis);
    const Cell held = probe.plane.cellOf(member.commitCell);
    if (member.commitSign * on(axis, probe.cell - held) < 0) return member.commitCell;
    if (!member.commitSlides || !corridorGoesOn(probe, axis, member.commitSign)) return noCell;
    const Cell next = cellOn(axis, on(axis, probe.cell) + member.commitSign * std::int32_t{cornerSteps},
                             on(across(axis), held));
    return probe.plane.fitsAt(next) ? probe.plane.indexOf(next) : noCell;
}

}  // namespace

CellIndex gateAim(RouteProbe& probe) {
    Member& member = probe.member;
    if (member.commitCell != noCell) {
        member.commitCell = heldCommitment(probe);
    } else {
        commitAhead(probe);
    }
    return member.commitCell != noCell &&
                   sweep(probe.plane, probe.unit, probe.plane.cellOf(member.commitCell))
               ? member.commitCell
               : noCell;
}

}  // namespace vh::sim::nav
