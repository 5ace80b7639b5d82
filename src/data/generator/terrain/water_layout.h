#pragma once

#include "data/generator/draft.h"
#include "data/generator/terrain/coasts.h"

namespace vh::mapgen {

struct WaterLayout {
    Corners corners;
    std::vector<Block> lagoons;  // Blocks that were sunk to make room for an island piece.

    bool hasWater() const { return !corners.allAre(corners.area(), Ground::Land); }
};

// Decides which corners are water. Every block of the result is all land, all water, or a pattern for which
// `coasts` has terrain.
WaterLayout layWater(Draft& draft, const Coasts& coasts);

// Joins every start to the first over land, by turning as few corners into land as it can. Returns whether it
// has turned any.
bool connectStarts(Corners& corners, const std::vector<Cell>& starts);

}  // namespace vh::mapgen
