#pragma once

#include "sim/core/ticks.h"

namespace vh::client {

// A point of the map in world units: x runs east, z south. A cell has 16 of them.
struct WorldPoint {
    float x = 0, z = 0;
    constexpr bool operator==(const WorldPoint&) const = default;
};

constexpr float distanceSq(WorldPoint a, WorldPoint b) {
    return (a.x - b.x) * (a.x - b.x) + (a.z - b.z) * (a.z - b.z);
}

// The map is drawn obliquely: what is h high appears h * heightRise world units further north.
constexpr float heightRise = 0.5f;

using sim::ticksPerSecond;
constexpr float tickSeconds = 1.0f / ticksPerSecond;
constexpr double radiansPerBam = 9.587379924285257e-05;  // A 16-bit angle has 65536 steps to the turn.

}  // namespace vh::client
