#include "data/generator/features/verdict.h"

#include <algorithm>
#include <climits>
#include <optional>

namespace vh::mapgen {

namespace {

// Marks the cells that are dry, level, not blocked by more than `passable`, and in sight. High ground is
// drawn further up the screen, so it can leave the top of the map; low ground can leave the bottom.
Marks<Cell> goodCells(const Draft& draft, const Obstacles& obstacles, Obstacle passable) {
    const Heights& heights = draft.heights;
    const auto screenRow = [&](Cell cell) { return cell.y * 16 - heights[cell] / 2; };
    Marks<Cell> good(heights.area());
    for (const Cell cell : Area<Cell>{{}, heights.width - 2, heights.height}) {
        if (cell.x == 0) draft.checkStop();
        const Cell below{cell.x, std::min(cell.y + 1, heights.height - 1)};
        const auto [low, high] =
            std::minmax({heights[cell], heights[cell + east], heights[below], heights[below + east]});
        good[cell] =
            low > draft.seaLevel && high - low <= 15 && obstacles[cell] <= passable && screenRow(cell) >= 0;
    }
    for (Cell cell : heights.area().edge(Bottom))
        for (; screenRow(cell) > (heights.height - 8) * 16; --cell.y) good[cell] = good[cell - south] = false;
    return good;
}

// Marks the cells at which a footprint of 3 x 3 good cells begins.
Marks<Cell> usableCells(Marks<Cell> cells) {
    for (const Step step : {east, south})
        for (const Cell cell : cells.area())
            cells[cell] = cells.area().holds(cell + step * 2) && cells[cell] && cells[cell + step] &&
                          cells[cell + step * 2];
    return cells;
}

std::optional<Cell> footholdOf(Cell start, const Marks<Cell>& usable) {
    const Cell wished = start - Step{1, 1};
    std::optional<Cell> best;
    int nearest = INT_MAX;
    for (const Cell cell : Area<Cell>::around(wished, 3)) {
        const Step way = cell - wished;
        if (!usable[cell] || way.x * way.x + way.y * way.y >= nearest) continue;
        nearest = way.x * way.x + way.y * way.y;
        best = cell;
    }
    return best;
}

constexpr std::uint8_t noArea = 0, unvisited = 1;

void flood(Marks<Cell>& areas, Cell from, std::uint8_t number) {
    areas[from] = number;
    for (std::vector<Cell> open{from}; !open.empty();) {
        const Cell cell = open.back();
        open.pop_back();
        for (const Side side : sides) {
            const Cell next = cell + towards(side);
            if (!areas.area().holds(next) || areas[next] != unvisited) continue;
            areas[next] = number;
            open.push_back(next);
        }
    }
}

// Returns for each start a number for the buildable land that it stands on, or `noArea`. Starts have the same
// number when one can drive from one to the other.
std::vector<std::uint8_t> buildableAreas(const Draft& draft, const Obstacles& obstacles, Obstacle passable) {
    Marks<Cell> areas = usableCells(goodCells(draft, obstacles, passable));
    std::vector<std::uint8_t> ofStarts;
    std::uint8_t last = unvisited;
    for (const Cell start : draft.starts) {
        const std::optional<Cell> foothold = footholdOf(start, areas);
        if (foothold && areas[*foothold] == unvisited) flood(areas, *foothold, ++last);
        ofStarts.push_back(foothold ? areas[*foothold] : noArea);
    }
    return ofStarts;
}

// Water may part the starts, since ships can cross it. Lava and cliffs may not.
bool mustBeJoined(const Draft& draft) {
    const bool hasSea = draft.seaLevel > 0;
    if (hasSea && lavaWorld(draft.recipe.world) && draft.has(versions::ownStreams)) return true;
    return draft.rules && !(hasSea && std::ranges::min(draft.heights.values) <= draft.seaLevel);
}

bool partsAny(const std::vector<std::uint8_t>& before, const std::vector<std::uint8_t>& after) {
    for (std::size_t i = 0; i < before.size(); ++i)
        for (std::size_t j = i + 1; j < before.size(); ++j)
            if (before[i] != noArea && before[i] == before[j] && (after[i] == noArea || after[i] != after[j]))
                return true;
    return false;
}

}  // namespace

Verdict judge(const Draft& draft, const Obstacles& obstacles) {
    Verdict verdict;
    // A coast that lacks pieces is flooded, and the flood does not stop at a start.
    if (draft.rules && !draft.rules->openSea)
        verdict.ok = std::ranges::all_of(draft.starts, [&](Cell start) { return draft.isDry(start); });

    const bool verify = mustBeJoined(draft);
    const bool hasCarried = draft.rules && std::ranges::count(obstacles.values, Obstacle::Carried) > 0;
    if (!verify && !hasCarried) return verdict;
    const std::vector<std::uint8_t> areas = buildableAreas(draft, obstacles, Obstacle::Carried);
    if (verify)
        verdict.ok &=
            areas.front() != noArea && std::ranges::count(areas, areas.front()) == std::ssize(areas);
    if (hasCarried) verdict.redo = partsAny(areas, buildableAreas(draft, obstacles, Obstacle::None));
    return verdict;
}

}  // namespace vh::mapgen
