/*
 * Finds out whether a body of a given size can get away from a place, past the buildings that
 * stand and those still planned. A first flood spreads cell by cell through a window round the
 * start and looks for an exit some way off. A second one starts at that exit and asks whether the
 * ground behind it is wide or just a pocket. Both keep their cells in a list in which each knows
 * the one before it, so the way can be read backwards from any of them.
 */
#include "server/ai/flood.h"

#include "server/ai/site_plan.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/world/world.h"

namespace vh::ai {
namespace {

using sim::Cell;
using sim::CellRect;

constexpr Cell steps[] = {{1, 0}, {-1, 0}, {0, 1}, {0, -1}};

constexpr CellRect grown(const CellRect& r, std::int32_t by) {
    return {r.x - by, r.z - by, r.width + 2 * by, r.height + 2 * by};
}

// Counts the steps, straight or diagonal, from a rectangle to a cell.
constexpr std::int32_t stepsFrom(const CellRect& r, Cell cell) {
    // A cell inside gives 0. For a rectangle over x 10 to 12, a cell at x 15 in the same rows is 3
    // steps away.
    return std::max(
        {0, r.x - cell.x, cell.x - (r.x + r.width - 1), r.z - cell.z, cell.z - (r.z + r.height - 1)});
}

void eachCellOf(const CellRect& r, const auto& visit) {
    for (std::int32_t z = r.z; z < r.z + r.height; ++z)
        for (std::int32_t x = r.x; x < r.x + r.width; ++x) visit(Cell{x, z});
}

// A byte for each cell of a part of the map.
class Window {
  public:
    explicit Window(const CellRect& cells)
        : rect(cells), bytes(static_cast<std::size_t>(cells.width * cells.height)) {}

    bool contains(Cell cell) const { return stepsFrom(rect, cell) == 0; }
    // The cell must lie in the window, as nothing is tested here. Where that is not certain,
    // valueAt gives 0 for what is outside.
    std::uint8_t& operator[](Cell cell) {
        return bytes[static_cast<std::size_t>((cell.z - rect.z) * rect.width + cell.x - rect.x)];
    }
    std::uint8_t valueAt(Cell cell) { return contains(cell) ? (*this)[cell] : 0; }
    void set(const CellRect& cells, std::uint8_t value) {
        if (overlap(cells, rect))
            eachCellOf(cells, [&](Cell cell) {
                if (contains(cell)) (*this)[cell] = value;
            });
    }

    const CellRect rect;

  private:
    std::vector<std::uint8_t> bytes;
};

// The cells whose middles lie under a building that is still to come.
std::vector<CellRect> plannedCells(Turn& turn, const FloodQuery& query) {
    std::vector<CellRect> planned;
    const auto add = [&](const SiteBox& box) {
        // Gives the first cell whose middle lies beyond the edge. A box from 2.4 to 5.6 cells has
        // its first cell at 2 and ends before 6, so it covers the four cells 2 to 5.
        const auto firstAfter = [](float edge) { return toInt32(std::floor(edge / cellSize + 0.5f)); };
        const Cell first{firstAfter(box.minX), firstAfter(box.minZ)};
        planned.push_back({first.x, first.z, firstAfter(box.maxX) - first.x, firstAfter(box.maxZ) - first.z});
    };
    std::ranges::for_each(sitePlanOf(turn).notedSites, add);
    if (query.planned) add(*query.planned);
    return planned;
}

// An even body reaches one cell further to the low side: size 4 at middle 10 covers 8 to 11, size
// 3 covers 9 to 11.
constexpr CellRect bodyAt(Cell middle, std::int32_t size) {
    return {middle.x - size / 2, middle.z - size / 2, size, size};
}

// The cells that a flood has reached, the nearest first, each with the place in the list of the one before
// it.
class Reached {
  public:
    static constexpr std::size_t start = std::numeric_limits<std::size_t>::max();

    void add(Cell cell, std::size_t before) { entries.push_back({cell, before}); }
    std::size_t size() const { return entries.size(); }
    Cell operator[](std::size_t place) const { return entries[place].cell; }

    // Goes from the given place back to the start, so the boxes come in reverse order of walking.
    // They are in map units and overlap from step to step.
    void appendWay(std::size_t place, std::int32_t bodySize, WayOut& way) const {
        for (; place != start; place = entries[place].before) {
            const CellRect body = bodyAt(entries[place].cell, bodySize);
            way.push_back({static_cast<float>(cellSize * body.x), static_cast<float>(cellSize * body.z),
                           static_cast<float>(cellSize * (body.x + body.width)),
                           static_cast<float>(cellSize * (body.z + body.height))});
        }
    }

  private:
    struct Entry {
        Cell cell;
        std::size_t before;
    };
    std::vector<Entry> entries;
};

class Flood {
  public:
    Flood(Turn& t, const FloodQuery& q, const sim::NavGrid& g) : turn(t), query(q), grid(g) {}

    FloodResult run() {
        // Must stay below the margin of the window, which is 24 cells round a factory and 32 round
        // a unit, or no exit could be found.
        constexpr std::int32_t wellAway = 20;
        markOpenCells();
        measureClearances();
        // A unit may begin at any fitting cell up to two steps round its body, so one that stands
        // a little too close to something still gets a start.
        query.factory ? seedInYard()
                      : eachCellOf(grown(start, 2), [&](Cell cell) { enter(cell, Reached::start); });
        // Without a place to begin, the answer is found but has no exit, and leadsOut takes that
        // as a yes.
        if (reached.size() == 0) return {.found = true};

        FloodResult result;
        const std::size_t limit = cellsToReach();
        // The list grows while it is read, and this makes it a queue: cells come in order of their
        // steps from the start, so the first exit is also one of the nearest.
        for (std::size_t place = 0; place < reached.size(); ++place) {
            const Cell cell = reached[place];
            const std::int32_t away = stepsFrom(start, cell);
            if (!result.exit && away >= wellAway) {
                result.exit = cell;
                reached.appendWay(place, size, result.way);
            }
            if (!result.room && query.roomDistance > 0 && away >= query.roomDistance)
                result.room = centreOf(bodyAt(cell, size));
            // Both an exit and enough cells are needed. With a limit of 300 this can first be true
            // at place 299, and a flood that dries up before stays not found. Once true it remains
            // so while the search for room goes on.
            result.found = result.exit && place + 1 >= limit;
            if (result.found && (result.room || query.roomDistance <= 0)) break;
            for (const Cell step : steps) enter({cell.x + step.x, cell.z + step.z}, place);
        }
        return result;
    }

  private:
    std::size_t cellsToReach() const {
        constexpr std::int32_t usual = 300;
        const bool needsSea = query.factory && isWaterBound(*query.factory);
        // A factory for the sea must reach a quarter of its window. With a footprint of 8 by 8 the
        // window is 56 by 56, which makes 784 cells.
        return static_cast<std::size_t>(
            query.limit.value_or(needsSea ? clearance.rect.width * clearance.rect.height / 4 : usual));
    }

    void markOpenCells() {
        eachCellOf(clearance.rect, [&](Cell cell) { clearance[cell] = grid.open(cell); });
        for (const CellRect& site : plannedCells(turn, query)) clearance.set(site, 0);
        if (!query.factory) return;
        const std::string& yard = query.factory->yardMap;
        const bool hasYard = std::ssize(yard) == start.width * start.height;
        std::size_t letter = 0;
        // The plot of the factory comes last and replaces what the grid and the planned sites said
        // of it, since the factory may itself be among them. The letters of the yard map are read
        // row by row, in the order in which eachCellOf visits. If their number does not match the
        // footprint, the whole plot stays closed.
        eachCellOf(start, [&](Cell cell) {
            clearance[cell] = hasYard && !sim::yardCloses(yard[letter++]) && grid.contains(cell) &&
                              grid.passable(grid.indexOf(cell));
        });
    }

    // Each open cell gets the side of the largest open square that begins there.
    void measureClearances() {
        const CellRect& r = clearance.rect;
        // Runs from the far corner back, because each cell needs its three later neighbours
        // finished. An open cell beside sides of 2, 3 and 2 gets 1 + 2 = 3. The last row and
        // column keep their 1, as what lies outside counts as closed.
        for (std::int32_t z = r.z + r.height - 2; z >= r.z; --z)
            for (std::int32_t x = r.x + r.width - 2; x >= r.x; --x)
                if (std::uint8_t& side = clearance[{x, z}]; side != 0)
                    side +=
                        std::min({clearance[{x + 1, z}], clearance[{x, z + 1}], clearance[{x + 1, z + 1}]});
    }

    bool fits(Cell middle) { return clearance.valueAt({middle.x - size / 2, middle.z - size / 2}) >= size; }

    // A body's place is entered once: its corner forgets its clearance, which nothing else asks for.
    void enter(Cell middle, std::size_t before) {
        if (!fits(middle)) return;
        clearance[{middle.x - size / 2, middle.z - size / 2}] = 0;
        reached.add(middle, before);
    }

    void seedInYard() {
        const Point target = centreOf(query.hint ? cellsAround(*query.hint, size, size) : start);
        const auto away = [&](Cell middle) { return distanceSq(centreOf(bodyAt(middle, size)), target); };
        std::optional<Cell> nearest;
        // Only places where the whole body lies on the plot: a width of 6 and a size of 2 give
        // five. A body larger than the plot finds none, and nothing is entered.
        eachCellOf({start.x + size / 2, start.z + size / 2, start.width - size + 1, start.height - size + 1},
                   [&](Cell middle) {
                       if (fits(middle) && (!nearest || away(middle) < away(*nearest))) nearest = middle;
                   });
        if (nearest) enter(*nearest, Reached::start);
    }

    Turn& turn;
    const FloodQuery& query;
    const sim::NavGrid& grid;
    // The order of these members matters: the start is made from the size, and the window from the
    // start.
    const std::int32_t size = bodySize(query.walker);
    const CellRect start = query.factory
                               ? cellsAround(query.at, query.factory->footprintX, query.factory->footprintZ)
                               : cellsAround(query.at, size, size);
    Window clearance{grown(start, query.factory ? 24 : 32)};
    Reached reached;
};

// See roomBeyond. The way is only for ground that is still wide with one more building on it.
bool hasRoomBeyond(Turn& turn, const FloodQuery& query, Cell from, WayOut* way) {
    constexpr std::int32_t farEnough = 64;
    constexpr std::size_t wideEnough = 2500, oneBuilding = 500;
    const sim::NavGrid& grid = navFor(turn.world.terrain, &query.walker);
    const std::int32_t size = bodySize(query.walker), before = (size - 1) / 2;
    Window closed(grown({from.x, from.z, 1, 1}, farEnough));
    // Here a cell stands for the middle of a body, so each site grows by what the body covers on
    // either side. For size 4 a site over x 10 to 12 closes the middles 9 to 14.
    for (const CellRect& site : plannedCells(turn, query))
        closed.set({site.x - before, site.z - before, site.width + size - 1, site.height + size - 1}, 1);
    closed[from] = 1;
    Reached reached;
    reached.add(from, Reached::start);
    std::size_t place = 0;
    const auto leavesTheWindow = [&] {
        const Cell cell = reached[place];
        for (const Cell step : steps) {
            const Cell next{cell.x + step.x, cell.z + step.z};
            if (!closed.contains(next)) return true;
            // A cell is marked even if the body does not fit there, so the grid is asked about it
            // only once.
            if (std::exchange(closed[next], 1) == 0 && grid.fits(next, size)) reached.add(next, place);
        }
        return false;
    };
    const std::size_t most = way ? wideEnough + oneBuilding : wideEnough;
    // Ground that goes on past the window, or has more cells than the limit, counts as wide. The
    // way is added behind what the caller already has in it.
    for (; place < reached.size(); ++place)
        if (place == most || leavesTheWindow()) {
            if (way) reached.appendWay(place, size, *way);
            return true;
        }
    if (way) way->clear();
    // All the ground has been seen. If a way was asked for, 2700 cells still give a yes, but the
    // way is emptied, the first flood's part included. At 2500 or fewer the answer is no, with or
    // without a way.
    return place > wideEnough;
}

}  // namespace

bool roomBeyond(Turn& turn, const FloodQuery& query, Cell from) {
    return hasRoomBeyond(turn, query, from, nullptr);
}

FloodResult flood(Turn& turn, const FloodQuery& query) {
    const sim::NavGrid& grid = navFor(turn.world.terrain, &query.walker);
    return grid.empty() ? FloodResult{.found = true} : Flood(turn, query, grid).run();
}

bool leadsOut(Turn& turn, const FloodQuery& query, WayOut* way) {
    FloodResult result = flood(turn, query);
    // The way to the exit must be in place first, as hasRoomBeyond adds to it or clears it.
    if (way) *way = std::move(result.way);
    return result.found && (!result.exit || hasRoomBeyond(turn, query, *result.exit, way));
}

Reach builderReach(Turn& turn, const Unit& builder) {
    const std::optional<Point>& base = turn.brain.base.centre;
    const UnitType& type = *builder.type;
    if (!turn.temper.smart || !base || type.canFly || builder.carrierId != 0) return Reach::ReachesBase;
    const sim::NavGrid& grid = navFor(turn.world.terrain, &type);
    const Point at = positionOf(builder);
    // A ship can have no path to a base on land, so the path is not asked for, and only the room
    // around the ship decides.
    const bool baseIsAshore = isWaterBound(type) && !isPassable(grid, cellsAround(*base, 1, 1));
    if (!baseIsAshore && pathExists(turn.world.terrain, &type, base->x, base->z, at.x, at.z))
        return Reach::ReachesBase;
    return flood(turn, {.walker = type, .at = at}).found ? Reach::CutOff : Reach::ShutIn;
}

}  // namespace vh::ai
