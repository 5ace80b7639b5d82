/*
 * Works out which single cells can be stood on: those with ground that bears and no standing part
 * of a structure over them. countStructure keeps the number of such parts per cell, which
 * writeOpen reads, so structures must be counted before the cells under them are computed.
 * computeCells handles a rectangle on the calling thread, and computeRows shares many rows among
 * the workers.
 */
#include "sim/navigator/ground/open_cells.h"

#include "sim/planes/footing.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

namespace vh::sim::nav {

namespace {

constexpr std::uint64_t rowsInJob = 16;

// Workers call this, so it takes the cells ready for writing.
std::uint64_t writeOpen(const World& world, const Plane& plane, const CellRect& cells, std::uint8_t* open) {
    // Null counts mean that no cell has a structure over it.
    const std::uint16_t* const structures = world.navigator->ground.structuresOver.data();
    // The last column and row have no corners beyond them, and stay closed.
    const Box box = boxOf(cells).clipped(plane.width - 1, plane.height - 1);
    if (box.empty()) return 0;
    for (std::int32_t z = box.minZ; z <= box.maxZ; ++z) {
        const std::size_t first = at(plane.indexOf({box.minX, z}));
        for (std::size_t cell = first; cell < first + at(box.width()); ++cell)
            open[cell] =
                (!structures || structures[cell] == 0) && groundBears(world.terrain, plane.limits, cell);
    }
    return at(box.width() * box.height());
}

}  // namespace

// A count, not a flag, lets one of two overlapping structures go while the cell stays covered.
// Removal must pass the same type, cells and yardOpen as the adding did, or counts are left
// behind.
void countStructure(World& world, const StructureStamp& structure, std::int32_t weight) {
    const std::int32_t width = world.terrain.mapWidth, height = world.terrain.mapHeight;
    auto& grid = world.navigator->ground.structuresOver;
    grid.resize(at(width * height));
    std::uint16_t* const counts = grid.edit();
    everyYardCell(*structure.type, structure.cells, [&](char letter, Cell cell) {
        if (yardStands(letter, structure.yardOpen) && Box{0, 0, width - 1, height - 1}.contains(cell)) {
            std::uint16_t& count = counts[indexOf(cell, width)];
            count = static_cast<std::uint16_t>(count + weight);
        }
        return true;
    });
}

std::uint64_t computeCells(const World& world, Plane& plane, const CellRect& cells) {
    return writeOpen(world, plane, cells, plane.open.edit());
}

void computeRows(World& world, Plane& plane, std::int32_t first, std::int32_t end) {
    // Fetched once before the workers start. Their chunks are separate rows, so no two write the
    // same cell.
    std::uint8_t* const open = plane.open.edit();
    const auto writeRows = [&](std::uint64_t from, std::uint64_t to, std::uint32_t) {
        // Chunks count from `first`: with first 40, the chunk from 16 to 32 starts at row 56.
        const auto top = first + static_cast<std::int32_t>(from),
                   count = static_cast<std::int32_t>(to - from);
        writeOpen(world, plane, {0, top, plane.width, count}, open);
    };
    const std::uint64_t rows = at(end - first);
    if (rows < 2 * rowsInJob) return writeRows(0, rows, 0);

    SimPool& pool = world.simPool();
    if (const std::uint32_t seed = world.navigator->tuning.parPerturb)
        pool.shuffle(static_cast<std::int32_t>(seed));
    // Rounds up: 40 rows make 3 chunks, the last of 8 rows. Shuffling the pool cannot alter the
    // result, as no chunk reads what another writes.
    pool.forChunks((rows + rowsInJob - 1) / rowsInJob, rowsInJob, rows, writeRows);
}

}  // namespace vh::sim::nav
