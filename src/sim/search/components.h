#pragma once

#include "sim/core/cells.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <utility>
#include <vector>

namespace vh::sim {

class NavGrid;

// Which places of a grid are connected for a square body of one size.
//
// Buildings change a grid all match long, and a million cells are far too many to label after each. So the
// map is cut into tiles. A tile keeps its free cells as runs and knows which of them hang together inside it:
// its parts. A change is worked out again only for the tiles it touches. The parts of all tiles, some
// thousands, are joined across the borders, and even that only when a tile has other parts or other contacts
// than before. The result depends on the grid alone, never on the way to it.
class CompGrid {
  public:
    explicit CompGrid(std::int32_t size) : bodySize(size) {}

    // The number of the region in which a body with its middle on this cell stands, -1 where none fits. A
    // later change may renumber the regions.
    std::int32_t componentAt(Cell middle) const;

    // Returns the region of the cell or, where no body fits there, of the nearest cell within 23 that has
    // one.
    std::int32_t componentNear(Cell middle) const;

    // Takes over what has changed on the grid since the last call.
    void follow(const NavGrid& grid);

    static constexpr std::int32_t tileWidth = 64, tileHeight = 32;  // a row of a tile fits one word
    static std::size_t tilesAlong(std::int32_t cells, std::int32_t tile) {
        return static_cast<std::size_t>((cells + tile - 1) / tile);
    }

  private:
    // Neighbouring cells of a row, counted within the tile, on which the north-western corner of the body may
    // lie.
    struct Run {
        std::uint8_t first, last;
        std::uint16_t part;
    };
    using Contacts = std::vector<std::pair<std::uint16_t, std::uint16_t>>;  // part here, part there
    struct Tile {
        std::vector<Run> runs;
        std::array<std::uint16_t, tileHeight + 1> rowStart{};
        std::uint16_t parts = 0;
        std::uint32_t firstPart = 0;  // parts of all tiles before it
        Contacts east, south;

        const Run* row(std::size_t z) const { return runs.data() + rowStart[z]; }
    };

    void scan(Tile& tile, const std::uint8_t* clearances, std::size_t columns, std::size_t rows);
    bool touchEast(Tile& tile, const Tile& east);
    bool touchSouth(Tile& tile, const Tile& south);
    bool replace(Contacts& contacts);
    void join();

    std::int32_t bodySize;
    std::int32_t width = 0, height = 0;
    std::size_t tilesX = 0;
    std::uint64_t revision = 0;
    std::vector<Tile> tiles;
    std::vector<std::uint32_t> component;  // by part, all tiles in order

    // Scratch.
    std::vector<std::uint32_t> parents;
    Contacts found;
};

}  // namespace vh::sim
