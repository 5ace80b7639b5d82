#pragma once

#include "sim/world/navigator/plane.h"

#include <cstdint>

namespace vh::sim {
class World;
}

// Building a plane from nothing. The result is the same however the work is cut up.
namespace vh::sim::nav {

// Empties the plane and begins a build, in place of any that was under way.
void startBuild(const World& world, Plane& plane);

// Goes on with the plane's build and returns the work done, at most the budget. Any budget above 0 makes some
// progress. The plane is ready once the build is through.
std::uint64_t advanceBuild(World& world, Plane& plane, std::uint64_t budget);

// Does both at once and returns the work.
std::uint64_t buildPlane(World& world, Plane& plane);

}  // namespace vh::sim::nav
