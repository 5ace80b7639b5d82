#pragma once

namespace vh::sim {

class World;

namespace unit_turn {

// Every unit that is there now acts, in order of the ids; who appears meanwhile acts from the next tick on.
void takeTurns(World& world);

}  // namespace unit_turn
}  // namespace vh::sim
