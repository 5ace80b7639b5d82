#pragma once

#include "sim/world/unit.h"

// What can be seen of work: the worker sprays, and its script moves it.
namespace vh::sim {

class World;

// Asks the client for one more pulse of spray.
inline void spray(Unit& worker) { ++worker.work.sprayPulses; }

void startWorkAnimation(World& world, Unit& unit, Fixed x, Fixed z);
// Tells the script that the work is over. A flyer also leaves its place above the work.
void stopWorkAnimation(World& world, Unit& unit);

}  // namespace vh::sim
