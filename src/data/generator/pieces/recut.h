#pragma once

#include "data/generator/pieces/quilt.h"

namespace vh::mapgen {

// The border between a block and its neighbour to the right or below.
struct Join {
    Block before;
    Side side;

    Block after() const { return before + towards(side); }
};

// Returns the upright borders column by column, then the level ones row by row.
std::vector<Join> joinsOf(const Area<Block>& blocks);

// Hides the straight lines between blocks. The donors on both sides of a border run on for a few tiles, and
// the seam moves to the crooked cut through that band along which their colours differ least. This is the
// minimum-error boundary cut of texture quilting, on whole tiles.
void recutSeams(Quilt& quilt);

}  // namespace vh::mapgen
