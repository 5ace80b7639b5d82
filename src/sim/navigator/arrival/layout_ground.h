#pragma once

#include "sim/navigator/arrival/frame.h"
#include "sim/world/navigator/plane.h"

#include <cstdint>
#include <optional>
#include <vector>

namespace vh::sim::nav {

// The ground round a goal as an arrival layout sees it. Places are given in map units along and across the
// approach, from the goal, and are tested with the plane's footprint. All work is added to `work`.
class LayoutGround {
  public:
    // `reach` is the longest walk from the goal to a place of the layout.
    LayoutGround(const Plane& plane, Vec goal, const Frame& approach, std::int64_t reach,
                 std::uint64_t& work);

    // True for a place to which a unit walks from the goal without much of a detour.
    bool isUsable(std::int64_t along, std::int64_t across) const;

    // Returns the unbroken stretch of usable places that is nearest to the approach line, within so many
    // cells of it. It is empty when there is none.
    Extent runAt(std::int64_t along, std::int64_t cells) const;

    // Returns the place before the goal, within four radii, at which the approach is less than half as wide
    // as at the goal.
    std::optional<std::int64_t> narrowing(std::int64_t radius) const;

  private:
    Cell cellAt(std::int64_t along, std::int64_t across) const;
    void measureWalks(std::int64_t reach);

    const Plane& ground;
    Vec origin;
    Frame frame;
    Cell goalCell;
    std::uint64_t& spent;
    Box box;                          // It is empty when the goal itself is closed.
    std::vector<std::int32_t> walks;  // Map units from the goal to each cell of the box, or -1.
};

}  // namespace vh::sim::nav
