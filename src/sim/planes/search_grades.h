#pragma once

#include "sim/world/terrain_state.h"

#include <cstddef>
#include <cstdint>

// The planes that path searches read. They are built once and then follow every change, so they always show
// what a fresh one would.
//
// Grades: 0 the footprint cannot stand there, 1 on something that builders could clear away, 4 on rough
// ground, at the border of the map or beside an obstacle, 6 on plain ground, 7 on a road.
namespace vh::sim {

class World;
struct Unit;

// What else but bodies stands on a cell: 7 nothing, 1 what can be cleared away, 0 what cannot.
int obstacleGrade(const Terrain& terrain, std::size_t cell);

// Something came to these cells or left them. With `counting`, it matters only to the planes that count
// bodies from before that tick.
void refreshSearchPlanes(World& world, const CellRect& cells, std::uint32_t counting = 0);

void buildSearchPlane(World& world, SearchGradePlane& plane);
void refreshSearchRect(const World& world, SearchGradePlane& plane, const CellRect& cells);
// A mobile body counts from now on. Leaves the plane as a refresh of its cells would, but ten times as fast:
// the first search for a footprint meets thousands of them in a battle.
void countStandingBody(const World& world, SearchGradePlane& plane, const Unit& body);

}  // namespace vh::sim
