#pragma once

#include <cstdint>

namespace vh::sim {

class World;
struct RetailSightFootprint;

// The players with whom a player shares its view, itself among them, as bits. 0 for nobody's units.
std::uint16_t viewShareMask(const World& world, int player);

namespace sight {

// The tick's entry for all that players see and have seen.
void updateNavigationExploration(World& world);

void updateExplorationPlane(World& world);
// The player knows the whole map, or only what its team sees at this moment.
void setMapExplored(World& world, int player, bool explored);
void updateViewCounts(World& world);

// Tells those who draw the fog where it may have changed.
void markViewDirty(World& world, const RetailSightFootprint& footprint);

}  // namespace sight
}  // namespace vh::sim
