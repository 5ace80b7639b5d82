/*
 * Changes and counts a set of cells kept as a bitmap, 64 cells of a row to a word. Adding first
 * makes the window large enough, while removing leaves it as it is and passes over cells outside
 * it.
 */
#include "sim/world/navigator/cell_set.h"

#include "sim/world/navigator/basics.h"

#include <bit>
#include <utility>

namespace vh::sim::nav {

void CellSet::add(const CellRect& cells) {
    cover(cells);
    eachWord(cells, [this](std::size_t word, std::uint64_t bits) {
        words[word] |= bits;
        return false;
    });
}

void CellSet::remove(const CellRect& cells) {
    eachWord(cells, [this](std::size_t word, std::uint64_t bits) {
        words[word] &= ~bits;
        return false;
    });
}

std::size_t CellSet::size() const {
    std::size_t cells = 0;
    for (const std::uint64_t word : words) cells += at(std::popcount(word));
    return cells;
}

// The window only ever grows here. A single cell at x 70, z 20 asks for columns 64 to 127 and rows
// 16 to 31.
void CellSet::cover(const CellRect& cells) {
    // Sixteen rows at a time, so that a crowd that fills up row by row is not copied for each.
    Box box{cells.x & ~63, cells.z & ~15, (cells.x + cells.width - 1) | 63,
            (cells.z + cells.height - 1) | 15};
    box.include(boxOf(window));
    if (box == boxOf(window)) return;

    const CellRect old = std::exchange(window, {box.minX, box.minZ, box.width(), box.height()});
    const std::vector<std::uint64_t> oldWords =
        std::exchange(words, std::vector<std::uint64_t>(at(window.width / 64 * window.height)));
    // Both windows start at a multiple of 64 columns, so a row moves as whole words and no bits
    // need shifting.
    for (std::int32_t z = 0; z < old.height; ++z)
        std::copy_n(oldWords.begin() + z * old.width / 64, old.width / 64,
                    words.begin() + ((old.z - window.z + z) * window.width + old.x - window.x) / 64);
}

}  // namespace vh::sim::nav
