#pragma once

// Flyers without orders that leave the ground for a while and land again.
namespace vh::sim {

class World;
struct Unit;

namespace missions {

// Keeps the flyer over its place while ground units need the room. Returns true when it has flown it.
bool tickRirozoLift(World& world, Unit& unit);
// Lets a flyer that holds its post rise when it cannot hit its target from the ground. Returns true when it
// has flown it.
bool tickHoldLift(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
