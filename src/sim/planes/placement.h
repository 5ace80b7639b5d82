#pragma once

#include "sim/types/unit_type.h"
#include "sim/world/terrain_state.h"

#include <cstddef>
#include <cstdint>
#include <optional>
#include <vector>

// Where units can stand and buildings find the ground they need. Whether something can be built at a place,
// with all that may be in its way, is answered in build_site.h.
namespace vh::sim {

class World;
struct Unit;

inline bool isStructure(const UnitType& type) { return type.maxVelocity <= Fixed(); }

// Does the ground suit a building, or a ship with a yard map? Asks for nothing that stands there.
bool yardTerrainFits(const Terrain& terrain, const UnitType* type, float x, float z);

// True when no unit can ever stand on all these cells: some lie beyond the rim of the map, or in lava.
// Buildings may stand at the rim.
bool isOffLimits(const Terrain& terrain, const CellRect& body);

// True when the walls of the factory leave room for the body, once its yard is open. One that stands outside
// has it too.
bool fitsYard(const Unit& factory, const CellRect& body);

// Could a body of the type stand with its first cell here, now? The unit `self` is not in its way, and with
// `mobileBlockersOk` neither is anybody else who can move.
bool mobilePlacement(const World& world, const UnitType& type, std::int32_t self, Cell first,
                     bool mobileBlockersOk = false);

// Units on their way to a place near a point, and where they will stand. `reach` counts on either axis.
struct ArrivingUnit {
    const UnitType* type = nullptr;
    Fixed x, z;
};
std::vector<ArrivingUnit> arrivalsNear(const World& world, Fixed x, Fixed z, std::int32_t reach);

// How far out, in map units, a unit leaves the door of its factory clear for the next: the faster it is, the
// farther it goes.
std::int32_t clearOfDoor(const UnitType& type);

struct ExitSpot {
    float x = 0, z = 0;  // map units
};

// The nearest free place around a point for a unit that is set down there. One that leaves its factory by
// itself goes on until the door is clear, and not where others are about to arrive.
std::optional<ExitSpot> exitSpot(const World& world, const UnitType& type, float x, float z,
                                 std::int32_t leavingUnit = 0);

// The rules that building sites share with these.

// Calls visit(letter, cell) for the cells that the type takes of its footprint, row by row, until one of them
// answers false. Without a yard map it takes them all.
template <class Visit>
bool everyYardCell(const UnitType& type, const CellRect& footprint, Visit&& visit) {
    std::size_t i = 0;
    for (std::int32_t z = footprint.z; z < footprint.z + footprint.height; ++z)
        for (std::int32_t x = footprint.x; x < footprint.x + footprint.width; ++x, ++i) {
            const char letter = type.yardMap.empty() ? 'o' : type.yardMap[i];
            if (letter != '.' && !visit(letter, Cell{x, z})) return false;
        }
    return true;
}

// True when the site lies on the map. A building must also stay one cell away from the border.
bool siteOnMap(const Terrain& terrain, const UnitType& type, const CellRect& site);

// The ground under the footing of a building may slope a little, and what has no footing of its own, such as
// a yard, must not rise above it. Without any footing the building floats.
bool yardSuitsGround(const Terrain& terrain, const UnitType& type, const CellRect& site);

// Whether a position lies nearer to a point (map units) than the radius. Single precision throughout, or
// peers could differ.
inline bool isWithin(float radius, float x, float z, Fixed otherX, Fixed otherZ) {
    const float dx = otherX.toFloat() - x, dz = otherZ.toFloat() - z;
    return radius * radius > dx * dx + dz * dz;
}

}  // namespace vh::sim
