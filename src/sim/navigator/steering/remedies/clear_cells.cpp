/*
 * Chooses cells for units that make way. The ground to leave is gathered in a KeepClear, with
 * pathOf covering the asker's movement, and candidates are tested against it. clearCell walks
 * outwards in each direction for a member with a route, while settledClearCell looks only at
 * neighbouring cells for an arrived unit. Neither changes the KeepClear, so a chosen spot is kept
 * from the next unit only once the caller adds it.
 */
#include "sim/navigator/steering/remedies/clear_cells.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/mover.h"
#include "sim/navigator/steering/remedies/part_counts.h"

namespace vh::sim::nav {
namespace {

constexpr std::int64_t tether = 22;  // Map units: a diagonal cell.

// Cells under the unit's present body are exempt, so it may shift while it still overlaps a
// claimed cell on which it stands.
bool takesClaimedCell(const Point& point, const CellRect& own, const CellRect& wanted) {
    const Box kept = boxOf(own), box = boxOf(wanted);
    for (Cell cell{0, box.minZ}; cell.z <= box.maxZ; ++cell.z)
        for (cell.x = box.minX; cell.x <= box.maxX; ++cell.x)
            if (!kept.contains(cell) && point.claimedCells.contains(cell)) return true;
    return false;
}

}  // namespace

KeepClear pathOf(Footprint body, Cell from, Cell to, std::int32_t onward) {
    KeepClear path;
    path.add(body.at(from));
    allOfStep(from, to, [&](Cell cell) {
        path.add(body.at(cell));
        return true;
    });
    // From x = 4 to x = 5 with `onward` 2, this adds the body at 6 and 7. Each takes one of the
    // limited entries of the KeepClear, which fails its requirement when full.
    for (std::int32_t taken = 1; taken <= onward; ++taken) path.add(body.at(to + (to - from) * taken));
    return path;
}

std::optional<Cell> clearCell(World& world, const Unit& unit, const Member& member, const KeepClear& ground,
                              std::int32_t farthest) {
    constexpr std::int64_t routeWeight = 8;  // The route decides, and the number of steps only among equals.
    const Navigator& nav = *world.navigator;
    const Group& group = nav.core.groups[member.groupId];
    const Plane& own = plane(world, group.plane);
    const Field* const field = nav.routes.field(group.field);
    const Vec lastWay = wide(lastParting(nav, member));

    std::optional<Cell> best;
    std::int64_t bestScore = INT64_MAX;
    for (const Cell direction : neighbourSteps) {
        // Sideways directions have a product of 0 and stay allowed, and so does every direction
        // when `lastWay` is zero.
        if (dot(wide(direction), lastWay) < 0) continue;
        Cell cell = cellOf(unit);
        for (std::int32_t taken = 1; taken <= farthest; ++taken) {
            // A blocked step ends the whole direction, since cells behind it cannot be reached
            // this way.
            if (!step(own, cell, direction) || !yieldStepFree(world, unit, cell, cell + direction)) break;
            cell = cell + direction;
            if (ground.meets(bodyOf(own).at(cell))) continue;
            // A route value of 100 after 3 steps scores 803 and beats 101 after 1 step, which
            // scores 809. This order holds while `farthest` is at most 8. Without a readable field
            // the fewest steps win.
            const std::int64_t score =
                taken + (field && field->readable() ? routeWeight * field->cellAt(cell) : 0);
            if (score < bestScore) {
                best = cell;
                bestScore = score;
            }
            // The first clear cell is the only candidate of its direction, even if a farther one
            // would have a better route value.
            break;
        }
    }
    return best;
}

bool suitsArrived(const World& world, const Unit& unit, const Point* point, Cell spot) {
    const Footprint body = bodyOf(*unit.type);
    const Vec middle = body.centreAt(spot);
    // A unit listed in `returns` is measured from the home noted there, not from where it stands
    // now, so that repeated requests cannot push it away bit by bit.
    const auto& returns = world.navigator->steering.returns;
    const auto back = returns.find(unit.id);
    if (back != returns.end() &&
        lengthSq(middle - Vec{back->second.homeX, back->second.homeZ}) > square(tether))
        return false;
    if (!point || !isFormation(*point)) return true;
    return lengthSq(middle - goalOf(point->key)) <= square(point->spread) &&
           !takesClaimedCell(*point, body.at(cellOf(unit)), body.at(spot));
}

std::optional<Cell> settledClearCell(const World& world, const Unit& unit, const Point& point,
                                     const KeepClear& ground) {
    const Navigator& nav = *world.navigator;
    const Footprint body = bodyOf(*unit.type);
    const Cell from = cellOf(unit), home = cellOf(nav.core.anchors[unit.id].homeCell, world.terrain.mapWidth);
    const bool hasLeft = nav.steering.returns.contains(unit.id);

    std::optional<Cell> best;
    for (const Cell direction : neighbourSteps) {
        const Cell spot = from + direction;
        // Of equally near cells the first one stays. This test also spares the body checks for
        // cells that could not win.
        if (best && cellsApartSq(spot, home) >= cellsApartSq(*best, home)) continue;
        // A unit without an entry in `returns` has no noted home for suitsArrived to measure from,
        // so its present position serves instead.
        if (!hasLeft && lengthSq(body.centreAt(spot) - positionOf(unit)) > square(tether)) continue;
        if (!ground.meets(body.at(spot)) && suitsArrived(world, unit, &point, spot) &&
            yieldStepFree(world, unit, from, spot))
            best = spot;
    }
    return best;
}

}  // namespace vh::sim::nav
