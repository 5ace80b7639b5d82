#pragma once

#include "sim/world/navigator/plane.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// What lies around a cell of a plane. All of these take cells off the map too.
namespace vh::sim::nav {

class SoftView;

// Returns a passable cell on the nearest square ring around `from` that has one, or noCell. Within 24 cells
// it takes any; farther out it looks only when given a label, and only for that one. The cells of the rings
// are added to `work`, which is `nearestWork` for most callers.
CellIndex nearestLegal(const Plane& plane, Cell from, std::int32_t label, std::uint64_t& work);

// Returns the cell of a component that is nearest in a straight line, or noCell when the label names none.
CellIndex nearestReachable(const Plane& plane, Cell from, std::int32_t label, std::uint64_t& work);

// True when the footprint cannot stand on the cell for any other reason than a few trees or rocks, which a
// column flows round without changing its course.
bool wallOrigin(const World& world, const Plane& plane, Cell cell);

struct NearObstacle {
    static constexpr std::int32_t farthest = 32;

    std::int32_t ring = farthest + 1;   // The distance in cells.
    std::int32_t awayX = 0, awayZ = 0;  // Points away from all obstacles at that distance.
    constexpr bool operator==(const NearObstacle&) const = default;
};

// Returns the nearest cells on which the footprint cannot stand, because of the plane or of what `soft` sees.
NearObstacle nearObstacle(const Plane& plane, const SoftView& soft, Cell cell);

}  // namespace vh::sim::nav
