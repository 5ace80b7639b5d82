#pragma once

#include "sim/world/navigator/basics.h"

#include <cstdint>

// Units that are moved out of another's way.
namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

struct Member;
struct Navigator;

constexpr Tick longestYield = 45;
constexpr std::uint8_t maxAnchorYields = 3;  // An arrived unit makes way so often, and then stays.

// Moves every yielding unit on by one tick, and sends those home whose asker has gone by. Call it in every
// tick.
void serviceYields(World& world);

// Asks the arrived units that the unit's footprint would cover on this cell to step aside. Either all of them
// will, or the answer is false and nothing has changed.
bool requestYield(World& world, const Unit& unit, Cell cell);

// Returns the speed at which the unit is moved, in 1/65536 map units a tick.
std::int64_t yieldSpeed(const Unit& unit);
// Sends an arrived unit to the spot, and counts that at its anchor.
void yieldAnchored(World& world, std::int32_t id, Cell spot);

// Sends a unit to the spot and counts that under the order key. It is free to go on as soon as it is there.
void part(World& world, const Unit& unit, std::uint64_t orderKey, Cell spot);
// Sends a member to the spot, where it waits until the asker has left its cell, or until the traffic has
// cleared the passage that `openingRef` names.
void stepAside(World& world, const Unit& unit, const Member& member, Cell spot, const Unit& asker,
               std::uint16_t openingRef = 0);

// Sends a member to a neighbouring cell that is free or about to be. It waits there as after stepAside.
void shove(World& world, const Unit& unit, const Member& member, Cell spot, const Unit& asker);

}  // namespace vh::sim::nav
