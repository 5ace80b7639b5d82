#pragma once

#include "sim/world/navigator/navigator_state.h"

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Returns the same number for equal seeds, and seldom for others. It takes their box.
constexpr std::uint32_t seedsHint(std::int32_t plane, const Box& seeds) {
    const std::uint64_t corners =
        at(seeds.minX) << 48 ^ at(seeds.minZ) << 32 ^ at(seeds.maxX) << 16 ^ at(seeds.maxZ);
    return static_cast<std::uint32_t>(hashMix(at(plane), corners));
}

// Forgets the fields that have become too old to be shared.
void ageFreshFields(Routes& routes, Tick now);

// Returns a field that another group has started within the last second, for the same seeds and under the
// same conditions, and that covers what the plan asks for. One that can be read already is preferred. Returns
// null when there is none.
const Field* sharedField(const World& world, const Group& group, const RoutePlan& plan);

}  // namespace vh::sim::nav
