/*
 * Keeps members side by side where walls are near. One part looks down a member's descent for
 * walls, and another measures the passage round the member and aims it straight at the far end.
 * The rest tells whether a unit stands in front of a factory of its owner, and lets two mates swap
 * goal cells when that shortens their ways. The wall search keeps its answer in the member until
 * the route situation changes, and the factory list stays in the navigator until the static epoch
 * moves on.
 */
#include "sim/navigator/steering/lanes/lanes.h"

#include "sim/membership/occupancy.h"
#include "sim/navigator/arrival/gate_span.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/bodies/lines.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/ground/proximity.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <optional>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::int32_t widestPassage = 30;   // Cells of room beside a footprint.
constexpr std::int32_t longestPassage = 25;  // Steps between the open ground at its two ends.
constexpr std::int32_t largestIsland = 32;   // Cells.

constexpr std::int32_t exitLaneLength = 60;  // Map units beyond the factory's edge.

constexpr std::int32_t uncrossCells = 16;  // Members trade places only with mates this near.

// Tests the room along both axes first, then looks for a wall right beside the cell, which catches
// a lone wall with wide room round it.
bool isNearWall(const World& world, const Plane& plane, Cell cell) {
    return roomOn(plane, cell, Axis::X).total() <= widestPassage ||
           roomOn(plane, cell, Axis::Z).total() <= widestPassage ||
           std::ranges::any_of(neighbourSteps,
                               [&](Cell direction) { return wallOrigin(world, plane, cell + direction); });
}

// The ground round a member that may stand in a passage.
class Passage {
  public:
    // With a lane cap of 3 and a body of size 2, `needed` is 3 * (2 + 1) + 1 = 10 cells. Room is
    // counted beside the footprint, so room 7 gives 7 + 2 = 9 and is narrow, while room 8 gives 10
    // and is not.
    explicit Passage(const RouteProbe& probe)
        : plane(probe.plane),
          here(probe.cell),
          needed(laneCap(pointOf(probe.world, probe.member)) * (bodyOf(probe.plane).size() + 1) + 1) {}

    // Returns the axis along which the passage runs, when it is one with room for two abreast between two
    // walls that cannot simply be gone round.
    std::optional<Axis> axis() const {
        const bool alongX = isNarrow(here, Axis::X), alongZ = isNarrow(here, Axis::Z);
        // Narrow both ways is a pocket and narrow neither way is open ground. Neither has one
        // direction to keep to.
        if (alongX == alongZ) return std::nullopt;
        const Axis along = alongX ? Axis::X : Axis::Z, beside = across(along);
        const Room room = roomOn(plane, here, beside);
        // With less spare room than one more footprint the members must go in single file, so
        // there is no lane to keep.
        if (room.total() < sizeOn(plane, beside)) return std::nullopt;
        // The offsets passed on are the first ones at which the footprint no longer fits on either
        // side. With room 7 and size 2, a wall counts as an island when it measures under 9 cells
        // both in depth and in length.
        const std::int32_t reach = std::min(room.total() + sizeOn(plane, beside), largestIsland);
        if (isIsland(along, -room.low - 1, reach) || isIsland(along, room.high + 1, reach))
            return std::nullopt;
        return along;
    }

    // Returns the number of steps straight on to the first cell that is not narrow.
    std::optional<std::int32_t> stepsOut(Axis along, std::int32_t direction) const {
        for (std::int32_t steps = 1; steps < longestPassage; ++steps) {
            const Cell cell = here + cellOn(along, direction * steps, 0);
            // A blocked cell before the passage widens means a dead end or a bend, so there is no
            // way straight out.
            if (!plane.fitsAt(cell)) break;
            if (!isNarrow(cell, along)) return steps;
        }
        return std::nullopt;
    }

  private:
    bool isNarrow(Cell cell, Axis along) const {
        const std::int32_t room = roomOn(plane, cell, across(along)).total();
        return room <= widestPassage && room + sizeOn(plane, across(along)) < needed;
    }

    // Returns the number of closed cells from `from` on, or `most` when there are that many.
    std::int32_t closedRun(Cell from, Cell direction, std::int32_t most) const {
        // Closed means that the footprint does not fit there, so walls measure larger for a larger
        // body. The cap keeps the walk short along long walls.
        std::int32_t count = 0;
        while (count < most && !plane.fitsAt(from + direction * count)) ++count;
        return count;
    }

    // True when the wall at this offset is both thinner and shorter than `reach`.
    bool isIsland(Axis along, std::int32_t offset, std::int32_t reach) const {
        // The run backwards starts one cell behind `wall`, so that this cell is not counted twice
        // in the length.
        const Cell wall = here + cellOn(along, 0, offset), ahead = cellOn(along, 1, 0);
        return closedRun(wall, cellOn(along, 0, offset < 0 ? -1 : 1), reach) < reach &&
               closedRun(wall, ahead, reach) + closedRun(wall - ahead, ahead * -1, reach) < reach;
    }

    const Plane& plane;
    const Cell here;
    const std::int32_t needed;  // All lanes, with a free cell between them and at each wall.
};

void listExitLanes(World& world) {
    Navigator& nav = *world.navigator;
    // The list is stamped with the epoch that it is built from, which inExitLane compares. Depth
    // is measured from the factory's centre towards greater z, hence half the footprint plus the
    // lane's length.
    nav.arrival.exitLanesEpoch = nav.ground.staticEpoch;
    nav.arrival.exitLanes.clear();
    syncUnitLists(world);
    for (const std::int32_t id : world.roster.immobileIds) {
        const Unit* const unit = world.unit(id);
        if (!unit || !unit->alive() || !unit->type->builder) continue;
        nav.arrival.exitLanes.push_back({id, unit->x.floorInt(), unit->z.floorInt(),
                                         unit->type->footprintX * cellSize / 2,
                                         unit->type->footprintZ * cellSize / 2 + exitLaneLength});
    }
}

// Returns, ascending, the ids of all bodies near the unit.
std::vector<std::int32_t> neighboursOf(const World& world, const Unit& unit) {
    const std::int32_t width = world.terrain.mapWidth;
    std::vector<std::int32_t> ids;
    forCells(boxAround(cellAt(unit.x, unit.z), uncrossCells).clipped(width, world.terrain.mapHeight),
             [&](Cell cell) {
                 if (const std::int32_t id = occAt(world, indexOf(cell, width))) ids.push_back(id);
             });
    // A body that covers several cells is found once for each of them. Sorting brings the copies
    // together for unique, and gives an order that does not depend on where the bodies stand.
    std::ranges::sort(ids);
    ids.erase(std::ranges::unique(ids).begin(), ids.end());
    return ids;
}

}  // namespace

bool laneTrigger(RouteProbe& probe) {
    LaneTriggerMemo& memo = probe.member.laneTriggerMemo;
    const RouteSituation situation = probe.situation();
    if (memo.key == situation) return memo.hit;
    const Plane& plane = probe.plane;
    CellIndex cell = situation.cell;
    descentAt(probe.member, plane, probe.field, cell);
    // Stored before the walk, so that a route without walls is remembered as well and not walked
    // again for the same situation.
    memo = {situation, false};
    for (std::int32_t step = 1; step <= DescentMemo::maxSteps && cell != noCell && !memo.hit; ++step) {
        memo.hit = isNearWall(probe.world, plane, plane.cellOf(cell));
        cell = descentStep(probe.member, plane, probe.field, step, cell);
    }
    return memo.hit;
}

CellIndex passageLane(RouteProbe& probe) {
    const std::optional<std::uint32_t> value = probe.valueAt(probe.cell);
    if (!value || *value < lanelessRange) return noCell;
    const Passage passage(probe);
    const std::optional<Axis> axis = passage.axis();
    if (!axis) return noCell;
    RoutePath path(probe);
    // The sign is the direction of the next step along the passage. It is 0 when the way steps
    // straight across or leaves the route, and then there is no end to aim at.
    const std::int32_t sign = path.extendTo(2) && !probe.offRoute ? on(*axis, path[1] - probe.cell) : 0;
    if (sign == 0) return noCell;

    const std::optional<std::int32_t> ahead = passage.stepsOut(*axis, sign),
                                      behind = passage.stepsOut(*axis, -sign);
    // Both ends must open within the limit together: 10 steps ahead and 15 behind pass, 10 and 16
    // do not.
    if (!ahead || !behind || *ahead + *behind > longestPassage) return noCell;
    const Cell forward = cellOn(*axis, sign, 0), exit = probe.cell + forward * *ahead;
    const std::optional<std::uint32_t> atExit = probe.valueAt(exit),
                                       atEntry = probe.valueAt(probe.cell - forward * *behind);
    // Field values fall towards the goal, so the exit must be lower than the entry. Otherwise the
    // route does not lead through the passage, and running straight on would take the member away
    // from it.
    if (!atExit || !atEntry || *atExit >= *atEntry) return noCell;
    // A lane that ends at a wall would only trap the member there.
    for (std::int32_t beyond = 1; beyond <= sizeOn(probe.plane, *axis); ++beyond)
        if (!probe.plane.fitsAt(exit + forward * beyond)) return noCell;
    return sweep(probe.plane, probe.unit, exit) ? probe.plane.indexOf(exit) : noCell;
}

bool inExitLane(World& world, const Unit& unit, std::int32_t margin) {
    const Navigator& nav = *world.navigator;
    if (nav.arrival.exitLanesEpoch != nav.ground.staticEpoch) listExitLanes(world);
    return std::ranges::any_of(nav.arrival.exitLanes, [&](const ExitLane& lane) {
        const Vec offset = positionOf(unit) - Vec{lane.x, lane.z};
        // The margin widens the lane at its sides and its far end, but not behind the factory's
        // centre.
        if (std::abs(offset.x) > lane.halfWidth + margin || offset.z < 0 || offset.z > lane.depth + margin)
            return false;
        // The list is not rebuilt when a factory dies or changes hands, so life and owner are
        // looked up afresh here.
        const Unit* const factory = world.unit(lane.unit);
        return factory && factory->alive() && factory->owner == unit.owner;
    });
}

// The member must already hold a goal cell, since its place is read before anything else.
void laneUncross(World& world, const Unit& unit, Member& member) {
    const auto placeOf = [&](const Member& holder) {
        return bodyOf(holder).centreAt(cellOf(holder.goalCell, world.terrain.mapWidth));
    };
    const Vec here = positionOf(unit), place = placeOf(member);
    Member* best = nullptr;
    // A swap has to save more than one cell of driving. This also rules out the member itself, for
    // which the saving is 0.
    std::int64_t mostSaved = cellSize;
    const auto consider = [&](const Unit& mate, Member& other) {
        const Vec there = positionOf(mate);
        if (other.groupId != member.groupId || other.point != member.point || other.slot < 0 ||
            other.state == MemberState::Done ||
            std::max(std::abs(there.x - here.x), std::abs(there.z - here.z)) > uncrossCells * cellSize)
            return;
        // Compares the two ways as they are with the two after a swap. From (0,0) to (30,40) and
        // from (30,0) to (0,40) is 50 + 50, swapped it is 40 + 40, so 20 is saved. Swapping back
        // would lose the same 20, so two mates do not trade to and fro on the spot.
        const std::int64_t saved = lengthOf(place - here) + lengthOf(placeOf(other) - there) -
                                   lengthOf(placeOf(other) - here) - lengthOf(place - there);
        if (saved <= mostSaved) return;
        mostSaved = saved;
        best = &other;
    };
    const std::vector<std::int32_t>& crowd = pointOf(world, member).memberIds;
    // Walks whichever is smaller, the point's member list or the cells of the box round the unit.
    // Both go through the same filter.
    if (crowd.size() <= boxAround({}, uncrossCells).cellCount()) {
        forMembers(world, crowd, consider);
    } else {
        forMembers(world, neighboursOf(world, unit), consider);
    }
    if (best) exchangePlaces(world, member, *best);
}

}  // namespace vh::sim::nav
