#pragma once

#include "data/generator/grid.h"

#include <array>
#include <cstdint>
#include <optional>
#include <vector>

// Land and water are decided on the corners of the blocks. Each block then gets a piece of terrain whose four
// corners show the same pattern, as in marching squares.
namespace vh::mapgen {

// The corners of a block that are land: 1 top left, 2 top right, 4 bottom left, 8 bottom right.
using CornerMask = std::size_t;
constexpr CornerMask allWater = 0, allLand = 15;
constexpr std::array<CornerMask, 4> straightCoasts{3, 5, 10, 12}, capes{1, 2, 4, 8}, bays{7, 11, 13, 14};

// Returns the two corners at the ends of a side.
constexpr CornerMask cornersOn(Side side) { return std::array<CornerMask, 4>{3, 12, 5, 10}[side]; }
// Returns the cell of a piece of 32 x 32 cells that lies in one of its corners, which are counted from 0.
constexpr Cell cornerCell(int corner) {
    return {corner % 2 * (blockCells - 1), corner / 2 * (blockCells - 1)};
}

// Numbers of sections, or of pieces.
using Choices = std::vector<std::size_t>;

// The terrain that a world has for its sea and its shores.
struct Coasts {
    std::array<Choices, 16> sets;  // By corner mask. The set of all land stays empty.
    Choices islandPieces;          // Water along their border, and land within.
    int minLevel = 255;            // The lowest height in any of them.
    bool waterOn = false;          // True when this map is to have water, and can.
    bool hasLand = true;           // False when the world has no terrain for a block that is all land.

    bool hasAll(const std::array<CornerMask, 4>& masks) const {
        return std::ranges::none_of(masks, [this](CornerMask mask) { return sets[mask].empty(); });
    }

    // A world without terrain of open water makes its sea from one tile of a coast.
    struct WaterTile {
        std::size_t coast;
        Tile tile;
    };
    std::optional<WaterTile> waterTile() const {
        for (CornerMask mask = 1; mask < allLand; ++mask) {
            if (sets[mask].empty()) continue;
            int corner = 0;
            while (mask >> corner & 1) ++corner;
            return WaterTile{sets[mask].front(), tileOf(cornerCell(corner))};
        }
        return std::nullopt;
    }
};

enum class Ground : std::uint8_t { Water, Land };
using Corners = Grid<Corner, Ground>;

inline CornerMask maskOf(const Corners& corners, Block block) {
    CornerMask mask = 0;
    for (int corner = 0; corner < 4; ++corner)
        if (corners[block + Step{corner % 2, corner / 2}] == Ground::Land) mask |= CornerMask{1} << corner;
    return mask;
}

}  // namespace vh::mapgen
