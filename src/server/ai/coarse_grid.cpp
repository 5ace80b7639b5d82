#include "server/ai/coarse_grid.h"

#include "sim/search/nav_grid.h"

#include <array>

namespace vh::ai {
namespace {

constexpr Square neighbours[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {1, -1}, {-1, 1}, {-1, -1}};

}  // namespace

bool isPassable(const sim::NavGrid& grid, const sim::CellRect& cells) {
    for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z)
        for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x)
            if (!grid.contains({x, z}) || !grid.passable(grid.indexOf({x, z}))) return false;
    return true;
}

CoarseGrid::CoarseGrid(const sim::NavGrid& grid, std::int32_t bodySize)
    : width(grid.width / Square::cells), height(grid.height / Square::cells) {
    constexpr sim::Cell middles[] = {{3, 3}, {1, 3}, {3, 1}, {1, 1}};
    open.reserve(static_cast<std::size_t>(width * height));
    for (std::int32_t z = 0; z < height; ++z)
        for (std::int32_t x = 0; x < width; ++x)
            open.push_back(std::ranges::any_of(middles, [&](sim::Cell middle) {
                return isPassable(grid, {x * Square::cells + middle.x - bodySize / 2,
                                         z * Square::cells + middle.z - bodySize / 2, bodySize, bodySize});
            }));
}

bool CoarseGrid::isClearBetween(Square from, Square to) const {
    const std::int32_t steps = from.stepsTo(to);
    for (std::int32_t step = 1; step <= steps; ++step)
        if (!passable({from.x + (to.x - from.x) * step / steps, from.z + (to.z - from.z) * step / steps}))
            return false;
    return true;
}

Square CoarseGrid::squareAt(Point at) const {
    return {std::clamp(toInt32(at.x) / Square::size, 0, width - 1),
            std::clamp(toInt32(at.z) / Square::size, 0, height - 1)};
}

DetourField::DetourField(const CoarseGrid& on, Square to, std::int32_t within)
    : grid(&on), goal(to), radius(within), costs(on.area(), unreachable) {
    std::vector<Square> seeds;
    for (std::int32_t dz = -radius; dz <= radius; ++dz)
        for (std::int32_t dx = -radius; dx <= radius; ++dx)
            if (const Square at{goal.x + dx, goal.z + dz};
                dx * dx + dz * dz <= radius * radius && on.passable(at)) {
                costs[on.indexOf(at)] = 0;
                seeds.push_back(at);
            }
    spreadFrom(std::move(seeds));
}

// Squares wait in a bucket for their cost. No step is dearer than three, so four buckets go round.
void DetourField::spreadFrom(std::vector<Square> seeds) {
    std::array<std::vector<Square>, diagonalStep + 1> buckets{std::move(seeds)};
    const auto bucketOf = [&](std::int32_t cost) -> auto& {
        return buckets[static_cast<std::size_t>(cost) % buckets.size()];
    };
    for (std::int32_t cost = 0, dearest = 0; cost <= dearest; ++cost) {
        for (const Square at : bucketOf(cost)) {
            if (costs[grid->indexOf(at)] != cost) continue;
            for (const Square step : neighbours) {
                const Square next{at.x + step.x, at.z + step.z};
                if (!grid->passable(next)) continue;
                const std::int32_t offer = cost + (step.x != 0 && step.z != 0 ? diagonalStep : straightStep);
                std::int32_t& known = costs[grid->indexOf(next)];
                if (known != unreachable && known <= offer) continue;
                known = offer;
                dearest = std::max(dearest, offer);
                bucketOf(offer).push_back(next);
            }
        }
        bucketOf(cost).clear();
    }
}

bool DetourField::serves(const CoarseGrid& other, Square otherGoal, std::int32_t otherRadius) const {
    constexpr std::int32_t nearEnough = 3;
    return grid == &other && radius == otherRadius && goal.stepsTo(otherGoal) <= nearEnough;
}

std::optional<Square> DetourField::startNear(Point at) const {
    const Square own = grid->squareAt(at);
    if (costAt(own) != unreachable) return own;
    for (std::int32_t z = own.z - 1; z <= own.z + 1; ++z)
        for (std::int32_t x = own.x - 1; x <= own.x + 1; ++x)
            if (costAt({x, z}) != unreachable) return Square{x, z};
    return std::nullopt;
}

Square DetourField::downhillFrom(Square at) const {
    Square best = at;
    for (std::int32_t z = at.z - 1; z <= at.z + 1; ++z)
        for (std::int32_t x = at.x - 1; x <= at.x + 1; ++x)
            if (const std::int32_t cost = costAt({x, z}); cost != unreachable && cost < costAt(best))
                best = {x, z};
    return best;
}

std::vector<Point> DetourField::waypoints(Point from, Point to, float reach) const {
    constexpr std::size_t mostCorners = 12;
    constexpr std::int32_t mostSteps = 1024, leastSteps = 3;
    const auto isWorthADetour = [&](Square start) {
        return wayFrom(start) > 1.2f * (distance(from, to) - reach) + 384;
    };
    const auto isPlainFrom = [&](Square at) {
        return wayFrom(at) <= 1.1f * (distance(at.centre(), to) - reach) + 256;
    };
    const std::optional<Square> start = startNear(from);
    if (!start || !isWorthADetour(*start)) return {};

    std::vector<Point> corners;
    Square at = *start, lastCorner = at;
    for (std::int32_t step = 0; step < mostSteps && costAt(at) > 0 && corners.size() < mostCorners; ++step) {
        const Square next = downhillFrom(at);
        if (!grid->isClearBetween(lastCorner, next)) {
            corners.push_back(at.centre());
            lastCorner = at;
        }
        at = next;
        if (isPlainFrom(at)) break;
    }
    if (at != lastCorner) corners.push_back(at.centre());
    if (at.stepsTo(*start) < leastSteps) corners.clear();
    return corners;
}

}  // namespace vh::ai
