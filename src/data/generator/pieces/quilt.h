#pragma once

#include "data/generator/pieces/donors.h"

#include <optional>

namespace vh::mapgen {

// A piece of a chosen donor, as this map uses it.
struct Patch {
    const harvest::Piece& piece;
    Heights heights;
    HeightRange range;
    bool inPool = false;  // True for land whose brightness goes with that of the other land.
    int uses = 0;

    Source sourceOf(Tile tile) const { return {piece.donor, tileOf(piece.origin) + (tile - Tile{})}; }
};

// The pieces of a harvested world, and which of them lies where on the map.
struct Quilt {
    Quilt(Draft& map, const GameFiles& files, const Colours& colours);

    Draft& draft;
    Donors donors;
    std::vector<Patch> patches;
    Choices pool;
    Coasts coasts;

    Grid<Block, std::optional<std::size_t>> placed;
    Grid<Tile, Source> provenance;
    Marks<Block> nearStart;  // Set where players build their bases. The ground must stay level there.

    void stampPiece(std::size_t patch, Block block);
    // Leaves the block's terrain as it is, until another piece is stamped there.
    void lift(Block block);
    bool holdsIsland(Block block) const;
};

}  // namespace vh::mapgen
