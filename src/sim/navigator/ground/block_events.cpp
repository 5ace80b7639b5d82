/*
 * Finds places where units stand so densely that they form a wall, and notes each as a block event
 * with its box. Density counts covered cells by block, joins dense blocks that touch, even at a
 * corner, and drops patches that are too short. makeBlockEvents feeds it from two sources: settled
 * cells, which are used up and whose events last for a while, and resting units, whose events are
 * made anew on every call.
 */
#include "sim/navigator/grid/disjoint_sets.h"
#include "sim/navigator/ground/standing.h"

#include <algorithm>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr Tick eventLife = 1800;
constexpr std::int32_t blockShift = 4;
constexpr std::int32_t denseCells = 64;    // A quarter of a block.
constexpr std::int32_t shortestWall = 20;  // In cells. Steering finds its way round anything smaller.

// Counts covered cells in blocks of 16 x 16, and makes an event of each patch of dense blocks.
class Density {
  public:
    explicit Density(const Soft& soft)
        : cols(((soft.width - 1) >> blockShift) + 1),
          rows(((soft.height - 1) >> blockShift) + 1),
          blocks(at(cols * rows)) {}

    // Counts without looking for repeats or checking the map's edge, so callers must pass each
    // cell once and inside the map.
    void add(Cell cell) {
        Block& block = blocks[indexOfBlock(cell.x >> blockShift, cell.z >> blockShift)];
        ++block.cells;
        block.box.include(cell);
    }

    void appendEvents(Tick now, std::vector<BlockEvent>& events) const {
        DisjointSets patches = joinDenseNeighbours();
        std::vector<Box> boxes(blocks.size());
        // The boxes of a patch gather at the index that find returns for all its blocks. They
        // enclose the covered cells, not the whole blocks.
        for (std::size_t i = 0; i < blocks.size(); ++i)
            if (blocks[i].cells >= denseCells) boxes[patches.find(i)].include(blocks[i].box);
        // A single block is at most 16 cells long, so an event takes at least two dense blocks.
        // Covered cells from x 4 to 27 are 24 long and make one.
        for (const Box& box : boxes)
            if (std::max(box.width(), box.height()) >= shortestWall) events.push_back({now, box});
    }

  private:
    struct Block {
        std::int32_t cells = 0;
        Box box;
    };

    std::size_t indexOfBlock(std::int32_t col, std::int32_t row) const { return at(row * cols + col); }
    // The row needs no lower bound, since the search looks at its own row and the next. The column
    // does, for the step to the lower left.
    bool isDense(std::int32_t col, std::int32_t row) const {
        return col >= 0 && col < cols && row < rows && blocks[indexOfBlock(col, row)].cells >= denseCells;
    }

    DisjointSets joinDenseNeighbours() const {
        DisjointSets patches(blocks.size());
        for (std::int32_t row = 0; row < rows; ++row)
            for (std::int32_t col = 0; col < cols; ++col) {
                if (!isDense(col, row)) continue;
                // Four of the eight directions are enough: the other four pairs are met from the
                // other block.
                for (const Cell by : {Cell{1, 0}, Cell{-1, 1}, Cell{0, 1}, Cell{1, 1}})
                    if (isDense(col + by.x, row + by.z))
                        patches.join(indexOfBlock(col, row), indexOfBlock(col + by.x, row + by.z));
            }
        return patches;
    }

    std::int32_t cols, rows;
    std::vector<Block> blocks;
};

void noteSettled(Soft& soft, Tick now) {
    std::vector<CellIndex>& cells = soft.stillCells;
    std::ranges::sort(cells);
    cells.erase(std::unique(cells.begin(), cells.end()), cells.end());
    Density density(soft);
    for (const CellIndex cell : cells) density.add(cellOf(cell, soft.width));
    density.appendEvents(now, soft.blockEvents);
    cells.clear();
}

// True for the lowest id among the resting units on a cell, so that a shared cell counts once.
bool countsFor(const Soft& soft, CellIndex cell, std::int32_t id) {
    const auto shared = soft.sharedCells.find(cell);
    if (shared == soft.sharedCells.end()) return true;
    const auto rests = [&](std::int32_t other) { return soft.restingUnits.contains(other); };
    // Relies on the list being ascending and naming this resting unit, so that something is found.
    // With 3, 7 and 9 on a cell and 3 moving, 7 counts and 9 does not.
    return *std::ranges::find_if(shared->second, rests) == id;
}

void noteResting(Soft& soft, Tick now) {
    Density density(soft);
    for (const std::int32_t id : soft.restingUnits) {
        const Box body = boxOf(soft.softStamps[at(id)].shape.cells).clipped(soft.width, soft.height);
        for (Cell cell{0, body.minZ}; cell.z <= body.maxZ; ++cell.z)
            for (cell.x = body.minX; cell.x <= body.maxX; ++cell.x)
                if (countsFor(soft, indexOf(cell, soft.width), id)) density.add(cell);
    }
    density.appendEvents(now, soft.restingBlocks);
}

}  // namespace

bool makeBlockEvents(Soft& soft, Tick now) {
    // An event exactly eventLife ticks old still stays.
    std::erase_if(soft.blockEvents, [&](const BlockEvent& event) { return now - event.tick > eventLife; });
    if (!soft.stillCells.empty()) noteSettled(soft, now);
    soft.restingBlocks.clear();
    if (!soft.restingUnits.empty()) noteResting(soft, now);
    return !soft.blockEvents.empty() || !soft.restingBlocks.empty();
}

}  // namespace vh::sim::nav
