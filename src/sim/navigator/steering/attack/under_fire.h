#pragma once

// What combat tells the navigator about an attacker. Both do nothing in a World without a navigator.
namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

// Call it when the unit could stop and fire. Returns true when it is to walk on: it has a place further in,
// or it would plug a gap that its mates still have to get through.
bool walkOnShot(World& world, const Unit& unit);

// Call it when the unit stops to fire. It gives up a place in the ring that it has not got to.
void noteEngaged(World& world, const Unit& unit);

}  // namespace vh::sim::nav
