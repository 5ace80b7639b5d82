#pragma once

#include "sim/world/navigator/soft.h"

#include <cstdint>

// Writing the soft occupancy. Reading it is in navigator/ground/soft.h.
namespace vh::sim::nav {

// Lays the grids out for a map. It does nothing when they have that size already.
void prepareSoft(Soft& soft, std::int32_t width, std::int32_t height, std::int32_t sectorShift);

// Returns the unit's record, which is made when it has none. That may move the records of all others.
SoftStamp& softStampOf(Soft& soft, std::int32_t id);

// Covers the cells for a unit that is not stamped. Cells off the map are left out.
void stamp(Soft& soft, std::int32_t id, const SoftShape& shape);

// Takes the unit's stamp off. It does nothing for a unit that has none.
void unstamp(Soft& soft, std::int32_t id);

// Returns the counts for footprints of this size. They are made at the first call and kept true from then on.
const SoftCounts& softCountsFor(Soft& soft, std::int32_t footprintX, std::int32_t footprintZ);

}  // namespace vh::sim::nav
