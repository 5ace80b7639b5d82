#pragma once

#include "sim/navigator/arrival/claimant.h"
#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/point.h"

#include <cstdint>
#include <span>

// The search for one member's cell in a formation, and the queue of those who wait for it. All searches of a
// tick share one budget.
namespace vh::sim::nav {

// Returns the free cell of the component `label` that is nearest to `wanted` and within the point's spread of
// its goal, or noCell.
CellIndex formationCell(World& world, const Plane& plane, std::int32_t label, const Point& point, Vec wanted);

// Makes the cell the place of a member that holds none.
void takeFormation(World& world, const Unit& unit, Member& member, CellIndex cell);

// Returns the member's entry in the point's layout, or null.
const LayoutSlot* layoutSlotOf(const Point& point, std::int32_t unit);

// Places the first members of the list and queues the others.
void placeOrQueue(World& world, Point& point, std::span<const std::int32_t> units);
// Places the member when the tick's budget allows, and queues it otherwise.
void placeWithinBudget(World& world, Point& point, Member& member);

// Opens the tick's budget and spends it on the queues of all points in turn. Only a tick's first call counts.
void serveHandOut(World& world);

}  // namespace vh::sim::nav
