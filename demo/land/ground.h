#pragma once

#include "demo/art/palette.h"
#include "demo/writers/land.h"

#include <cstdint>
#include <vector>

namespace vh::demo {

// The materials of a world. Another world is the same land in other ramps.
struct Materials {
    Ramp meadow, thicket, track, shore, rock, water;
    int beach = 5;  // pixels, at most 26
    std::uint8_t foam = colors::foam[5];
};

// What the painter needs to know of a map. Planes are cell by cell.
struct Terrain {
    int width = 0, height = 0;  // cells
    int seaLevel = 0;
    std::vector<std::uint8_t> heights;
    std::vector<double> woods;   // 0 = open ground, 1 = under trees
    std::vector<double> tracks;  // 0 = grown over, 1 = bare from wheels
};

TileMap paintGround(const Terrain& terrain, const Materials& look);

}  // namespace vh::demo
