/*
 * Judges which places round a goal suit a layout. On construction a shortest-path search from the
 * goal records the walk to each cell within reach, and later queries compare that walk with the
 * straight way. The search for a narrowing uses the bare footprint test instead. Both look along
 * lines across the approach and add their work to the caller's counter.
 */
#include "sim/navigator/arrival/layout_ground.h"

#include "sim/navigator/grid/steps.h"

#include <functional>
#include <queue>
#include <tuple>

namespace vh::sim::nav {

namespace {

constexpr std::int32_t straightWalk = cellSize, diagonalWalk = cellSize * 3 / 2;
constexpr std::int64_t toleratedDetour = 3 * cellSize;  // On top of a quarter of the straight way.

// Returns the offsets, in map units, of the run of open places that is nearest to offset 0.
template <class IsOpen>
Extent nearestRun(std::int64_t cells, IsOpen isOpen) {
    const std::int64_t limit = cells * cellSize;
    for (std::int64_t distance = 0; distance <= limit; distance += cellSize) {
        // At equal distance the negative side wins.
        for (const std::int64_t start : {-distance, distance}) {
            if (!isOpen(start)) continue;
            Extent run{start, start};
            while (run.low > -limit && isOpen(run.low - cellSize)) run.low -= cellSize;
            while (run.high < limit && isOpen(run.high + cellSize)) run.high += cellSize;
            return run;
        }
    }
    return {};
}

}  // namespace

LayoutGround::LayoutGround(const Plane& plane, Vec goal, const Frame& approach, std::int64_t reach,
                           std::uint64_t& work)
    : ground(plane), origin(goal), frame(approach), goalCell(bodyOf(plane).cellAt(goal)), spent(work) {
    // With a closed goal the box stays empty, and isUsable falls back on whether the footprint
    // fits.
    if (ground.fitsAt(goalCell)) measureWalks(reach);
}

void LayoutGround::measureWalks(std::int64_t reach) {
    box = boxAround(goalCell, static_cast<std::int32_t>(reach / cellSize) + 2);
    walks.assign(box.cellCount(), -1);
    spent += walks.size();
    using Entry = std::tuple<std::int32_t, std::int32_t, std::int32_t>;  // Walk, x, z.
    std::priority_queue<Entry, std::vector<Entry>, std::greater<>> queue;
    walks[slotIn(box, goalCell)] = 0;
    for (queue.emplace(0, goalCell.x, goalCell.z); !queue.empty();) {
        const auto [walk, x, z] = queue.top();
        queue.pop();
        const Cell from{x, z};
        // A cell is queued again when a shorter walk to it turns up; its older, longer entries are
        // dropped here.
        if (walks[slotIn(box, from)] != walk) continue;
        for (const Cell direction : neighbourSteps) {
            const Cell to = from + direction;
            const std::int32_t longer =
                walk + (direction.x != 0 && direction.z != 0 ? diagonalWalk : straightWalk);
            // Walks may be half as long again as the reach, which leaves room for detours.
            if (longer > reach * 3 / 2 || !box.contains(to) || !step(ground, from, direction)) continue;
            std::int32_t& known = walks[slotIn(box, to)];
            if (known >= 0 && known <= longer) continue;
            known = longer;
            queue.emplace(longer, to.x, to.z);
        }
    }
}

Cell LayoutGround::cellAt(std::int64_t along, std::int64_t across) const {
    return bodyOf(ground).cellAt(origin + frame.offset(along, across));
}

bool LayoutGround::isUsable(std::int64_t along, std::int64_t across) const {
    const Cell cell = cellAt(along, across), offset = cell - goalCell;
    if (box.empty()) return ground.fitsAt(cell);
    const std::int32_t walk = box.contains(cell) ? walks[slotIn(box, cell)] : -1;
    // A cell 8 cells away in a straight line may take a walk of up to 8 * 5/4 + 3 = 13 cells.
    return walk >= 0 && walk <= lengthOf(Vec{offset.x, offset.z} * cellSize) * 5 / 4 + toleratedDetour;
}

Extent LayoutGround::runAt(std::int64_t along, std::int64_t cells) const {
    return nearestRun(cells, [&](std::int64_t across) { return isUsable(along, across); });
}

std::optional<std::int64_t> LayoutGround::narrowing(std::int64_t radius) const {
    const std::int64_t cells = 2 * radius / cellSize + 1;
    const auto widthAt = [&](std::int64_t along) {
        spent += at(2 * cells + 1);
        const Extent run =
            nearestRun(cells, [&](std::int64_t across) { return ground.fitsAt(cellAt(along, across)); });
        // A run goes from middle to middle of its places, so one cell is added: a single open
        // place is one cell wide, not 0.
        return run.empty() ? 0 : run.width() + cellSize;
    };
    const std::int64_t atGoal = widthAt(0);
    // From a width of 10 at the goal, 5 still passes and 4 is a narrowing. The result lies half a
    // cell nearer the goal than the narrow line. If nothing is open at the goal, no narrowing is
    // found.
    for (std::int64_t along = -cellSize; along >= -4 * radius; along -= cellSize)
        if (2 * widthAt(along) < atGoal) return along + cellSize / 2;
    return std::nullopt;
}

}  // namespace vh::sim::nav
