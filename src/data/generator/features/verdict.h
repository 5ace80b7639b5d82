#pragma once

#include "data/generator/draft.h"

namespace vh::mapgen {

// What blocks a cell: nothing, a feature that came with a piece, or one that the generator has placed.
enum class Obstacle : std::uint8_t { None, Carried, Placed };
using Obstacles = Grid<Cell, Obstacle>;

struct Verdict {
    bool ok = true;  // False when a start is drowned, or the starts are parted and no ship could join them.
    bool redo = false;  // True when it is the features that came with the pieces which part two starts.
};

Verdict judge(const Draft& draft, const Obstacles& obstacles);

}  // namespace vh::mapgen
