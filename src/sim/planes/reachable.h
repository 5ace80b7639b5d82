#pragma once

#include "sim/core/cells.h"

#include <cstdint>

namespace vh::sim {

class NavGrid;
class World;
class CompGrid;
struct Unit;

// The part of the map that a unit can drive to. Valid until something is built or removed.
class Reachable {
  public:
    Reachable(const World& world, const Unit& unit);

    // False when there is no ground for the unit within two cells of it.
    bool isKnown() const { return region >= 0; }
    // True when the unit can get to where its footprint would begin on this cell.
    bool has(Cell first) const { return regionAt({first.x + size / 2, first.z + size / 2}) == region; }

  private:
    std::int32_t regionAt(Cell middle) const;

    std::int32_t size;
    const NavGrid& grid;
    const CompGrid* regions = nullptr;
    std::int32_t region = -1;
};

}  // namespace vh::sim
