#pragma once

#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/aware.h"

#include <cstdint>

// The picture of all moving crowds from which one sweep of the look-ahead works.
namespace vh::sim {
class World;
}

namespace vh::sim::nav {

constexpr std::int64_t leastCrowd = 8;  // Fewer members than this get past others by their steering alone.
constexpr std::int64_t ticksPerSecond = 30, foresightSeconds = 15;

constexpr Vec middleOf(const AwareCrowd& crowd) { return {crowd.x, crowd.z}; }
constexpr Vec velocityOf(const AwareCrowd& crowd) { return {crowd.vx, crowd.vz}; }

// Returns the radius of a crowd whose members have this mean squared distance from its middle.
inline std::int64_t crowdRadius(std::int64_t scatter) {
    return rootOf(std::max<std::int64_t>(scatter, 0)) * 3 / 2 + cellSize;
}

// Measures all crowds and groups into the navigator's empty `aware`. Returns the work done.
std::uint64_t measureCrowds(World& world);

// Returns the buckets that hold the two points and all within `margin` of the rectangle between them.
Box bucketsOf(const Aware& aware, Vec a, Vec b, std::int64_t margin);

}  // namespace vh::sim::nav
