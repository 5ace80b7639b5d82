#pragma once

#include "sim/planes/nav_classes.h"
#include "sim/planes/search_grades.h"

#include <cstddef>
#include <cstdint>

// The rule by which a single cell takes a body. A unit's step and the planes of the group navigator must
// agree on it, or a route would lead over a cell that no unit can enter.
namespace vh::sim {

// Returns the limits that decide where the type may stand, without those that only make ground rough.
inline NavLimits footingOf(const UnitType& type) {
    constexpr std::int32_t anyDepth = 10000;  // Flyers land on the water.
    const NavLimits all = navLimitsOf(type);
    return {all.maxSlope, all.maxWaterSlope, type.canFly ? anyDepth : all.maxWaterDepth, all.minWaterDepth};
}

// True when the cell is level enough, and neither too deep nor too shallow. That never changes in a match.
inline bool heightsBear(const Terrain& terrain, const NavLimits& limits, std::size_t cell) {
    const auto [lowest, highest] = terrain.cellHeights[cell];
    const std::int32_t steepest = lowest < terrain.seaLevel ? limits.maxWaterSlope : limits.maxSlope;
    return highest - lowest <= steepest && lowest >= terrain.seaLevel - limits.maxWaterDepth &&
           highest <= terrain.seaLevel - limits.minWaterDepth;
}

// True when it is also free of features that block. It does not ask for bodies.
inline bool groundBears(const Terrain& terrain, const NavLimits& limits, std::size_t cell) {
    return heightsBear(terrain, limits, cell) && obstacleGrade(terrain, cell) == 7;
}

}  // namespace vh::sim
