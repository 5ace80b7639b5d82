#pragma once

#include <cstdint>

// What a scenario may do to a World that no player can.
namespace vh::sim {

class World;
struct Unit;
struct UnitType;

namespace scenario {

struct Area;

// Creates a finished unit whose footprint begins on the first free cell of the area, or on its middle cell
// when none is free. Returns its id, or 0 when the player may own no more or it would stand off the map.
std::int32_t createUnit(World& world, const UnitType& type, int player, const Area& area);

// A cause of death that leaves neither explosion nor wreck.
constexpr std::uint8_t withoutTrace = 0;
// The unit dies at once, and the scripts hear of it at once and only once.
void destroyUnit(World& world, std::int32_t id, std::uint8_t cause);

// Adds health to the unit, up to its maximum. Only the low 16 bits of `points` count.
void healUnit(Unit& unit, std::int32_t points);
// Armour helps as it does against weapons. A finished unit dies of it in its next turn.
void damageUnit(World& world, Unit& unit, std::int32_t points);

// Puts the player out of the match. In a scenario his units vanish; returns true when there were any.
bool forceDefeat(World& world, int player);

}  // namespace scenario
}  // namespace vh::sim
