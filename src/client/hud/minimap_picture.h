#pragma once

#include "data/art/palette.h"

#include <stop_token>
#include <vector>

namespace vh::tnt {
struct Map;
}

namespace vh::client {

// The whole map in small, no side longer than 1024 texels unless the map has more tiles than that.
struct MapPicture {
    gaf::Image image;
    float mapWidth = 1, mapHeight = 1;  // What it covers, in world units.

    // The mean colour of each tile, row by row.
    std::vector<gaf::Color> tileColours;
    int tilesWide = 0, tilesHigh = 0;
};

// From the map's tiles, else from the minimap that it stores, else black. Unfinished when told to stop.
MapPicture paintMap(const tnt::Map& map, const gaf::Palette& palette, const std::stop_token& stop);

}  // namespace vh::client
