/*
 * Declares the hooks for showing work: an emission for either side, and an animation started with
 * a point.
 */
#pragma once

#include "sim/world/unit.h"

namespace vh::sim {

class World;

namespace build {

enum class SparkSide : bool { Worker, Work };
void emitConstruction(World& world, Unit& unit, SparkSide side);
void startWorkAnimation(World& world, Unit& unit, Fixed x, Fixed z);
void stopWorkAnimation(World& world, Unit& unit);

}  // namespace build
}  // namespace vh::sim
