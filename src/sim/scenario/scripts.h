#pragma once

namespace vh::sim {

class World;
struct Unit;

namespace scenario {

// Tells the scripts of the tick's losses and lets each take its step. What they cause in it, they hear of in
// the next tick.
void tickScripts(World& world);

// Tells the scripts of a death now, and not at the end of the tick.
void reportDeath(World& world, const Unit& unit);

}  // namespace scenario
}  // namespace vh::sim
