#pragma once

namespace vh::sim {

class World;
struct Unit;

// Takes a unit off its owner's count, once, whichever way it leaves.
void uncount(World& world, Unit& unit);

// Counts a death as its owner's loss and as the killer's kill.
void countVhDeath(World& world, Unit& unit);

namespace outcome {

// Finds out who has been defeated, and whether one team has won. A mission keeps its outcome to itself.
void update(World& world);

}  // namespace outcome
}  // namespace vh::sim
