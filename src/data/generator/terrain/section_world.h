#pragma once

#include "data/generator/terrain/sections.h"

namespace vh::mapgen {

// Makes the terrain of a section world: a carpet of level ground, and on it the sea, islands and hills.
void laySections(Draft& draft, const Stock& stock, const Colours& colours);

}  // namespace vh::mapgen
