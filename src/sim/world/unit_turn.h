#pragma once

namespace vh::sim {

class World;

namespace units {

// Every unit that is there now acts, in order of the ids; who appears meanwhile acts from the next tick on.
void takeTurns(World& world);

}  // namespace units
}  // namespace vh::sim
