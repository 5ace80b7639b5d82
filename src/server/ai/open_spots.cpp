#include "server/ai/open_spots.h"

#include "server/ai/flood.h"
#include "server/ai/neighbours.h"
#include "server/ai/site_plan.h"
#include "sim/planes/nav_classes.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

using sim::Cell;

// Units halt a little short of their goals, and bend their ways round buildings.
constexpr float marchMargin = 40;

// Tries every other cell of every other square ring.
std::optional<Point> firstAround(Cell middle, std::int32_t widest, const auto& isGood) {
    for (std::int32_t ring = 0; ring <= widest; ring += 2)
        for (std::int32_t along = -ring; along <= ring; along += 2)
            for (const Cell offset : {Cell{along, -ring}, {along, ring}, {-ring, along}, {ring, along}})
                if (const Cell cell{middle.x + offset.x, middle.z + offset.z}; isGood(cell))
                    return centreOf(cell);
    return std::nullopt;
}

// Could a body go straight there if nothing stood in its way, and without passing the others' homes?
bool isJoined(Turn& turn, const sim::NavGrid& grid, std::int32_t size, Point from, Point to) {
    constexpr float step = 2 * cellSize;
    const float away = distance(from, to);
    bool hasLeftOthers = sparesHomes(turn, from, marchMargin);
    for (float along = step; along < away; along += step) {
        const Point at = toward(from, to, along);
        const bool spares = sparesHomes(turn, at, marchMargin);
        if ((hasLeftOthers && !spares) || !isPassable(grid, cellsAround(at, size, size))) return false;
        hasLeftOthers = spares;
    }
    return true;
}

std::optional<Point> search(Turn& turn, const sim::NavGrid& grid, std::int32_t size, Point wanted,
                            Point from) {
    const sim::CompGrid& regions = grid.components(size);
    const sim::CellRect body = cellsAround(from, size, size);
    const std::int32_t region = regions.componentNear({body.x + size / 2, body.z + size / 2});
    if (region < 0) return std::nullopt;

    const std::int32_t room = std::min(size + 4, 15);
    const auto half = static_cast<float>(room * cellSize / 2);
    const auto isReached = [&](Cell cell) {
        return grid.fits(cell, room) && regions.componentAt(cell) == region;
    };
    // A defender's way round a lake would lead him past others who live in peace.
    const auto staysHome = [&](Cell cell) {
        return isPeaceful(turn, centreOf(cell), marchMargin) &&
               isJoined(turn, grid, size, from, centreOf(cell));
    };
    const auto isFree = [&](Cell cell) {
        return !SiteBox::around(centreOf(cell), half).overlapsAny(sitePlanOf(turn).keepOut) &&
               (turn.temper.aggressive || staysHome(cell));
    };
    const std::int32_t widest = turn.temper.aggressive ? 160 : 40;
    const std::optional<Point> awayFromFactories = firstAround(cellAt(wanted), widest, [&](Cell cell) {
        return isReached(cell) && !nearFactory(turn, centreOf(cell), half) && isFree(cell);
    });
    if (awayFromFactories) return awayFromFactories;
    return firstAround(cellAt(wanted), widest, [&](Cell cell) { return isReached(cell) && isFree(cell); });
}

}  // namespace

std::optional<Point> openSpot(Turn& turn, const UnitType& type, Point wanted, Point from) {
    constexpr float samePoint = 64;
    const sim::NavGrid& grid = navFor(turn.world.terrain, &type);
    if (type.canFly || grid.empty()) return std::nullopt;
    // A whole squad asks for the same point.
    for (const SpotAnswer& earlier : turn.spotAnswers) {
        if (earlier.grid != &grid || earlier.bodySize != bodySize(type) ||
            axisDistance(earlier.wanted, wanted) >= samePoint)
            continue;
        const Point other = earlier.spot.value_or(earlier.from);
        if (pathExists(turn.world.terrain, &type, other.x, other.z, from.x, from.z)) return earlier.spot;
    }
    const std::optional<Point> spot = search(turn, grid, bodySize(type), wanted, from);
    turn.spotAnswers.push_back({&grid, bodySize(type), wanted, from, spot});
    return spot;
}

std::optional<Point> unitSpot(Turn& turn, const Unit& unit, Point wanted) {
    constexpr float samePlace = 256;
    constexpr Tick pause = 1800;
    auto& fails = turn.brain.army.spotFails;
    const auto last = fails.find(unit.id);
    const bool failedHere = last != fails.end() && axisDistance(last->second.wanted, wanted) < samePlace;
    if (failedHere && turn.now < last->second.retryAt) return std::nullopt;
    const std::optional<Point> spot = openSpot(turn, *unit.type, wanted, positionOf(unit));
    if (spot) fails.erase(unit.id);
    else fails[unit.id] = {turn.now + pause, wanted, failedHere && last->second.sentAnyway};
    return spot;
}

}  // namespace vh::ai
