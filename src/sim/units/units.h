#pragma once

#include "sim/core/fixed.h"
#include "sim/world/tick_output.h"

#include <cstdint>
#include <optional>

namespace vh::sim {

class World;
struct Order;
struct Unit;
struct UnitType;

// The life of a unit's record. A unit that is spawned may move all others in memory: hold ids across it.
namespace units {

// Radians; without a heading the unit looks where its type and chance want. The new unit's id, or -1 when
// there is no type, no such player, no map at that place, or no memory for another script. Whether the
// player may own another unit is for the caller to ask.
std::int32_t spawn(World& world, const UnitType* type, float x, float z, std::optional<float> heading,
                   int owner, bool complete);
// True when the unit limit leaves room for one more, with `besides` others about to come.
bool mayOwnAnother(const World& world, int player, std::int32_t besides = 0);
// The same for a unit that has yet to be made, and needs a script of its own.
bool mayMakeAnother(const World& world, int player, std::int32_t besides = 0);
// Gives the unit a place in its owner's round of route searches.
void takeEntitySlot(World& world, const Unit& unit);

// A dying unit of this age has nothing left to show; one that is given it vanishes without having died.
constexpr std::int32_t retiredAge = 30000;
// Drops the records of retired units. Every pointer and reference to a unit is stale afterwards.
void compact(World& world);

// Spawns the staged armies whose tick has come.
void spawnArrivals(World& world);
void startOfTick(World& world);

void startObjectStats(World& world, Unit& unit);
void activateBuilt(World& world, std::int32_t id, bool notify);
void setActive(World& world, std::int32_t id, bool on);
Unit* setSquad(World& world, std::int32_t id, int squad);
// Id 0 marks the whole group of the player as a formation, or no longer.
void setAiGroup(World& world, int player, std::int32_t id, int group, bool on);

}  // namespace units

// Records whether the player wants the unit cloaked. Whether it really is cloaked depends on the energy at
// hand and on enemies nearby.
void setCloak(World& world, std::int32_t id, bool on);

}  // namespace vh::sim
