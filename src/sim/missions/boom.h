#pragma once

// Transports on the ground and on the water. Their script reaches out with a boom, and says while it is busy.
namespace vh::sim {

class World;
struct Unit;

namespace transports {

// Both play one tick of the current order, and return true when that holds the transport's body.
bool tickGroundPickup(World& world, Unit& transport);
bool tickGroundUnload(World& world, Unit& transport);

}  // namespace transports
}  // namespace vh::sim
