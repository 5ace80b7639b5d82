/*
 * Gives members of a crowd the free cells nearest to where they belong, under a work limit shared
 * by a whole tick. A request searches at once while the budget lasts; otherwise the member's id
 * joins its point's queue and the point's key joins an ordered set. The hand-out finds waiting
 * points through that set, serves their queues in turn and leaves a cursor for the next tick. It
 * has to run before a tick's other requests, since it sets the mark from which their work is
 * counted.
 */
#include "sim/navigator/arrival/formation_cells.h"

#include "sim/membership/kinds.h"
#include "sim/navigator/arrival/places.h"
#include "sim/navigator/ground/planes.h"

#include <algorithm>
#include <cstddef>
#include <cstdlib>
#include <limits>
#include <optional>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::int32_t lastSearchRing = 48;  // A member whose wish is farther off settles against the crowd.
constexpr std::size_t cellsPerTurn = 32;     // The most that one point hands out in a layout or in a tick.

// Calls visit(cell) for the border of the square that reaches `ring` cells from the middle.
template <class Visit>
void forSquareRing(Cell middle, std::int32_t ring, Visit&& visit) {
    // The top and bottom rows are walked cell by cell, those between only at their two ends, so
    // ring 2 visits 5 + 5 + 3 * 2 = 16 cells. Ring 0 falls under the first case, which keeps its
    // stride from being 0.
    for (std::int32_t dz = -ring; dz <= ring; ++dz) {
        const std::int32_t stride = std::abs(dz) == ring ? 1 : 2 * ring;
        for (std::int32_t dx = -ring; dx <= ring; dx += stride) visit(middle + Cell{dx, dz});
    }
}

bool hasBudget(const Navigator& nav) {
    // The counter runs on from tick to tick, so only its growth counts. The test comes before a
    // search, so the last search may overshoot the budget.
    return nav.work.formationWork - nav.arrival.workAtTickStart < budget::formations;
}

// Returns where the member belongs: on its slot of the layout, else where it stood in the crowd.
Vec wantedPlace(const Point& point, const Unit& unit) {
    if (const LayoutSlot* const slot = layoutSlotOf(point, unit.id)) return {slot->x, slot->z};
    // At a scale of 1/2, a unit 100 to the right of the crowd's centre wishes to stand 50 to the
    // right of the goal.
    return goalOf(point.key) +
           (positionOf(unit) - Vec{point.centreX, point.centreZ}) * point.scaleNum / point.scaleDen;
}

bool place(World& world, const Point& point, const Unit& unit, Member& member) {
    const Group& group = world.navigator->core.groups[member.groupId];
    const Plane& ground = plane(world, group.plane);
    const CellIndex cell =
        formationCell(world, ground, groupComp(group, ground), point, wantedPlace(point, unit));
    if (cell != noCell) takeFormation(world, unit, member, cell);
    return cell != noCell;
}

void enqueue(Navigator& nav, Point& point, Member& member) {
    member.slot = slotQueued;
    point.pendingIds.push_back(member.unit);
    // The point must stay in this set while its queue holds anyone, or the hand-out would not find
    // it.
    nav.arrival.pendingCommands.insert(point.key);
}

// One point's share in the hand-out of a tick.
struct Turn {
    Point* point;
    std::size_t next = 0, served = 0;

    bool isOver() const { return served == cellsPerTurn || next == point->pendingIds.size(); }

    // Returns false when all who were left in the queue have gone elsewhere meanwhile.
    bool serveOne(World& world) {
        while (next < point->pendingIds.size()) {
            const std::int32_t id = point->pendingIds[next++];
            Member* const member = world.navigator->core.members.find(id);
            // A queued member may meanwhile be gone, have another command or have left the queued
            // state; its id is used up without a search.
            if (!member || member->commandKey != point->key || member->slot != slotQueued) continue;
            const Unit* const unit = world.unit(id);
            member->slot = noSlot;
            if (!unit || !unit->type) continue;
            if (!place(world, *point, *unit, *member)) member->slot = slotNotFound;
            // A failed search counts too, since it has cost work.
            ++served;
            return true;
        }
        return false;
    }
};

// Returns the points with a queue, from the cursor once round.
std::vector<Turn> turnsOf(Navigator& nav) {
    std::vector<Turn> turns;
    for (const CommandKey& key : nav.arrival.pendingCommands) turns.push_back({nav.core.points.find(key)});
    // The points come in ascending order of key, as the binary search needs. With keys 1, 3, 5 and
    // the cursor at 3 the order becomes 3, 5, 1; if 3 has gone, it starts at 5.
    if (const auto& cursor = nav.arrival.handOutCursor)
        std::ranges::rotate(turns, std::ranges::lower_bound(
                                       turns, *cursor, {}, [](const Turn& turn) { return turn.point->key; }));
    return turns;
}

}  // namespace

CellIndex formationCell(World& world, const Plane& plane, std::int32_t label, const Point& point,
                        Vec wanted) {
    const Footprint body = bodyOf(plane);
    const Vec goal = goalOf(point.key), wish = wanted - goal;
    std::uint64_t& work = world.navigator->work.formationWork;

    // The rings that cannot reach the disc are skipped, but paid for all the same.
    const std::int64_t outside =
        std::max(std::abs(wish.x), std::abs(wish.z)) - point.spread - cellSize * 3 / 2;
    // A wish too far out gives 49 here, so the loop below does not run and the result is noCell.
    const auto firstRing =
        static_cast<std::int32_t>(std::clamp<std::int64_t>(outside / cellSize, 0, lastSearchRing + 1));
    // The skipped rings form a square of this side: before ring 3 lie 5 * 5 = 25 cells.
    if (firstRing > 0) work += at(square(2 * firstRing - 1));

    const std::int64_t farthest = lengthOf(wish) + point.spread + 1;
    std::pair best{std::numeric_limits<std::int64_t>::max(), noCell};
    for (std::int32_t ring = firstRing; ring <= lastSearchRing; ++ring) {
        forSquareRing(body.cellAt(wanted), ring, [&](Cell cell) {
            const Vec centre = body.centreAt(cell);
            // Equal distances are settled by the lower index, so the result does not hang on the
            // order of visits.
            const std::pair rank{lengthSq(centre - wanted), plane.indexOf(cell)};
            if (rank < best && lengthSq(centre - goal) <= square(point.spread) &&
                liesIn(plane, label, cell) && !point.claimedCells.meets(body.at(cell)))
                best = rank;
        });
        work += at(std::max(8 * ring, 1));
        // Later rings hold no centre nearer than ring * cellSize, so a best below that is final.
        // Past `farthest` no cell can lie in the disc.
        if (best.first < square(ring * cellSize) || ring * cellSize > farthest) break;
    }
    return best.second;
}

void takeFormation(World& world, const Unit& unit, Member& member, CellIndex cell) {
    holdPlace(world, unit, member, 0, cell);
}

const LayoutSlot* layoutSlotOf(const Point& point, std::int32_t unit) {
    const auto found = std::ranges::lower_bound(point.layout, unit, {}, &LayoutSlot::unitId);
    return found != point.layout.end() && found->unitId == unit ? &*found : nullptr;
}

void placeOrQueue(World& world, Point& point, std::span<const std::int32_t> units) {
    Navigator& nav = *world.navigator;
    std::size_t tried = 0;
    forMembers(world, units, [&](const Unit& unit, Member& member) {
        // The first member is tried even when the budget is spent, so a call with members makes at
        // least one attempt.
        if (tried > 0 && (tried == cellsPerTurn || !hasBudget(nav))) return enqueue(nav, point, member);
        place(world, point, unit, member);
        ++tried;
    });
}

void placeWithinBudget(World& world, Point& point, Member& member) {
    if (!hasBudget(*world.navigator)) return enqueue(*world.navigator, point, member);
    if (!place(world, point, *world.unit(member.unit), member)) member.slot = slotNotFound;
}

void serveHandOut(World& world) {
    Navigator& nav = *world.navigator;
    Arrival& arrival = nav.arrival;
    if (std::exchange(arrival.handOutTick, world.clock.tick) == world.clock.tick) return;
    arrival.workAtTickStart = nav.work.formationWork;

    std::vector<Turn> turns = turnsOf(nav);
    const Point* lastServed = nullptr;
    // Each pass serves at most one member per point, so a long queue cannot use up the budget
    // before the others have had a turn.
    while (hasBudget(nav) && !std::ranges::all_of(turns, &Turn::isOver))
        for (Turn& turn : turns)
            if (!turn.isOver() && hasBudget(nav) && turn.serveOne(world)) lastServed = turn.point;

    for (const Turn& turn : turns) {
        std::vector<std::int32_t>& queue = turn.point->pendingIds;
        // Stale ids go as well as served ones; the rest keep their order.
        queue.erase(queue.begin(), queue.begin() + static_cast<std::ptrdiff_t>(turn.next));
        if (queue.empty()) arrival.pendingCommands.erase(turn.point->key);
    }
    // This comes after the erasures, so the cursor names a point that still waits. After the last
    // key it is empty, and the next tick begins at the first.
    const auto next =
        lastServed ? arrival.pendingCommands.upper_bound(lastServed->key) : arrival.pendingCommands.end();
    arrival.handOutCursor = next != arrival.pendingCommands.end() ? std::optional(*next) : std::nullopt;
}

}  // namespace vh::sim::nav
