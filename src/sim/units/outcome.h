#pragma once

namespace vh::sim {

class World;
struct Unit;

// Takes a unit off its owner's count, once, whichever way it leaves.
void uncount(World& world, Unit& unit);

void countVhDeath(World& world, Unit& unit);  // for its owner and for who killed it

namespace outcome {

void update(World& world);  // who is out, and which team is left

}  // namespace outcome
}  // namespace vh::sim
