/*
 * Searches a box of cells breadth-first and leaves the step count and predecessor of each reached
 * cell in arrays that stepsTo and wayTo read, so run has to come before them. What groundAt learns
 * about a cell is kept for the life of the object, so bodies and ground must not change between
 * its walks.
 */
#include "sim/navigator/arrival/ring_walk.h"

#include "sim/membership/kinds.h"
#include "sim/navigator/arrival/occupants.h"
#include "sim/navigator/rings/ring_shape.h"

#include <algorithm>
#include <cstddef>

namespace vh::sim::nav {

RingWalk::RingWalk(const Claimant& claimant, std::int64_t reach)
    : walker(claimant),
      label(groupComp(claimant.group, claimant.plane)),
      shots(claimant.world, claimant.group, bodyOf(claimant.plane)),
      box(Inroads::boxOf(claimant.group.ring, claimant.plane)) {
    const Plane& plane = claimant.plane;
    box.include(
        cellsAround(middleOf(claimant.group.ring), reach, bodyOf(plane)).clipped(plane.width, plane.height));
    ground.assign(box.cellCount(), Ground::NotYet);
    steps.assign(box.cellCount(), -1);
    previous.resize(box.cellCount());
}

RingWalk::Ground RingWalk::groundAt(Cell cell) {
    if (!box.contains(cell)) return Ground::Blocked;
    Ground& known = ground[slotIn(box, cell)];
    if (known != Ground::NotYet) return known;
    const Plane& plane = walker.plane;
    // The member's own body and bodies that willStay denies leave the cell open. Without a label
    // the component is not compared.
    const bool isClosed = !plane.fitsAt(cell) || (label != noLabel && plane.labelAt(cell) != label) ||
                          anyOccupant(walker.world, bodyOf(plane).at(cell), [&](std::int32_t id) {
                              return id != walker.unit.id && willStay(walker.world, id);
                          });
    known = isClosed ? Ground::Blocked : shots.fromCell(cell) ? Ground::Firing : Ground::Free;
    return known;
}

bool RingWalk::mayStep(Cell from, Cell to, Firing firing) {
    const Ground ahead = groundAt(to);
    if (ahead == Ground::Blocked) return false;
    const auto isPassed = [&](Cell cell) {
        return firing == Firing::IsPassed ? groundAt(cell) != Ground::Blocked
                                          : groundAt(cell) == Ground::Free;
    };
    // A diagonal step from (4, 4) to (5, 5) also needs (5, 4) and (4, 5). Under EndsTheWay both
    // must be Free, so a firing cell beside the step bars it too.
    if (from.x != to.x && from.z != to.z && !(isPassed({to.x, from.z}) && isPassed({from.x, to.z})))
        return false;
    return firing == Firing::IsPassed || ahead == Ground::Firing || !shots.between(from, to);
}

bool RingWalk::run(Cell start, Firing firing, CellIndex avoid, std::span<const Goal> goals) {
    if (!box.contains(start)) return false;
    const Plane& plane = walker.plane;
    // Each cell with a count stands in the old queue, so this resets them all without a pass over
    // the whole box. A start outside the box returns earlier and leaves the old answers.
    for (const Cell cell : queue) steps[slotIn(box, cell)] = -1;
    queue.assign(1, start);
    steps[slotIn(box, start)] = 0;

    for (std::size_t next = 0; next < queue.size(); ++next) {
        const Cell from = queue[next];
        const std::int32_t taken = steps[slotIn(box, from)];
        if (!goals.empty()) {
            const auto isOpen = [&](const Goal& goal) { return stepsTo(goal.cell) < 0; };
            const auto isMissed = [&](const Goal& goal) { return isOpen(goal) && taken >= goal.limit; };
            const auto isInRange = [&](const Goal& goal) {
                return isOpen(goal) && taken + cellsBetween(from, plane.cellOf(goal.cell)) <= goal.limit;
            };
            // Counts never fall along the queue, so an open goal whose limit is no more than taken
            // is lost, and one lost goal ends the walk. With a limit of 6, a cell at 4 steps and a
            // distance of 3 would need 7 and is not expanded.
            if (std::ranges::none_of(goals, isOpen) || std::ranges::any_of(goals, isMissed)) break;
            if (std::ranges::none_of(goals, isInRange)) continue;
        }
        // A firing cell gets a count but leads no further, except for the start.
        if (firing == Firing::EndsTheWay && from != start && groundAt(from) == Ground::Firing) continue;
        for (const Cell direction : neighbourSteps) {
            const Cell to = from + direction;
            if (!box.contains(to) || steps[slotIn(box, to)] >= 0) continue;
            if (avoid != noCell && bodyOf(plane).overlaps(to, plane.cellOf(avoid))) continue;
            if (!mayStep(from, to, firing)) continue;
            steps[slotIn(box, to)] = taken + 1;
            previous[slotIn(box, to)] = from;
            queue.push_back(to);
        }
    }
    return true;
}

std::int32_t RingWalk::stepsTo(CellIndex cell) const {
    const Cell place = walker.plane.cellOf(cell);
    return box.contains(place) ? steps[slotIn(box, place)] : -1;
}

// Fills the list from its end by following the predecessors: with 3 steps, entry 2 is the cell
// itself. The start and unreached cells give an empty list.
std::vector<CellIndex> RingWalk::wayTo(CellIndex cell) const {
    std::vector<CellIndex> way(at(std::max(stepsTo(cell), 0)));
    Cell on = walker.plane.cellOf(cell);
    for (auto entry = way.rbegin(); entry != way.rend(); ++entry, on = previous[slotIn(box, on)])
        *entry = walker.plane.indexOf(on);
    return way;
}

}  // namespace vh::sim::nav
