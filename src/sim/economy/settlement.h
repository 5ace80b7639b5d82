#pragma once

namespace vh::sim {

class World;

namespace economy {

// Settles the accounts of the players who are due in this tick.
void vhEconomyTick(World& world);

}  // namespace economy
}  // namespace vh::sim
