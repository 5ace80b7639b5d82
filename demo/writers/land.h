#pragma once

#include "base/bytes.h"
#include "demo/art/canvas.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::demo {

// The picture of a piece of land: a bank of tiles and their places, row by row.
struct TileMap {
    static constexpr int tileSize = 32;
    int tilesWide = 0, tilesHigh = 0;
    std::vector<std::uint16_t> places;
    std::vector<std::uint8_t> tiles;  // indexes, 1024 each

    std::uint8_t at(int x, int y) const {
        const std::size_t tile = places[static_cast<std::size_t>(y / tileSize) * tilesWide + x / tileSize];
        return tiles[(tile * tileSize + y % tileSize) * tileSize + x % tileSize];
    }
};

struct MapFile {
    static constexpr std::uint16_t noFeature = 0xFFFF, blocked = 0xFFFC, road = 0xFFFB;
    int width = 0, height = 0;  // cells, two by two under a tile
    int seaLevel = 0;
    std::vector<std::uint8_t> heights;
    std::vector<std::uint16_t> features;  // into featureNames, at the cell of a footprint's corner
    std::vector<std::string> featureNames;
    TileMap picture;
};

Bytes writeTnt(const MapFile& map);

// A piece of land for the map generator. Version 2 has wider cells.
Bytes writeSct(const TileMap& picture, const std::vector<std::uint8_t>& heights, int version);

// A map as players see it before the match: always 252 x 252, the map in its upper left corner.
Canvas minimap(const TileMap& picture);

}  // namespace vh::demo
