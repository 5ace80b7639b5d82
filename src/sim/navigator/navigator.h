#pragma once

#include "sim/core/fixed.h"
#include "sim/membership/membership.h"
#include "sim/navigator/steering/attack/under_fire.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/counters.h"

#include <cstdint>
#include <optional>

// The group navigator as the rest of the game sees it; docs/group-movement.md tells how it works. In a World
// without one every call does nothing, and every query answers as for an unknown unit.
namespace vh::sim::nav {

struct SlotShape;

// Gives the World a navigator. The World's first tick does so unless a test has done it before.
void create(World& world, const Tuning& tuning = {});
// Does the work that no single unit owns. It comes before the turns of the units.
void tick(World& world);
// Takes one step of a supported unit, at most at this speed.
void move(World& world, Unit& unit, Fixed pace);

// True when the unit is a member that has taken a step, or waits to become one.
bool isUnderWay(const World& world, std::int32_t id);
// True when the unit waits to register, or is not held and has got on within so many ticks.
bool advancing(const World& world, std::int32_t id, Tick ticks);
// Returns for how long a member has not got on.
Tick stillTicks(const World& world, std::int32_t id);

// Returns the member's own place at its goal.
std::optional<Position> goalPoint(const World& world, std::int32_t id);
// The same, but only for a move, a fight or a patrol that is not held up.
std::optional<Position> destinationOf(const World& world, std::int32_t id);
// Returns where an arrived unit came to rest, and the cell to which its command had sent it.
std::optional<Position> anchorGoal(const World& world, std::int32_t id);
std::optional<Cell> arrivalPoint(const World& world, std::int32_t id);

// Returns the direction in which the unit travels. Its heading may lag behind that.
Bam course(const World& world, const Unit& unit);
// Returns by how much the course has turned in this tick beyond the turn of the body.
std::int32_t courseTurnCorrection(const World& world, std::int32_t id);
// Returns when the unit last swapped places with another, or `never`.
Tick swapTick(const World& world, std::int32_t id);

// Return how the member's crowd was laid out at its goal, and the same for the crowd that was laid out last.
// The result is not `valid` when there is none.
SlotShape slotShape(const World& world, std::int32_t id);
SlotShape lastSlotShape(const World& world);

void noteFlyerEvent(World& world, FlyerEvent event);

}  // namespace vh::sim::nav
