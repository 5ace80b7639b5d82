#pragma once

namespace vh::sim {

class World;

// Opens a player's account. Ignored for a player who does not exist.
void setStartResources(World& world, int player, float energy, float metal);

}  // namespace vh::sim
