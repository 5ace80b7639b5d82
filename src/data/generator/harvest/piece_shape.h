#pragma once

#include "data/generator/harvest/library.h"

namespace vh::tnt {
struct Map;
}

namespace vh::mapgen::harvest {

// Returns a block's worth of the donor's heights, on the scale of the library.
Heights heightsAt(const Library& library, const Donor& donor, const tnt::Map& map, Cell origin);

// Finds the piece's kind and corner mask from its heights, and fades those. Returns false when it is too
// steep to play on, or when its border would not meet that of other pieces.
bool takeShape(Piece& piece, const Library& library);

// Returns the shades of the tiles along all four sides.
std::vector<int> edgeShadesOf(const Piece& piece);

}  // namespace vh::mapgen::harvest
