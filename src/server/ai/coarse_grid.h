#pragma once

#include "server/ai/geometry.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace vh::sim {
class NavGrid;
}

// Ways round lakes and cliffs, found on squares of 4 x 4 cells. What stands on the ground does not count.
namespace vh::ai {

// True when the ground alone lets a body stand on all these cells.
bool isPassable(const sim::NavGrid& grid, const sim::CellRect& cells);

// A square of a coarse grid.
struct Square {
    static constexpr std::int32_t cells = 4, size = cells * cellSize;

    std::int32_t x = 0, z = 0;

    bool operator==(const Square&) const = default;
    Point centre() const { return centreOf({x * cells, z * cells, cells, cells}); }
    std::int32_t stepsTo(Square other) const {
        return std::max(std::abs(x - other.x), std::abs(z - other.z));
    }
};

// The squares in which a body of one size finds room.
class CoarseGrid {
  public:
    CoarseGrid(const sim::NavGrid& grid, std::int32_t bodySize);

    std::size_t area() const { return open.size(); }
    bool contains(Square at) const { return at.x >= 0 && at.z >= 0 && at.x < width && at.z < height; }
    std::size_t indexOf(Square at) const { return static_cast<std::size_t>(at.z * width + at.x); }
    bool passable(Square at) const { return contains(at) && open[indexOf(at)] != 0; }
    bool isClearBetween(Square from, Square to) const;
    // Returns the square of a point, or the nearest one for a point off the grid. The grid must have an area.
    Square squareAt(Point at) const;

  private:
    std::int32_t width, height;
    std::vector<std::uint8_t> open;
};

// How far it is from every square to a disc about a goal.
class DetourField {
  public:
    // The grid must outlive the field. The radius counts squares.
    DetourField(const CoarseGrid& grid, Square goal, std::int32_t radius);

    // True when the field leads near enough to this goal to be used for it.
    bool serves(const CoarseGrid& other, Square otherGoal, std::int32_t otherRadius) const;
    // Returns the corners of the way from a point, as far as the straight line is much shorter than the way.
    // There are none when it is not, or when there is no way. `reach` is how near to the goal is near enough.
    std::vector<Point> waypoints(Point from, Point to, float reach) const;

  private:
    static constexpr std::int32_t unreachable = -1;
    static constexpr std::int32_t straightStep = 2, diagonalStep = 3;

    std::int32_t costAt(Square at) const {
        return grid->contains(at) ? costs[grid->indexOf(at)] : unreachable;
    }
    float wayFrom(Square at) const { return static_cast<float>(costAt(at) * Square::size / straightStep); }
    std::optional<Square> startNear(Point at) const;
    Square downhillFrom(Square at) const;
    void spreadFrom(std::vector<Square> seeds);

    const CoarseGrid* grid;
    Square goal;
    std::int32_t radius;
    std::vector<std::int32_t> costs;
};

}  // namespace vh::ai
