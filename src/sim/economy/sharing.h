#pragma once

#include <cstdint>

// What a player gives to allies who have less.
namespace vh::sim {

class World;

// Energy is resource 0, metal 1; others, and players who do not exist, are ignored.
void setResourceSharing(World& world, int player, std::int32_t resource, bool on);
// Sets how much of the resource the player keeps; only the rest is shared.
void setShareThreshold(World& world, int player, std::int32_t resource, float kept);

namespace economy {

// Passes surplus resources on to allies. It runs every two seconds.
void vhShare(World& world);

}  // namespace economy
}  // namespace vh::sim
