#pragma once

namespace vh::sim {

class World;

namespace economy {

void vhEconomyTick(World& world);  // settles the accounts that are due

}  // namespace economy
}  // namespace vh::sim
