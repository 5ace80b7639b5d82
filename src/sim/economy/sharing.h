#pragma once

#include <cstdint>

namespace vh::sim {

class World;

// What a player gives to allies who run short. Metal is resource 0, energy 1; others, and players who do not
// exist, are ignored.
void setResourceSharing(World& world, int player, std::int32_t resource, bool on);
void setShareThreshold(World& world, int player, std::int32_t resource, float kept);  // only what lies above

}  // namespace vh::sim
