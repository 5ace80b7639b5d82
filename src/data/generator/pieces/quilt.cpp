/*
 * Turns the pieces of the chosen donors into patches, sorts them into a land pool and coasts, and
 * puts them on the map. Pool, coasts and placed blocks all refer to a patch by its index, so the
 * patches must keep their order once built. Stamping and lifting keep the use counts that the
 * prices rely on.
 */
#include "data/generator/pieces/quilt.h"

#include <algorithm>

namespace vh::mapgen {

namespace {

using harvest::Kind;

// A filter that would leave fewer pieces than this is not applied, and a pool below it is topped
// up from other bands.
constexpr std::size_t smallestPool = 16;

// Old recipes take the heights that the library has faded. Newer ones take the donor's own, and even out the
// seams when they know where those run.
std::vector<Patch> patchesOf(const Draft& draft, const Donors& donors) {
    const harvest::Library& library = donors.library();
    std::vector<Patch> patches;
    for (const harvest::Piece& piece : library.pieces) {
        // Skipping donors means that a patch's index is not its index in the library.
        if (!donors.isChosen(piece.donor)) continue;
        Heights heights = piece.heights;
        if (draft.has(versions::pieceCosts))
            for (const Cell cell : heights.area())
                heights[cell] = donors.heightAt(piece.donor, piece.origin + (cell - Cell{}));
        // The range is taken after the heights may have been replaced, so that relief describes
        // the ground that gets stamped.
        const HeightRange range = rangeOf(heights, heights.area());
        patches.push_back({piece, std::move(heights), range});
    }
    return patches;
}

// Does nothing when too few would be left.
void narrow(Choices& pool, auto passes) {
    Choices passed;
    std::ranges::copy_if(pool, std::back_inserter(passed), passes);
    // With 16 left the pool is replaced; with 15 it stays whole.
    if (passed.size() >= smallestPool) pool = std::move(passed);
}

void dropParks(Quilt& quilt, Choices& pool) {
    narrow(pool, [&](std::size_t i) {
        const Patch& patch = quilt.patches[i];
        const auto isGreen = [&](Tile tile) { return quilt.donors.isGreenTile(patch.sourceOf(tile)); };
        // Up to 4 green tiles are tolerated, so a piece that just touches a park stays.
        return std::ranges::count_if(tilesOf(Block{}), isGreen) <= 4;
    });
}

// Hills may be of any brightness, but level ground that differs would show as a square.
void dropOddlyLit(const std::vector<Patch>& patches, Choices& pool) {
    // Level pieces alone set the usual brightness, as hills would shift it.
    std::vector<int> shades;
    for (const std::size_t i : pool)
        if (patches[i].piece.kind == Kind::FlatLand) shades.push_back(patches[i].piece.meanShade);
    if (shades.empty()) return;
    const int usual = medianOf(shades);
    narrow(pool, [&](std::size_t i) {
        // With a usual shade of 60, pieces from 40 to 80 stay, and so does any with a relief of 20
        // or more.
        return patches[i].range.relief() >= 20 || std::abs(patches[i].piece.meanShade - usual) <= 20;
    });
}

Choices poolOf(Quilt& quilt) {
    const std::vector<Patch>& patches = quilt.patches;
    std::array<int, 16> bands{};
    // The test adds 1 for land and 0 for water, so each band counts its land pieces.
    for (const Patch& patch : patches)
        bands[static_cast<std::size_t>(patch.piece.band)] += patch.piece.isLand();
    // Of equally common bands the lowest wins. If it is 5, the pool takes bands 4 to 6 and the
    // rest wait in others.
    const auto usualBand = static_cast<int>(std::ranges::max_element(bands) - bands.begin());
    Choices pool, others;
    for (std::size_t i = 0; i < patches.size(); ++i)
        if (patches[i].piece.isLand())
            (std::abs(patches[i].piece.band - usualBand) <= 1 ? pool : others).push_back(i);

    if (quilt.donors.avoidsGreen()) dropParks(quilt, pool);
    else if (quilt.draft.has(versions::pieceCosts)) dropOddlyLit(patches, pool);
    // The filters cannot bring a pool below the minimum, so this is for one that was small from
    // the start.
    if (pool.size() < smallestPool) pool.insert(pool.end(), others.begin(), others.end());
    return pool;
}

Coasts coastsOf(const Quilt& quilt) {
    Coasts coasts;
    for (std::size_t i = 0; i < quilt.patches.size(); ++i) {
        const Patch& patch = quilt.patches[i];
        if (patch.piece.isLand()) continue;
        (patch.piece.kind == Kind::WaterWithRises ? coasts.islandPieces : coasts.sets[patch.piece.mask])
            .push_back(i);
        coasts.minLevel = std::min(coasts.minLevel, patch.range.low);
    }
    // The water tile is asked for once the sets are filled. Without one the map stays dry,
    // whatever amount was wished for.
    coasts.waterOn = quilt.draft.amounts.water > 0 && coasts.waterTile();
    coasts.hasLand = !quilt.pool.empty();
    return coasts;
}

}  // namespace

Quilt::Quilt(Draft& map, const GameFiles& files, const Colours& colours)
    : draft(map),
      donors(draft, files, colours),
      patches(patchesOf(draft, donors)),
      placed(draft.blocks),
      provenance(draft.tiles.area()),
      nearStart(draft.blocks) {
    // The pool comes before the coasts, which look at it to tell whether there is any land.
    pool = poolOf(*this);
    for (const std::size_t i : pool) patches[i].inPool = true;
    coasts = coastsOf(*this);
    // A block is near a start that lies inside it or within 20 cells of its edges.
    for (const Block block : draft.blocks)
        nearStart[block] = std::ranges::any_of(
            draft.starts, [&](Cell start) { return cellsOf(block).grown(20).holds(start); });
}

void Quilt::stampPiece(std::size_t number, Block block) {
    Patch& patch = patches[number];
    for (const Tile tile : tilesOf(block)) {
        // The offset within the block picks the same tile of the patch, and its source in the
        // donor is kept for later work on the seams.
        provenance[tile] = patch.sourceOf(Tile{} + (tile - firstTile(block)));
        draft.tiles[tile] = donors.intern(provenance[tile], draft.graphics);
    }
    draft.tileUsed.fill(tilesOf(block), true);
    draft.heights.paste(patch.heights, firstCell(block));
    placed[block] = number;
    ++patch.uses;
}

// The block must hold a piece. Its tiles and heights stay as they are until the next stamp covers
// them.
void Quilt::lift(Block block) {
    --patches[*placed[block]].uses;
    placed[block].reset();
}

bool Quilt::holdsIsland(Block block) const {
    return placed[block] && patches[*placed[block]].piece.kind == Kind::WaterWithRises;
}

}  // namespace vh::mapgen
