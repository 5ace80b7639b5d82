#pragma once

namespace vh::sim {

class World;

namespace economy {

void vhEconomyTick(World& world);  // settles the accounts that are due
void vhShare(World& world);        // what allies give each other

}  // namespace economy
}  // namespace vh::sim
