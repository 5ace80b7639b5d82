#pragma once

#include "sim/combat/aiming.h"

#include <cstdint>

namespace vh::sim {

struct Projectile;

// How one shot differs from the plain one.
struct ShotTweak {
    std::int16_t headingAdd = 0, pitchAdd = 0;
    bool free = false;          // paid for with the first shot of its burst
    Projectile* out = nullptr;  // takes the shot in place of the World
};

namespace combat {

// True when a shot was released. A continuation neither reloads nor counts as a shot of its own.
bool fire(World& world, Unit& unit, const WeaponTarget& target, int slot, bool continuation,
          ShotTweak tweak = {});

// A slot that a unit script turns, aims and fires. False: it has no script, fire it yourself.
bool tickScriptWeapon(World& world, Unit& unit, const WeaponTarget& target, int slot, bool automatic);
// True while the slot reloads and needs no new aim. Callers may skip it for this tick.
bool isLoading(const Unit& unit, int slot);

// Aims and fires the slots that choose their own targets.
void tickSlotWeapons(World& world, Unit& unit);
// Aims and fires the slots that aim at a point on the ground.
void tickPointWeapons(World& world, Unit& unit);

}  // namespace combat
}  // namespace vh::sim
