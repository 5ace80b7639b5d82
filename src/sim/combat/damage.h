#pragma once

#include "sim/world/unit.h"

#include <cstdint>
#include <vector>

namespace vh::sim {

class World;
struct Weapon;

namespace combat {

// What one hit does to all whom it reaches.
struct Blow {
    const Weapon& weapon;
    Unit* shooter = nullptr;  // null: nobody whom the victims could blame
    std::int32_t ownerPlayer = 0;
    Fixed x, z;
    std::vector<std::int32_t>& newlyAttacked;
    std::int64_t toOwnSide = 0, toOthers = 0;  // damage so far
};

// Returns what is left of the damage while the victim's script has closed its armour.
std::int64_t armoured(const World& world, const Unit& victim, std::int64_t damage);

// `share` is what is left of the weapon's power where the victim stands, 1 at most.
void strike(World& world, Blow& blow, Unit& victim, float share);

}  // namespace combat
}  // namespace vh::sim
