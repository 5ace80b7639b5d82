#pragma once

#include "sim/core/cells.h"

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <span>
#include <vector>

namespace vh::sim {

// A body that may stand on cells which it does not hold.
struct LooseBody {
    std::int32_t id = 0;
    CellRect cells;
};

// Puts a body into a list that is in order of ids, moves it there, or takes it out.
void listBody(std::vector<LooseBody>& bodies, const LooseBody& body, bool listed);

// The loose bodies on the ground. Every step and every shot asks for those at its place, so each is also
// filed under the blocks of 8 x 8 cells that it touches. The blocks repeat every 256 cells, and so serve a
// map of any size and the ground beyond its border.
class LooseBodies {
  public:
    // Puts a body in, moves it, or takes it out.
    void list(const LooseBody& body, bool listed);
    bool empty() const { return byId.empty(); }
    // Returns the ids of the bodies that overlap these cells, ascending.
    std::vector<std::int32_t> on(const CellRect& cells) const;
    // Whether test(id) holds for any of them. Where thousands stand on top of each other, this looks at a
    // few.
    template <class Test>
    bool anyOn(const CellRect& cells, Test&& test) const {
        return !empty() && anyBlock(cells, [&](std::size_t block) {
            return std::ranges::any_of(blocks[block], [&](const LooseBody& body) {
                return overlap(body.cells, cells) && test(body.id);
            });
        });
    }
    // Returns all that overlap the cell, and some of their neighbours, in order of their ids.
    std::span<const LooseBody> around(Cell cell) const;

  private:
    static constexpr std::int32_t blockShift = 3, blocksASide = 32;

    // Calls test(index) for each block that the cells touch, until one call returns true.
    template <class Test>
    static bool anyBlock(const CellRect& cells, Test&& test) {
        const std::int32_t left = cells.x >> blockShift, top = cells.z >> blockShift;
        const std::int32_t right =
            std::clamp((cells.x + cells.width - 1) >> blockShift, left, left + blocksASide - 1);
        const std::int32_t bottom =
            std::clamp((cells.z + cells.height - 1) >> blockShift, top, top + blocksASide - 1);
        for (std::int32_t row = top; row <= bottom; ++row)
            for (std::int32_t column = left; column <= right; ++column)
                if (test(static_cast<std::size_t>((row & (blocksASide - 1)) * blocksASide +
                                                  (column & (blocksASide - 1)))))
                    return true;
        return false;
    }

    std::vector<LooseBody> byId;
    std::vector<std::vector<LooseBody>> blocks;  // There are none before the first body comes.
};

}  // namespace vh::sim
