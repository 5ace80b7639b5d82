#pragma once

#include "sim/types/unit_type.h"
#include "sim/world/terrain_state.h"

#include <map>
#include <string>
#include <vector>

namespace vh::sim {

// Every set of limits takes a plane of its own once it is used, and each building closes cells on all of
// them.
constexpr std::size_t maxNavClasses = 256;

NavLimits navLimitsOf(const UnitType& type);

// Gives each set of limits among the types its class. Throws when a mod has too many of them.
void buildNavClasses(Terrain& terrain, const std::map<std::string, UnitType>& types);

// Returns -1 for flyers, and for limits that no type had when the classes were made.
std::int32_t navClassIndex(const Terrain& terrain, const UnitType& type);

// Takes the ground from all grids that the map has closed for good. Call it when its cells have been marked.
void closeRim(Terrain& terrain);

// The grid that a type moves on. The first call for a class builds it, so it does not belong into a parallel
// pass.
const NavGrid& navFor(const Terrain& terrain, const UnitType* type);

// May the type stand on this one cell, by its own slope and depth too?
bool passable(const Terrain& terrain, const UnitType* type, Cell cell);

// Can a body of the type get from one point to the other (map units)? A point where it cannot stand counts as
// the nearest place within 23 cells where it can.
bool pathExists(const Terrain& terrain, const UnitType* type, float x0, float z0, float x1, float z1);

// Can it get from where it is to any place that lies no farther than so many map units from the point?
bool pathLeadsNear(const Terrain& terrain, const UnitType& type, Fixed fromX, Fixed fromZ, Fixed x, Fixed z,
                   std::int32_t distance);

// Does for all types that move what their first question would do inside a tick.
void prebuildComponents(const Terrain& terrain, const std::vector<const UnitType*>& types);

}  // namespace vh::sim
