#pragma once

#include "data/generator/terrain/water_layout.h"

namespace vh::mapgen {

// Makes room for islands, as many as the slider asks for. It raises corners and puts water round them. On a
// harvested world that has whole islands as pieces, it sinks blocks for them instead.
void addIslandSites(Draft& draft, const Coasts& coasts, const Marks<Corner>& reserved, WaterLayout& layout);

}  // namespace vh::mapgen
