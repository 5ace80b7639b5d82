#pragma once

#include "sim/world/unit.h"

// What can be seen of work: sparks fly between the worker and what it works on, and the worker moves.
namespace vh::sim {

class World;

// Each side of a tick of work asks for a spark; the client shows as many as were asked for.
enum class SparkSide : bool { Worker, Work };
void emitConstruction(Unit& unit, SparkSide side);

void startWorkAnimation(World& world, Unit& unit, Fixed x, Fixed z);
// Tells the script that the work is over. A flyer also leaves its place above the work.
void stopWorkAnimation(World& world, Unit& unit);

}  // namespace vh::sim
