#pragma once

#include "sim/core/cells.h"
#include "sim/core/trig.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit.h"

namespace vh::sim {

inline CellRect footprintOf(const UnitType& type, Fixed x, Fixed z) {
    return footprintAt(x, z, type.footprintX, type.footprintZ);
}
inline CellRect footprintOf(const Unit& unit) { return footprintOf(*unit.type, unit.x, unit.z); }

// From the middle of a footprint to its corner, in map units.
inline std::int32_t halfDiagonal(const UnitType& type) {
    const std::int64_t x = type.footprintX, z = type.footprintZ;
    return static_cast<std::int32_t>(isqrt64(static_cast<std::uint64_t>(64 * (x * x + z * z))));
}

// Letters of a yard map that nobody can drive over. The others leave way for what the building makes or lets
// in.
constexpr bool yardCloses(char letter) {
    return letter == 'G' || letter == 'O' || letter == 'f' || letter == 'o' || letter == 'w';
}

// Whether the body of a building covers the cell of this letter: doors only while the yard is shut.
constexpr bool yardStands(char letter, bool yardOpen) {
    if (letter == 'C' || letter == 'c') return !yardOpen;
    return letter != '.' && letter != 'Y' && letter != 'y';
}

// The rectangles that a building of this type closes: its whole footprint, or single cells by its yard map.
template <class Visit>
void eachClosedRect(const UnitType& type, const CellRect& footprint, Visit visit) {
    if (type.yardMap.empty()) return visit(footprint);
    const char* letter = type.yardMap.data();
    for (std::int32_t z = footprint.z; z < footprint.z + footprint.height; ++z) {
        for (std::int32_t x = footprint.x; x < footprint.x + footprint.width; ++x) {
            if (yardCloses(*letter++)) visit(CellRect{x, z, 1, 1});
        }
    }
}

}  // namespace vh::sim
