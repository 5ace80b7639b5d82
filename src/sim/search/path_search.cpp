/*
 * Finds a way over a grid for one body, in slices that each report the work they took. The first
 * slice marks the goal cells and walks a cheap probe; how near that gets decides whether to search
 * at all and which cells count as an end. Later slices expand the cell of lowest priority until
 * such an end tops the heap, then follow the stored step directions back into corners. Cells,
 * nodes and heap refer to one another by index and must change together.
 */
#include "sim/search/path_search.h"

#include <algorithm>
#include <cstdlib>
#include <limits>
#include <stdexcept>

namespace vh::sim {

namespace {

constexpr std::int32_t startWork = 100;  // of setting up a search, in expanded cells
constexpr std::int32_t budgetStep = 100;
constexpr bool passable(int cellClass) { return cellClass > 3; }

// In 1/16 of a cell's length. A tank turns slowly, so a way with few and wide bends is worth some distance.
constexpr std::array<std::int32_t, 2> stepCost = {16, 22};
constexpr std::array<std::int32_t, 8> turnCost = {0, 40, 60, 80, 100, 80, 60, 40};  // by eighths of a turn
constexpr std::int32_t roughCost = 30;
constexpr std::int32_t earlyTurnCost = 75;  // for a bend less than so many steps after the one before:
constexpr std::int16_t straightSteps = 5;

constexpr std::size_t mostCorners = 64;

// Whether `at` lies between what stopped the walk and the target, on the way that the walk would have taken.
bool pastObstacle(PathCell at, PathCell hit, PathCell target) {
    // Leaves out `from` and takes in `to`: with the hit at x 5 and the target at x 9 in the same
    // row, 6 to 9 count.
    const auto between = [](std::int32_t value, std::int32_t from, std::int32_t to) {
        return from < to ? value > from && value <= to : value < from && value >= to;
    };
    return (at.z == hit.z && between(at.x, hit.x, target.x)) ||
           (at.x == target.x && between(at.z, hit.z, target.z));
}

}  // namespace

void RetailSearchAttempt::clear() {
    // Resets only the cells that were used, not the whole grid. This must come before `cells`
    // changes its size, as the indices belong to the old one.
    for (const std::uint32_t index : touched) cells[index] = {};
    touched.clear();
    nodes.clear();
    freeNodes.clear();
    heap.clear();
}

RetailSearchAttempt::SearchCell& RetailSearchAttempt::touch(std::uint32_t index) {
    SearchCell& cell = cells[index];
    // A cell is listed while it still equals a fresh one, so it must be fetched through here
    // before its first change, or clear() would leave it marked for the next search.
    if (cell == SearchCell{}) touched.push_back(index);
    return cell;
}

RetailSearchAttempt::Slice RetailSearchAttempt::begin(PathHost& host, std::int32_t unit,
                                                      const PathTask& wanted, std::int32_t weight) {
    clear();
    task = wanted;
    restWeight = weight;
    route = {};
    route.standing = task.standing;
    route.wholeWay = task.wholeWay;
    if (task.width < 1 || task.height < 1) throw std::invalid_argument("invalid search initialization");
    const std::size_t size = static_cast<std::size_t>(task.width) * static_cast<std::size_t>(task.height);
    if (cells.size() != size) cells.assign(size, {});

    const PathStart stance = host.prepare(unit, task.standing);
    start = stance.cell;
    if (hasArrived(task.goal, start)) return {true, PathOutcome::Reachable, startWork};
    if (!inside(start)) return {true, PathOutcome::Unreachable, startWork};

    std::int32_t work = startWork;
    reach = probe(host, unit, markGoal(), work);
    const std::int32_t whole = goalDistance(task.goal, start);
    // Those who stand about say nothing about the goal.
    if (reach > 0 && task.wholeWay) return {true, PathOutcome::None, work};
    if (reach >= whole) return {true, PathOutcome::Unreachable, work};

    SearchCell& cell = touch(indexOf(start));
    cell.state = Open;
    cell.direction = static_cast<std::uint32_t>(pathDirection(stance.heading)) & 7;
    first = true;
    topIsCurrent = false;
    // The rest is weighted in 64 bits because the product can outgrow 32: a rest of 160 at weight
    // 98304, one and a half, gives 240. A straight count of 100 spares the first turn the
    // early-bend surcharge.
    push({.cell = indexOf(start),
          .priority = static_cast<std::int32_t>((std::int64_t{whole} * restWeight) >> 16),
          .straight = 100});
    return {false, reach == 0 ? PathOutcome::Reachable : PathOutcome::Unreachable, work};
}

// Gives the goal cell nearest to the start, which may lie outside the grid.
PathCell RetailSearchAttempt::markGoal() {
    PathCell nearest = start;
    std::int64_t nearestSq = std::numeric_limits<std::int64_t>::max();
    for (const PathCell cell : goalCells(task.goal)) {
        // Cells outside the grid have no entry to mark, yet can still be the nearest.
        if (inside(cell)) touch(indexOf(cell)).goal = 1;
        const std::int64_t dx = cell.x - start.x, dz = cell.z - start.z;
        if (dx * dx + dz * dz >= nearestSq) continue;
        nearestSq = dx * dx + dz * dz;
        nearest = cell;
    }
    return nearest;
}

// Walks towards the target along x, then z, and follows a wall that it meets until it is back on
// that way beyond the obstacle. Returns the smallest goal distance noted, or 0 on a goal cell.
// Walked cells are indexed unchecked, so the host has to call those outside the grid impassable.
std::int32_t RetailSearchAttempt::probe(PathHost& host, std::int32_t unit, PathCell target,
                                        std::int32_t& work) {
    std::int32_t best = goalDistance(task.goal, start);
    if (!passable(host.classOf(unit, start))) return best;

    PathCell at = start;
    bool tracing = false;  // along a wall, which stays on the right
    PathCell hit, traceStart;
    int direction = 0, firstDirection = 0;
    // A trace ends when it repeats its first step. One whose first step lies on no loop never would.
    for (std::int32_t steps = (task.width + task.height) * 20; steps > 0; --steps) {
        ++work;
        if (!tracing) {
            if (best == 0) return 0;
            const int ahead = at.x > target.x ? 2 : at.x < target.x ? 6 : at.z < target.z ? 4 : 0;
            const PathCell next = stepped(at, ahead);
            if (!passable(host.classOf(unit, next))) {
                tracing = true;
                hit = next;
                traceStart = at;
                direction = (ahead + 2) & 7;
                firstDirection = -1;
                continue;
            }
            at = next;
        } else {
            // Tries the wall's side first and then turns away from it, which keeps the walk along
            // the wall. At 6 all eight directions have failed and the body is shut in.
            int turn = -2;
            while (turn < 6 && !passable(host.classOf(unit, stepped(at, (direction + turn) & 7)))) ++turn;
            if (turn == 6) return best;
            direction = (direction + turn) & 7;
            if (at == traceStart) {
                if (direction == firstDirection) return best;
                if (firstDirection < 0) firstDirection = direction;
            }
            at = stepped(at, direction);
        }

        SearchCell& cell = touch(indexOf(at));
        cell.walked = 1;
        if (cell.goal) return 0;
        if (tracing && pastObstacle(at, hit, target)) tracing = false;
        else best = std::min(best, goalDistance(task.goal, at));
    }
    return best;
}

RetailSearchAttempt::Slice RetailSearchAttempt::advance(PathHost& host, std::int32_t unit,
                                                        std::int32_t budget) {
    for (std::int32_t work = 0;;) {
        if (topIsCurrent) remove(0);
        topIsCurrent = false;
        if (heap.empty()) return {true, PathOutcome::Unreachable, work};
        ++work;
        const std::uint32_t top = nodes[heap[0]].cell;
        if (cells[top].goal) {
            rebuildRoute(top);
            return {true, PathOutcome::None, work};
        }
        expand(host, unit);
        // The budget is looked at only after every 100 cells, so a slice can overrun it: a budget
        // of 1333 ends at 1400.
        if (work % budgetStep == 0 && work >= budget) return {false, PathOutcome::None, work};
    }
}

void RetailSearchAttempt::expand(PathHost& host, std::int32_t unit) {
    const std::uint32_t currentNode = heap[0];
    const Node current = nodes[currentNode];
    const PathCell at = cellAt(current.cell);
    const int facing = static_cast<int>(cells[current.cell].direction);
    cells[current.cell].state = Closed;
    topIsCurrent = true;

    const int span =
        std::exchange(first, false) ? 4 : 2;  // eighths to either side; a body may start backwards
    // At the first expansion -4 and 4 are the same step; the second finds the cell open at equal
    // cost, or blocked, and passes over it.
    for (int turn = -span; turn <= span; ++turn) {
        const int direction = (facing + turn) & 7;
        const PathCell to = stepped(at, direction);
        if (!inside(to)) continue;
        SearchCell& cell = touch(indexOf(to));
        if (cell.state == Closed || cell.state == Blocked) continue;

        const bool unseen = cell.state == Unseen;
        std::int16_t cellCost = 0;
        if (unseen) {
            const int cellClass = host.classOf(unit, to);
            if (!passable(cellClass) && !cell.walked) {
                cell.state = Blocked;
                continue;
            }
            if (cellClass == 4) cellCost = roughCost;
        } else {
            cellCost = nodes[cell.node].cellCost;
        }

        const std::size_t eighths = static_cast<std::size_t>(turn & 7);
        // A bend of one eighth onto a diagonal with a straight count of 2 costs 22 + 40 + 75 =
        // 137, against 16 for going straight on along a row.
        std::int32_t cost =
            current.cost + stepCost[static_cast<std::size_t>(direction & 1)] + turnCost[eighths] + cellCost;
        if (turn != 0 && current.straight < straightSteps) cost += earlyTurnCost;
        // The bending step itself counts as 1, so four straight ones must follow before the next
        // bend is free of the surcharge.
        const auto straight = static_cast<std::int16_t>(turn == 0 ? current.straight + 1 : 1);

        if (!unseen) {
            Node& node = nodes[cell.node];
            if (cost >= node.cost) continue;
            cell.direction = static_cast<std::uint32_t>(direction) & 7;
            // The rest of the way is unchanged, so the priority falls by as much as the cost: 200
            // to 150 takes 500 to 450.
            node.priority -= node.cost - cost;
            node.cost = cost;
            node.straight = straight;
            rise(node.place);
            // The neighbour rose above the node being expanded, which now lies directly below the
            // top. It has to go at once, or the next remove(0) would take the neighbour instead.
            if (topIsCurrent && heap[0] != currentNode) {
                remove(nodes[currentNode].place);
                topIsCurrent = false;
            }
            continue;
        }

        const std::int32_t rest = goalDistance(task.goal, to);
        // A cell as near as the probe got will do as the end, even when the goal itself is out of
        // reach.
        if (rest <= reach) cell.goal = 1;
        cell.state = Open;
        cell.direction = static_cast<std::uint32_t>(direction) & 7;
        const Node node{.cell = indexOf(to),
                        .cost = cost,
                        .priority = cost + static_cast<std::int32_t>((std::int64_t{rest} * restWeight) >> 16),
                        .cellCost = cellCost,
                        .straight = straight};
        // The first new neighbour overwrites the finished node on top and sinks from there. The
        // closed cell keeps the slot's number, which does no harm, since closed cells are skipped
        // before their node is looked up.
        if (topIsCurrent) {
            topIsCurrent = false;
            nodes[currentNode] = node;
            cell.node = currentNode & 0xFFFFFF;
            sink(0);
        } else {
            push(node);
        }
    }
}

// Goes from the end to the start by undoing the step that led into each cell. A cell becomes a
// corner where the step into it differs from the step out of it.
void RetailSearchAttempt::rebuildRoute(std::uint32_t end) {
    const PathCell last = cellAt(end);
    PathCell at = last;
    route.approximate = reach > 0;
    route.corners = {last};
    std::size_t steps = 0;
    for (std::uint32_t onwards = cells[end].direction; at != start; ++steps) {
        if (steps > cells.size()) throw std::logic_error("cyclic route parent chain");
        const SearchCell& cell = cells[indexOf(at)];
        if (cell.direction != onwards) route.corners.push_back(at);
        onwards = cell.direction;
        at = stepped(at, static_cast<int>(onwards), -1);
    }
    route.corners.push_back(start);

    // Of a very long way the first part will do: the unit asks again long before its end.
    const std::size_t spare = route.corners.size() - std::min(route.corners.size(), mostCorners);
    route.corners.erase(route.corners.begin(), route.corners.begin() + static_cast<std::ptrdiff_t>(spare));
    std::ranges::reverse(route.corners);
}

// A heap of our own: which of two equal priorities comes first decides the route, and library heaps differ.

void RetailSearchAttempt::put(std::uint32_t place, std::uint32_t node) {
    heap[place] = node;
    nodes[node].place = place;
}

void RetailSearchAttempt::rise(std::uint32_t place) {
    const std::uint32_t node = heap[place];
    while (place > 0) {
        const std::uint32_t parent = (place - 1) / 2;
        // An equal parent stays above. Place 4 has its parent at 1 and its children at 9 and 10.
        if (nodes[heap[parent]].priority <= nodes[node].priority) break;
        put(place, heap[parent]);
        place = parent;
    }
    put(place, node);
}

void RetailSearchAttempt::sink(std::uint32_t place) {
    const std::uint32_t node = heap[place];
    for (;;) {
        std::uint32_t child = 2 * place + 1;
        if (child >= heap.size()) break;
        if (child + 1 < heap.size() && nodes[heap[child + 1]].priority < nodes[heap[child]].priority) ++child;
        if (nodes[node].priority <= nodes[heap[child]].priority) break;
        put(place, heap[child]);
        place = child;
    }
    put(place, node);
}

void RetailSearchAttempt::push(const Node& node) {
    std::uint32_t index = static_cast<std::uint32_t>(nodes.size());
    if (freeNodes.empty()) {
        nodes.push_back(node);
    } else {
        index = freeNodes.back();
        freeNodes.pop_back();
        nodes[index] = node;
    }
    cells[node.cell].node = index & 0xFFFFFF;
    heap.push_back(index);
    rise(static_cast<std::uint32_t>(heap.size() - 1));
}

void RetailSearchAttempt::remove(std::uint32_t place) {
    freeNodes.push_back(heap[place]);
    const std::uint32_t last = heap.back();
    heap.pop_back();
    if (place == heap.size()) return;
    heap[place] = last;
    // Sinking is enough, because `place` is the top or directly below it, and no node has a lower
    // priority than the top.
    sink(place);
}

}  // namespace vh::sim
