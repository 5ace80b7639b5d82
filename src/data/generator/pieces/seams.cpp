#include "data/generator/pieces/seams.h"

#include "data/generator/pieces/recut.h"
#include "data/generator/terrain/height_seams.h"

#include <algorithm>

namespace vh::mapgen {

namespace {

// Scores a line of one block's length, whose first tile has its neighbour across the line on `side`. A seam
// may have been moved by four tiles either way, so each step along the line counts the worst contrast that
// near.
int lineScore(Quilt& quilt, Tile first, Side side) {
    const Step across = towards(side), along = side == Right ? south : east;
    int score = 0;
    for (int position = 0; position < blockTiles; ++position) {
        int worst = 0;
        for (int offset = -4; offset <= 4; ++offset) {
            const Tile tile = first + along * position + across * offset;
            worst = std::max(
                worst, quilt.donors.contrast(quilt.provenance[tile], side, quilt.provenance[tile + across]));
        }
        score += worst;
    }
    return score;
}

// Returns the borders that show more than nine in ten of the lines through the middles of blocks do.
std::vector<Join> badSeams(Quilt& quilt) {
    const auto scoreAt = [&](Block block, Side side, int tilesIn) {
        quilt.draft.checkStop();
        return lineScore(quilt, firstTile(block) + towards(side) * (tilesIn - 1), side);
    };
    std::vector<int> usual;
    for (const Block block : quilt.draft.blocks)
        for (const Side side : {Right, Bottom}) usual.push_back(scoreAt(block, side, blockTiles / 2));
    std::ranges::sort(usual);
    const int threshold = usual[usual.size() * 9 / 10];

    std::vector<Join> joins = joinsOf(quilt.draft.blocks);
    std::erase_if(joins, [&](Join join) { return scoreAt(join.before, join.side, blockTiles) <= threshold; });
    return joins;
}

// Exchanges the dearer piece at each of these seams. Returns false when none can be exchanged.
bool exchangeBeside(const std::vector<Join>& seams, const Area<Block>& blocks, Picker& picker) {
    Marks<Block> marked(blocks);
    for (const Join& join : seams) {
        const std::optional<int> before = picker.exchangeableCost(join.before);
        const std::optional<int> after = picker.exchangeableCost(join.after());
        if (before || after) marked[before > after ? join.before : join.after()] = true;
    }
    for (const Block block : blocks)
        if (marked[block]) picker.exchange(block);
    return !marked.allAre(blocks, false);
}

struct Snap {
    Grid<Tile, std::uint16_t> tiles;
    Heights heights;
    Grid<Tile, Source> provenance;
};

Snap takeSnap(const Quilt& quilt) { return {quilt.draft.tiles, quilt.draft.heights, quilt.provenance}; }

void restore(Snap snap, Quilt& quilt) {
    quilt.draft.tiles = std::move(snap.tiles);
    quilt.draft.heights = std::move(snap.heights);
    quilt.provenance = std::move(snap.provenance);
}

}  // namespace

void smoothSeams(Quilt& quilt) {
    Draft& draft = quilt.draft;
    const bool areRecut = draft.has(versions::seamRepair);
    const Area<Tile> all = draft.tiles.area();
    for (const Side side : {Right, Bottom})
        for (const Tile tile : all) {
            const Tile next = tile + towards(side);
            if (!all.holds(next)) continue;
            if (quilt.provenance[tile].exists() &&
                quilt.provenance[tile] + towards(side) == quilt.provenance[next])
                continue;
            // Before the seams are cut anew, they run along the borders of blocks alone.
            if (!areRecut && blockOf(tile) == blockOf(next)) continue;
            if (areRecut && (quilt.holdsIsland(blockOf(tile)) || quilt.holdsIsland(blockOf(next)))) continue;
            const int tilesToBorder =
                side == Right ? std::min(next.x, all.width - next.x) : std::min(next.y, all.height - next.y);
            for (const Cell cell : cellsOf(tile).edge(side))
                blendHeights(draft.heights, cell, towards(side), std::min(tilesToBorder * tileCells, 6),
                             Overflow::Clamp);
        }
}

void repairSeams(Quilt& quilt, Picker& picker) {
    constexpr int mostPasses = 3;
    recutSeams(quilt);
    std::vector<Join> bad = badSeams(quilt);
    Snap best = takeSnap(quilt);
    std::size_t fewest = bad.size();
    for (int pass = 0; pass < mostPasses && exchangeBeside(bad, quilt.draft.blocks, picker); ++pass) {
        recutSeams(quilt);
        bad = badSeams(quilt);
        if (bad.size() >= fewest) continue;
        fewest = bad.size();
        best = takeSnap(quilt);
    }
    restore(std::move(best), quilt);
}

}  // namespace vh::mapgen
