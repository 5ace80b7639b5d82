/*
 * Covers the map with pieces in passes that build on each other. The sea goes first and marks its
 * tiles as used, and the land pass fills the blocks that are left. Islands then replace some of
 * the open water, and the seams are hidden last, when every block has its ground. One picker
 * serves all passes, because it remembers what each block asked for.
 */
#include "data/generator/pieces/piece_world.h"

#include "data/generator/pieces/recut.h"
#include "data/generator/pieces/seams.h"
#include "data/generator/terrain/height_seams.h"
#include "data/generator/terrain/water_layout.h"

#include <stdexcept>

namespace vh::mapgen {

namespace {

struct LandPieces {
    Choices flat, hills;
};

// A world that lacks one sort makes do with the other, and one without any land with its islands or its
// water.
LandPieces sortLand(const Quilt& quilt) {
    const std::uint8_t world = quilt.draft.recipe.world;
    LandPieces land;
    for (const std::size_t i : quilt.pool) {
        const harvest::Piece& piece = quilt.patches[i].piece;
        // Urban worlds sort by how busy a piece is, not by its kind.
        const bool isHill = world == worlds::urban ? piece.busy : piece.kind == harvest::Kind::RoughLand;
        (isHill ? land.hills : land.flat).push_back(i);
    }
    // A wish needs a list that is not empty, so the level list tries each substitute in turn
    // before giving up. The hills are filled last and so can copy whatever it ended with.
    if (land.flat.empty()) land.flat = land.hills;
    if (land.flat.empty()) land.flat = quilt.coasts.islandPieces;
    if (land.flat.empty()) land.flat = quilt.coasts.sets[allWater];
    if (land.flat.empty())
        throw std::runtime_error("no terrain pieces in the game's " + std::string(vhPlanetFor(world)) +
                                 " maps");
    if (land.hills.empty()) land.hills = land.flat;
    return land;
}

void fillWithWater(Quilt& quilt, Block block) {
    Draft& draft = quilt.draft;
    // The caller must know that a water tile exists. No piece is recorded for the block, so the
    // picker leaves it alone later and prices the sides that face it as open.
    const Coasts::WaterTile water = *quilt.coasts.waterTile();
    draft.tiles.fill(tilesOf(block),
                     quilt.donors.intern(quilt.patches[water.coast].sourceOf(water.tile), draft.graphics));
    // Without this mark the land pass would take the block for an empty one.
    draft.tileUsed.fill(tilesOf(block), true);
    draft.heights.fill(cellsOf(block), static_cast<std::uint8_t>(quilt.coasts.minLevel));
}

void laySea(Quilt& quilt, const WaterLayout& layout, Picker& picker) {
    Draft& draft = quilt.draft;
    // On Water World a third of the blocks are marked, 85 of 256. The clumps ignore the coast, so
    // a mark on a block that is not all water has no effect.
    const int reefCount = draft.recipe.world == worlds::water ? draft.blocks.count() / 3 : 0;
    const Marks<Block> reefs = clumps(draft.blocks, reefCount, draft.diceFor(Stream::Reefs));
    for (const Block block : draft.blocks) {
        const CornerMask mask = maskOf(layout.corners, block);
        if (mask == allLand) continue;
        if (quilt.coasts.sets[mask].empty()) fillWithWater(quilt, block);
        else
            picker.fill(block, {&quilt.coasts.sets[mask],
                                mask == allWater && reefs[block] ? Role::Reef : Role::Plain});
    }
    if (layout.hasWater()) draft.seaLevel = quilt.donors.library().seaLevel;
}

// Newer recipes gather their hills into ranges; old ones toss for each block.
Marks<Block> hillBlocks(const Draft& draft) {
    // The full setting of 255 gives 85 percent, and 120 gives 40.
    const int percent = draft.amounts.hills / 3;
    Dice dice = draft.diceFor(Stream::Hills);
    if (draft.has(versions::pieceCosts))
        return clumps(draft.blocks, percent * draft.blocks.count() / 100, dice);
    Marks<Block> hills(draft.blocks);
    for (std::uint8_t& isHill : hills.values) isHill = dice.below(100) < percent;
    return hills;
}

void layHills(Quilt& quilt, const LandPieces& land, Picker& picker) {
    const Marks<Block> hills = hillBlocks(quilt.draft);
    for (const Block block : quilt.draft.blocks) {
        // The sea fills whole blocks, so the first tile speaks for the rest.
        if (quilt.draft.tileUsed[firstTile(block)]) continue;
        // Near a start no hill is laid, and without fromPool a neighbour can be continued only by
        // a piece of the level list.
        if (quilt.nearStart[block]) picker.fill(block, {.list = &land.flat});
        else if (hills[block])
            picker.fill(block, {.list = &land.hills, .role = Role::Hill, .fromPool = true});
        else picker.fill(block, {.list = &land.flat, .fromPool = true});
    }
}

void layIslands(Quilt& quilt, const WaterLayout& layout, Picker& picker) {
    const Draft& draft = quilt.draft;
    if (draft.amounts.islands == 0 || quilt.coasts.islandPieces.empty()) return;
    const Wish island{&quilt.coasts.islandPieces};
    Marks<Block> taken(draft.blocks);
    for (const Block block : layout.lagoons) {
        // Lagoons are marked even when they are not all water, so that the draw below passes over
        // them.
        taken[block] = true;
        if (maskOf(layout.corners, block) == allWater) picker.fill(block, island);
    }
    std::vector<Block> open(draft.blocks.begin(), draft.blocks.end());
    draft.diceFor(Stream::IslandPieces).shuffle(open);
    std::erase_if(open,
                  [&](Block block) { return taken[block] || maskOf(layout.corners, block) != allWater; });
    // The shuffled order makes the front of the list a random choice. The full setting of 255
    // keeps half of the open blocks; 51 keeps 10 of 100.
    open.resize(open.size() * static_cast<std::size_t>(draft.amounts.islands) / (2 * 255));
    for (const Block block : open) picker.fill(block, island);
}

void hideSeams(Quilt& quilt, Picker& picker) {
    Draft& draft = quilt.draft;
    if (draft.has(versions::seamRepair)) {
        // Picking again stamps whole pieces over tiles and heights, so it must come before any
        // work on the seams. Lifted pieces leave their graphics behind, which is why compacting
        // waits until the tiles are settled.
        picker.pickAgain();
        repairSeams(quilt, picker);
        smoothSeams(quilt);
        draft.graphics.compact(draft.tiles.values);
    } else if (draft.has(versions::pieceCosts)) {
        smoothSeams(quilt);
        recutSeams(quilt);
    } else {
        smoothBlockBorders(draft);
    }
}

}  // namespace

void layPieces(Quilt& quilt, const FeatureLists& features) {
    // The picker keeps the addresses of these lists, so they have to outlive it.
    const LandPieces land = sortLand(quilt);
    Picker picker(quilt, features);
    const WaterLayout layout = layWater(quilt.draft, quilt.coasts);
    laySea(quilt, layout, picker);
    layHills(quilt, land, picker);
    layIslands(quilt, layout, picker);
    hideSeams(quilt, picker);
}

}  // namespace vh::mapgen
