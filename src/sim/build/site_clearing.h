#pragma once

#include "sim/world/unit.h"

#include <cstdint>
#include <vector>

// Asks units to make room for a building.
namespace vh::sim {

class World;

// In map units, without the right and lower edge.
struct MapRect {
    std::int32_t x0 = 0, x1 = 0, z0 = 0, z1 = 0;
};

namespace build {

bool yieldsToSite(const World& world, const Unit& unit, int player);

struct OutsideQuery {
    MapRect rect;
    std::int32_t refX = 0, refZ = 0;                // the spot should be near it
    bool avoid[4]{};                                // sides that are no use
    const std::vector<MapRect>* claimed = nullptr;  // spots that others were sent to
};
struct MapPoint {
    std::int32_t x = 0, z = 0;
};
bool pointOutside(const World& world, const Unit& unit, const OutsideQuery& query, MapPoint& out);

void clearBuildSite(World& world, Unit& builder, const UnitType* type, Fixed x, Fixed z);
void clearSiteExit(World& world, Unit& unit, const RetailRectGoal& goal);

}  // namespace build
}  // namespace vh::sim
