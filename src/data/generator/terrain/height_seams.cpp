/*
 * Levels height steps by moving both sides to their mean, with a change that shrinks away from the
 * line.
 */
#include "data/generator/terrain/height_seams.h"

#include <algorithm>

namespace vh::mapgen {

// Heights 10 and 20 with a reach of 3 have the mean 15: the lower side rises by 5, 3 and 1, the
// upper sinks by as much. A reach of 0 changes nothing.
void blendHeights(Heights& heights, Cell before, Step across, int reach, Overflow overflow) {
    const Cell after = before + across;
    if (heights[before] == heights[after]) return;
    const int mean = (heights[before] + heights[after]) / 2;
    for (const auto& [first, outwards] : {std::pair(before, across * -1), std::pair(after, across)}) {
        const int change = mean - heights[first];
        for (int distance = 0; distance < reach; ++distance) {
            std::uint8_t& height = heights[first + outwards * distance];
            const int changed = height + change * (reach - distance) / reach;
            height =
                static_cast<std::uint8_t>(overflow == Overflow::Wrap ? changed : std::clamp(changed, 0, 255));
        }
    }
}

// Bottom borders start from heights that the right ones have already changed, so the order of
// sides matters.
void smoothBlockBorders(Draft& draft) {
    for (const Side side : {Right, Bottom})
        for (const Block block : draft.blocks)
            if (draft.blocks.holds(block + towards(side)))
                for (const Cell cell : cellsOf(block).edge(side))
                    blendHeights(draft.heights, cell, towards(side), 3, Overflow::Wrap);
}

}  // namespace vh::mapgen
