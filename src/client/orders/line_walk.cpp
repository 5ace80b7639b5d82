/*
 * Finds waypoints that bring a builder to each site of a line without crossing buildings already
 * ordered. LineWalk remembers the builder's planned cell and its side of the line; each approach
 * starts from them and updates them, so sites must be passed in building order. It tries the usual
 * place first, then a straight or one-corner way on the current side and on the other, and last a
 * grid search with Distances. The search result is cut down to a few straight legs.
 */
#include "client/orders/line_walk.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <limits>
#include <queue>
#include <utility>

namespace vh::client {
namespace {

using sim::Cell;
using sim::CellRect;

constexpr int searchMargin = 10, largestSearchSide = 160;  // cells
constexpr int unreached = std::numeric_limits<int>::max();

// The shortest ways from one cell to all others of a small area.
class Distances {
  public:
    // Asks isFree about each cell once, up front. If the start is not free, nothing spreads and
    // all cells stay unreached.
    Distances(const CellRect& cells, Cell start, const std::function<bool(Cell)>& isFree)
        : area(cells), nodes(static_cast<std::size_t>(cells.width * cells.height)) {
        for (std::size_t i = 0; i < nodes.size(); ++i) nodes[i].free = isFree(cellOf(i));
        if (isOpen(start)) spreadFrom(indexOf(start));
    }

    int to(Cell cell) const { return isOpen(cell) ? nodes[indexOf(cell)].cost : unreached; }

    // Follows the links back to the start, the only node of cost 0. The goal must have been
    // reached, because the links of an unreached node lead nowhere useful.
    std::vector<Cell> wayTo(Cell goal) const {
        std::vector<Cell> way{goal};
        for (std::size_t i = indexOf(goal); nodes[i].cost != 0; i = nodes[i].previous)
            way.push_back(cellOf(nodes[i].previous));
        std::ranges::reverse(way);
        return way;
    }

  private:
    struct Node {
        bool free = false;
        int cost = unreached;
        std::size_t previous = 0;
    };

    std::size_t indexOf(Cell c) const {
        return static_cast<std::size_t>((c.z - area.z) * area.width + c.x - area.x);
    }
    Cell cellOf(std::size_t i) const {
        return {area.x + static_cast<int>(i) % area.width, area.z + static_cast<int>(i) / area.width};
    }
    // The overlap test must come first: it keeps indexOf from being used on a cell outside the
    // area.
    bool isOpen(Cell c) const { return overlap(area, {c.x, c.z, 1, 1}) && nodes[indexOf(c)].free; }

    void spreadFrom(std::size_t start) {
        constexpr int straightStep = 10, diagonalStep = 14;
        using Entry = std::pair<int, std::size_t>;
        std::priority_queue<Entry, std::vector<Entry>, std::greater<>> open;
        nodes[start].cost = 0;
        for (open.emplace(0, start); !open.empty();) {
            const auto [cost, index] = open.top();
            open.pop();
            // A node is queued again whenever a cheaper way to it turns up, so entries with an
            // outdated cost are dropped here.
            if (cost != nodes[index].cost) continue;
            const Cell at = cellOf(index);
            for (int z = at.z - 1; z <= at.z + 1; ++z)
                for (int x = at.x - 1; x <= at.x + 1; ++x) {
                    // A diagonal step needs both cells beside it, so that ways do not cut corners:
                    // from (0, 0) to (1, 1) these are (1, 0) and (0, 1). For a straight step the
                    // extra tests only repeat themselves.
                    if (!isOpen({x, z}) || !isOpen({x, at.z}) || !isOpen({at.x, z})) continue;
                    const int there = cost + (x != at.x && z != at.z ? diagonalStep : straightStep);
                    Node& next = nodes[indexOf({x, z})];
                    if (there >= next.cost) continue;
                    next.cost = there;
                    next.previous = index;
                    open.emplace(there, indexOf({x, z}));
                }
        }
    }

    CellRect area;
    std::vector<Node> nodes;
};

}  // namespace

LineWalk::LineWalk(Builder walker, const std::vector<CellRect>& wholeLine,
                   const std::vector<CellRect>& ordered)
    : builder(std::move(walker)), line(wholeLine), reserved(ordered) {
    // sideOf reads the first and the last building, so the line must not be empty. A builder right
    // on the axis gets 0 and keeps side 1.
    if (sideOf(builder.cell) < 0) side = -1;
}

std::vector<Cell> LineWalk::approach(const CellRect& site) {
    // Where a build order takes the builder by itself: centred south of the building.
    const Cell usual{(2 * site.x + site.width - builder.width) / 2, site.z + site.height};
    Way way;
    if (!isGoodPlace(usual, side) || !canWalk(builder.cell, usual)) {
        way = simpleWay(site, side);
        if (way.empty()) {
            way = simpleWay(site, -side);
            if (!way.empty()) side = -side;
        }
        if (way.empty()) way = searchedWay(site);
    }
    // The next call starts from here. Without a way the builder is taken to stand at the usual
    // place, even if none was found.
    builder.cell = way.empty() ? usual : way.back();
    return way;
}

bool LineWalk::touches(Cell cell, const std::vector<CellRect>& footprints) const {
    const CellRect body{cell.x, cell.z, builder.width, builder.depth};
    return std::ranges::any_of(footprints, [&](const CellRect& other) { return overlap(body, other); });
}

bool LineWalk::canStand(Cell cell) const {
    for (int z = cell.z; z < cell.z + builder.depth; ++z)
        for (int x = cell.x; x < cell.x + builder.width; ++x)
            if (!builder.isOpen({x, z})) return false;
    return true;
}

// Only planned buildings count: the builder finds its own way round what stands already.
bool LineWalk::canWalk(Cell from, Cell to) const {
    if (reserved.empty()) return true;
    // Four samples for each cell of the longer distance. The 1 keeps steps above 0, and so the
    // division valid, when both cells are the same.
    const int steps = 4 * std::max({std::abs(to.x - from.x), std::abs(to.z - from.z), 1});
    const auto cellsAt = [&](int a, int b, int step) {
        // Between two cells the body covers part of both. From 0 to 2 there are 8 steps; step 1
        // lies at 0.25, which gives 0 and 1, so the swept body is one cell wider.
        const float at =
            static_cast<float>(a) + static_cast<float>((b - a) * step) / static_cast<float>(steps);
        return std::pair{static_cast<int>(std::floor(at)), static_cast<int>(std::ceil(at))};
    };
    for (int i = 0; i <= steps; ++i) {
        const auto [west, east] = cellsAt(from.x, to.x, i);
        const auto [north, south] = cellsAt(from.z, to.z, i);
        const CellRect swept{west, north, builder.width + east - west, builder.depth + south - north};
        if (std::ranges::any_of(reserved, [&](const CellRect& site) { return overlap(swept, site); }))
            return false;
    }
    return true;
}

int LineWalk::sideOf(Cell cell) const {
    const CellRect &first = line.front(), &last = line.back();
    // In half cells, so that centres are whole numbers.
    const std::int64_t x = 2 * (cell.x - first.x) + builder.width - first.width,
                       z = 2 * (cell.z - first.z) + builder.depth - first.height;
    // The sign of the cross product tells the side. For 2 by 2 footprints and a line from (0, 0)
    // to (10, 0), a builder at (4, 5) has x = 8 and z = 10, so 10 * 10 - 8 * 0 is positive: south
    // is side 1. Cells on the axis give 0, which matches neither side.
    const std::int64_t cross = z * (last.x - first.x) - x * (last.z - first.z);
    return (cross > 0) - (cross < 0);
}

bool LineWalk::isGoodPlace(Cell cell, int wantedSide) const {
    // The whole line counts, so the builder does not stop where a later building of the line will
    // stand.
    return sideOf(cell) == wantedSide && !touches(cell, line) && !touches(cell, reserved);
}

std::vector<Cell> LineWalk::ringAround(const CellRect& site) const {
    // These are the places where the body lies right against the site, corners included. A 1 by 1
    // builder has 12 of them around a 2 by 2 site.
    const int west = site.x - builder.width, east = site.x + site.width;
    const int north = site.z - builder.depth, south = site.z + site.height;
    std::vector<Cell> ring;
    for (int x = west; x <= east; ++x) {
        ring.push_back({x, north});
        ring.push_back({x, south});
    }
    for (int z = north + 1; z < south; ++z) {
        ring.push_back({west, z});
        ring.push_back({east, z});
    }
    return ring;
}

// The cheapest way to the side of the building that is straight or turns one corner.
LineWalk::Way LineWalk::simpleWay(const CellRect& site, int wantedSide) const {
    const Cell from = builder.cell;
    Way best;
    int bestCost = unreached;
    for (const Cell to : ringAround(site)) {
        const int dx = std::abs(to.x - from.x), dz = std::abs(to.z - from.z);
        // For dx = 3 and dz = 4 straight costs 64 + 18 = 82 and the corner 112. Straight is never
        // dearer, so a cell whose straight cost cannot win is skipped altogether.
        const int straightCost = 16 * std::max(dx, dz) + 6 * std::min(dx, dz), cornerCost = 16 * (dx + dz);
        if (straightCost >= bestCost || !isGoodPlace(to, wantedSide) || !canStand(to)) continue;
        if (canWalk(from, to)) {
            best.assign(1, to);
            bestCost = straightCost;
            continue;
        }
        for (const Cell corner : {Cell{to.x, from.z}, Cell{from.x, to.z}}) {
            if (cornerCost >= bestCost || !canStand(corner) || !canWalk(from, corner) || !canWalk(corner, to))
                continue;
            best = Way{corner, to};
            bestCost = cornerCost;
        }
    }
    return best;
}

LineWalk::Way LineWalk::searchedWay(const CellRect& site) {
    const Cell from = builder.cell;
    CellRect area{std::min(from.x, site.x - builder.width) - searchMargin,
                  std::min(from.z, site.z - builder.depth) - searchMargin};
    // Both ends count, hence the 1. With the builder at x = 0, 2 wide, and a site 4 wide at 20,
    // the area runs from -10 to 34 and is 45 wide. It is not clipped, so canStand may be asked
    // about negative cells.
    area.width = std::max(site.x + site.width, from.x) - area.x + searchMargin + 1;
    area.height = std::max(site.z + site.height, from.z) - area.z + searchMargin + 1;
    if (area.width > largestSearchSide || area.height > largestSearchSide) return {};

    const Distances distances(area, from,
                              [&](Cell cell) { return canStand(cell) && !touches(cell, reserved); });
    // The other side is tried only when no good place on the current one can be reached, and then
    // becomes the current one.
    for (const int wantedSide : {side, -side}) {
        Cell goal;
        int bestCost = unreached;
        for (const Cell cell : ringAround(site)) {
            if (distances.to(cell) >= bestCost || !isGoodPlace(cell, wantedSide)) continue;
            goal = cell;
            bestCost = distances.to(cell);
        }
        if (bestCost == unreached) continue;
        side = wantedSide;
        return straightened(distances.wayTo(goal));
    }
    return {};
}

LineWalk::Way LineWalk::straightened(const Way& cells) const {
    Way way;
    for (std::size_t at = 0; at + 1 < cells.size();) {
        // Takes the farthest cell that a straight walk reaches. The direct neighbour is accepted
        // untested, so each round moves on and the loop ends.
        std::size_t next = cells.size() - 1;
        while (next > at + 1 && !canWalk(cells[at], cells[next])) --next;
        way.push_back(cells[next]);
        at = next;
    }
    return way;
}

}  // namespace vh::client
