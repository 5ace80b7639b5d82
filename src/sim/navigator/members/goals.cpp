/*
 * Turns the position or area of an order into cells of one plane. The constructor finds the
 * component that the unit belongs to, and the later choices are measured against that label. For a
 * point, snap tries the cell itself, then the cached nearest legal cell, then the nearest one in
 * the unit's component. For an area, areaCells lists the accepted cells by distance and firstFree
 * picks one that nobody occupies. Searches add to a shared work counter, from which
 * RegistrationCharge bills the tick's budget.
 */
#include "sim/navigator/members/goals.h"

#include "sim/membership/kinds.h"
#include "sim/navigator/ground/proximity.h"
#include "sim/navigator/rings/geometry.h"
#include "sim/navigator/rings/reach.h"
#include "sim/orders/current_order.h"
#include "sim/planes/bodies.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <utility>

namespace vh::sim::nav {
namespace {

// Takes a squared radius and treats a negative one as 0. A centre of (10, 10) with 25 gives a box
// from 5 to 15 on both axes.
Box around(std::int32_t x, std::int32_t z, std::int32_t cellsSq) {
    return Box{x, z, x, z}.grown(static_cast<std::int32_t>(rootOf(std::max(cellsSq, 0))));
}

// Returns an empty box for an order that leads to a point.
Box areaOf(const Order& order) {
    if (const auto& rect = order.rectGoal) return {rect->x0, rect->z0, rect->x1, rect->z1};
    if (const auto& ring = order.ringGoal) return around(ring->centreX, ring->centreZ, ring->outerCellsSq);
    const auto& park = order.goalArea;
    // An area with a parking cell set leads to that point, and so yields the empty box.
    return park && park->ringSet && !park->parkSet ? around(park->cellX, park->cellZ, park->outerCellsSq)
                                                   : Box();
}

}  // namespace

GoalFinder::GoalFinder(World& w, const Unit& u, MissionKind k, const Plane& p)
    : world(w), unit(u), kind(k), plane(p), work(w.navigator->work.nearestWork), label(p.labelAt(cellOf(u))) {
    // A unit can stand on a cell without a label, for instance where its footprint does not fit.
    // It then counts as part of the component of the nearest legal cell.
    if (label == noLabel) label = plane.labelAt(nearestLegal(plane, cellOf(unit), noLabel, work));
}

Cell GoalFinder::cellUnder(Position position) const {
    return {std::clamp(firstCell(position.x, plane.footprintX), 0, plane.width - 1),
            std::clamp(firstCell(position.z, plane.footprintZ), 0, plane.height - 1)};
}

// A click into a lake costs one search, and not one for each unit.
SnappedGoal& GoalFinder::cached(Cell cell) const {
    constexpr std::size_t mostEntries = 4096;
    Core& core = world.navigator->core;
    const std::uint64_t epoch = world.navigator->ground.staticEpoch;
    // The exchange comes first in the condition, so the new epoch is stored whichever test clears
    // the cache. Clearing drops every entry, so a reference from an earlier call must not be kept
    // across this one.
    if (std::exchange(core.goalCacheEpoch, epoch) != epoch || core.goalCache.size() >= mostEntries)
        core.goalCache.clear();
    const auto [entry, isNew] = core.goalCache.try_emplace({plane.serial, label, cell.x, cell.z});
    if (isNew) entry->second.legal = nearestLegal(plane, cell, label, work);
    return entry->second;
}

bool GoalFinder::isNearEnough(CellIndex goal, Position wanted) const {
    const Order& order = currentOf(unit);
    // The largest reach that applies wins. With the minimum of 64, a goal off by (50, 40) is too
    // far, as 2500 + 1600 = 4100 exceeds 64 * 64 = 4096.
    std::int64_t reach = std::max(64, order.arrivalRadius);
    if (kind == MissionKind::Guard) reach = std::max<std::int64_t>(reach, guardReach);
    if (const Unit* const target = kind == MissionKind::Attack ? world.unit(order.targetId) : nullptr)
        reach = std::max<std::int64_t>(reach, reachPx(unit, *target).distance);
    const Position middle = middleOf(plane, goal);
    return distanceSq(middle.x, middle.z, wanted.x, wanted.z) <= reach * reach;
}

Goal GoalFinder::snap(Position wanted) const {
    const Cell cell = cellUnder(wanted);
    // The common case, answered without a search or a cache entry.
    if (label != noLabel && plane.labelAt(cell) == label) return {plane.indexOf(cell)};
    SnappedGoal& snapped = cached(cell);
    if (snapped.legal == noCell || label == noLabel) return {snapped.legal};
    // A unit that is shut in keeps its true goal, and sets out when its pocket opens.
    const bool isConnected = plane.labelAt(snapped.legal) == label;
    // This covers units in a small component whose kind does not follow. The result is not marked
    // as cut off, although the unit cannot get there yet.
    if (!isConnected && plane.component(label).cells < largeComponentCells && !policy(kind).follows)
        return {snapped.legal};

    // The legal cell is only on the nearest square. In its corner, a barge would be out of reach of its
    // cargo.
    if (snapped.reachable == SnappedGoal::notAsked)
        snapped.reachable = nearestReachable(plane, cell, label, work);
    if (isConnected || snapped.reachable == noCell || isNearEnough(snapped.reachable, wanted))
        return {snapped.reachable};
    // The goal is cut off only when the unit's component ends too far from the wanted position,
    // and the legal cell beyond is kept as its origin.
    return {snapped.reachable, true, snapped.legal};
}

std::vector<CellIndex> GoalFinder::areaCells() const {
    const Order& order = currentOf(unit);
    const Box area = areaOf(order).clipped(plane.width, plane.height);
    if (area.empty() || label == noLabel || !policy(kind).alone) return {};
    // The scan visits the whole box, so its area is charged like a search.
    work += at(area.width() * area.height());

    const Cell here = cellOf(unit);
    std::vector<std::pair<std::int64_t, CellIndex>> found;
    for (Cell cell{0, area.minZ}; cell.z <= area.maxZ; ++cell.z)
        for (cell.x = area.minX; cell.x <= area.maxX; ++cell.x)
            if (plane.labelAt(cell) == label && groundMissionAcceptsCell(unit, order, cell))
                found.emplace_back(lengthSq({cell.x - here.x, cell.z - here.z}), plane.indexOf(cell));

    std::vector<CellIndex> cells(std::min(found.size(), maxSeeds));
    // Pairs compare by squared distance and then by cell index, so ties come out the same way in
    // every run. Sorting stops after maxSeeds entries.
    std::ranges::partial_sort(found, found.begin() + std::ssize(cells));
    for (std::size_t i = 0; i < cells.size(); ++i) cells[i] = found[i].second;
    return cells;
}

// The list must not be empty, because its front is the fallback.
CellIndex GoalFinder::firstFree(const std::vector<CellIndex>& cells) const {
    const auto free = std::ranges::find_if(cells, [&](CellIndex index) {
        const Cell cell = plane.cellOf(index);
        return nobodyOn(world, {cell.x, cell.z, plane.footprintX, plane.footprintZ}, unit.id);
    });
    return free == cells.end() ? cells.front() : *free;
}

}  // namespace vh::sim::nav
