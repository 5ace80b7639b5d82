#pragma once

namespace vh::sim {

class World;
struct Unit;

namespace missions {

// The fighting side of a unit's current order. True when the fight holds its body: it takes no other step.
bool tickCombat(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
