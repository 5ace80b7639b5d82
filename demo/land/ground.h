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
    bool molten = false;  // a dark crust with cracks that glow, in place of water
};

// What the painter needs to know of a map. Planes are cell by cell.
struct Terrain {
    int width = 0, height = 0;  // cells
    int seaLevel = 0;
    std::vector<std::uint8_t> heights;
    std::vector<double> woods = {};    // 0 = open ground, 1 = under trees; empty = no trees
    std::vector<double> tracks = {};   // 0 = grown over, 1 = bare from wheels; empty = no tracks
    std::vector<double> variety = {};  // 0 = no dry patches here, 1 = as they come; empty = everywhere
    // Cells on each side that are not painted and only lend the rest their view. Land with a margin is a
    // piece that must fit any other: it has no dry patches near its border.
    int margin = 0;
    std::uint32_t seed = 5;  // of the dry patches
};

// Between the corners of the cells, at a place in map units.
double heightAt(const std::vector<std::uint8_t>& heights, int width, int height, double x, double z);

TileMap paintGround(const Terrain& terrain, const Materials& look);

}  // namespace vh::demo
