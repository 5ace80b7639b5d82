#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <functional>
#include <numeric>

namespace vh::sim {

World::World() = default;
World::World(const World& other) = default;
World::World(World&&) = default;
World& World::operator=(World&&) = default;
World::~World() = default;

// A copy that runs out of memory half way leaves this World as it was: a client goes on drawing it.
World& World::operator=(const World& other) {
    if (this == &other) return *this;
    World copy(other);
    *this = std::move(copy);
    static_cast<TickOutput&>(output) = {};  // would show the hits of the tick that was left
    runtime.tickOpen = runtime.ticking = false;
    runtime.reclaimables = {};  // the other match may be as old and have changed as often
    return *this;
}

std::unique_ptr<const World> World::keyframe() const {
    const KeyframeScope keeping;
    auto copy = std::make_unique<World>(*this);
    copy->runtime.isKeyframe = true;
    return copy;
}

void World::restoreFrom(const World& keyframe) { *this = keyframe; }

void World::resetForMatch() {
    const World fresh;
    *this = fresh;
}

std::uint64_t World::copyOnWriteBytes() const {
    return terrain.heights.sharedBytes() + terrain.cellHeights.sharedBytes() +
           terrain.slopePlane.sharedBytes() + terrain.depthPlane.sharedBytes() +
           terrain.flightHeights.sharedBytes() + terrain.sightHeights.sharedBytes() +
           terrain.roadCells.sharedBytes() + terrain.mapFeaturePlane.sharedBytes() +
           economy.metalPlane.sharedBytes() + (navigator ? nav::sharedBytes(*navigator) : 0) +
           std::transform_reduce(terrain.searchPlanes.begin(), terrain.searchPlanes.end(), std::uint64_t{0},
                                 std::plus(),
                                 [](const SearchGradePlane& plane) { return plane.grades.sharedBytes(); });
}

}  // namespace vh::sim
