#pragma once

#include "sim/core/cells.h"

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vh::sim::nav {

// A set of cells that lie near each other, as a bitmap over a window that grows with it. Formation searches
// ask it for a hundred thousand footprints a tick, and there may be a set for every unit.
class CellSet {
  public:
    void add(const CellRect& cells);
    void remove(const CellRect& cells);
    void clear() { *this = CellSet(); }

    bool contains(Cell cell) const { return meets({cell.x, cell.z, 1, 1}); }
    // True when any cell of the rectangle is in the set.
    bool meets(const CellRect& cells) const {
        return eachWord(cells,
                        [this](std::size_t word, std::uint64_t bits) { return (words[word] & bits) != 0; });
    }
    std::size_t size() const;

  private:
    // Calls visit(word, bits) for the part of the rectangle that lies in the window, until it answers true.
    template <class Visit>
    bool eachWord(const CellRect& cells, Visit&& visit) const {
        const std::int32_t left = std::max(cells.x - window.x, 0), top = std::max(cells.z - window.z, 0);
        const std::int32_t right = std::min(cells.x + cells.width - window.x, window.width),
                           bottom = std::min(cells.z + cells.height - window.z, window.height);
        for (std::int32_t x = left; x < right; x = (x | 63) + 1) {
            const std::int32_t count = std::min(right, (x | 63) + 1) - x;
            const std::uint64_t bits = ~std::uint64_t{0} >> (64 - count) << (x & 63);
            for (std::int32_t z = top; z < bottom; ++z)
                if (visit(static_cast<std::size_t>((z * window.width + x) >> 6), bits)) return true;
        }
        return false;
    }
    void cover(const CellRect& cells);

    CellRect window;  // Its left edge and its width are multiples of 64.
    std::vector<std::uint64_t> words;
};

}  // namespace vh::sim::nav
