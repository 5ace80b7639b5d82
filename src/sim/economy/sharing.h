#pragma once

#include <cstdint>

// What a player gives to allies who have less.
namespace vh::sim {

class World;

// Energy is resource 0, metal 1; others, and players who do not exist, are ignored.
void setResourceSharing(World& world, int player, std::int32_t resource, bool on);
void setShareThreshold(World& world, int player, std::int32_t resource, float kept);  // only what lies above

namespace economy {

void vhShare(World& world);  // every two seconds

}  // namespace economy
}  // namespace vh::sim
