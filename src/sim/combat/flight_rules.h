#pragma once

namespace vh::sim {

class World;
struct Projectile;

namespace combat {

// One tick of a shot's way. It may end there, and take others with it.
void flyShot(World& world, Projectile& shot);

}  // namespace combat
}  // namespace vh::sim
