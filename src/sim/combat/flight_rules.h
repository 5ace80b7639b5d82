#pragma once

namespace vh::sim {

class World;
struct Projectile;

namespace combat {

// Moves a shot for one tick. It may end there, and take others with it.
void flyShot(World& world, Projectile& shot);

}  // namespace combat
}  // namespace vh::sim
