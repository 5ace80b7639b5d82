#pragma once

#include "sim/world/unit.h"

#include <cstdint>

// Flyers at war: attack runs, bombing, dogfights, and the search for a target that was lost.
namespace vh::sim {

class World;
struct Weapon;

namespace combat {

void tickAirPoint(World& world, Unit& unit);
void tickVhAirAttack(World& world, Unit& unit, const Unit* target, bool hover);
void tickAirStrike(World& world, Unit& unit, const Unit* target);

void tickAirToAir(World& world, Unit& unit, const Unit& target, const Weapon* weapon);

struct SeekBegun {
    bool seeks = false, keepsScanning = false;
};
SeekBegun seekLostTarget(World& world, Unit& unit, const Unit* lostTarget, bool keepScanning);
void seekLostPoint(World& world, Unit& unit, Fixed x, Fixed z);
void tickSeekAttack(World& world, Unit& unit, bool keepScanning);

}  // namespace combat
}  // namespace vh::sim
