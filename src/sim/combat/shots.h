#pragma once

#include "sim/world/combat_state.h"
#include "sim/world/tick_output.h"

#include <cstddef>
#include <cstdint>

// Shots on their way.
namespace vh::sim {

class World;
struct Unit;

namespace combat {

// Fires the shots that bursts still owe, then moves every shot in the order of firing.
void tickProjectiles(World& world);

// Returns null when the shot has ended.
const Projectile* shotBySerial(const World& world, std::uint32_t serial);

// Whether nothing stands between two points, but for the ground close to either end.
bool chordClear(const World& world, const Point3& from, const Point3& to, const Weapon& weapon,
                std::int64_t nearStart, std::int64_t nearEnd, const Unit& target);

}  // namespace combat
}  // namespace vh::sim
