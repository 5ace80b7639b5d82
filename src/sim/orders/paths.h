#pragma once

#include "sim/search/path_grid.h"

#include <utility>
#include <vector>

// Routes for the units of a World. Whoever wants one asks once; when the unit's turn has come and a way is
// found, its order has become a row of legs.
namespace vh::sim {

class World;
struct RetailMissionState;
struct RetailRingGoal;
struct Order;
struct Unit;
struct UnitType;

// Asks for the way to a point, or to the area that the unit's order names instead. False when there is
// nothing to search: the unit does not drive, or the group navigator moves it.
bool requestPath(World& world, Unit& unit, Fixed x, Fixed z, Standing standing = Standing::GoRound);
// Asks how the unit gets back to the way that it has, overlooking those who stand about. That is a matter of
// some cells, and the whole way one of thousands. False when it has no way.
bool requestWayBack(World& world, Unit& unit);
bool pathPending(const World& world, const Unit& unit);
void cancelPath(World& world, const Unit& unit);

// The mission of an order that hears how the way to its goal goes.
RetailMissionState& pathMission(Order& order);

// The point on the middle of a ring towards which a unit goes.
std::pair<Fixed, Fixed> navigationPoint(const RetailRingGoal& ring, const Unit& unit);

namespace paths {

// Does for all of these types that drive what their first search would do inside a tick.
void prebuildGrades(World& world, const std::vector<const UnitType*>& types);

// Runs this tick's share of the route searches, and turns the routes found into legs.
void search(World& world);
// Tells the missions what came of their searches.
void drainOutcomeNotes(World& world);

}  // namespace paths
}  // namespace vh::sim
