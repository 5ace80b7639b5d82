#pragma once

#include "sim/search/path_grid.h"

#include <span>

namespace vh::sim {

struct PathStart {
    PathCell cell;
    Bam heading = 0;  // of the driven end: opposite to the way the unit's model faces
};

// What path searches ask of the World. Units are named by their ids.
class PathHost {
  public:
    virtual ~PathHost() = default;

    // The units of a player in the order in which they are served; below 1 = an empty seat.
    virtual std::span<const std::int32_t> seats(int player) const = 0;
    // Whether the unit's search may begin now.
    virtual bool admits(std::int32_t unit) = 0;

    // A search begins. From here to `release` the classes are asked for this unit alone.
    virtual PathStart prepare(std::int32_t unit, Standing standing) = 0;
    // How a body that begins at the cell would stand: 0 to 3 not at all, which must be the answer outside the
    // grid, 4 on rough ground, 5 in the way of another body, 6 on plain ground, 7 on a road.
    virtual int classOf(std::int32_t unit, PathCell cell) = 0;
    virtual void release(std::int32_t unit) = 0;

    virtual void deliver(std::int32_t unit, const PathRoute& route, Fixed targetX, Fixed targetZ) = 0;
};

}  // namespace vh::sim
