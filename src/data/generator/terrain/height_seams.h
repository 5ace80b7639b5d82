#pragma once

#include "data/generator/draft.h"

namespace vh::mapgen {

// What becomes of a height that leaves 0 to 255. Maps of the older recipes depend on its wrapping round.
enum class Overflow { Wrap, Clamp };

// Evens out the step between a cell and the next one in that direction. Both get their mean, and the change
// fades out over `reach` cells on either side, those two included.
void blendHeights(Heights& heights, Cell before, Step across, int reach, Overflow overflow);

// Blends the heights across every border between two blocks, over three cells on either side.
void smoothBlockBorders(Draft& draft);

}  // namespace vh::mapgen
