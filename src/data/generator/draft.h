#pragma once

#include "data/generator/chance.h"
#include "data/generator/generate.h"

#include <map>
#include <string>
#include <vector>

namespace vh::mapgen {

// A map whose starts are parted is built again from a milder recipe: first without hills, then also without
// water and rocks.
struct Attempt {
    static constexpr int last = 2;

    int number = 0;
    bool carriesObstacles = true;  // Whether pieces bring along those of their features that block the way.
};

// The sliders as they count for one attempt, from 0 to 255.
struct Amounts {
    int hills, water, shoreline, islands, metal, trees, rocks;
};

// The pictures of a map's tiles, numbered in the order in which they were added.
class TileGraphics {
  public:
    std::size_t count() const { return pixels.size() / tnt::tilePixels; }
    ByteView all() const { return pixels; }
    // Returns the number of the first of these tiles. Throws when the numbers would not fit 16 bits.
    std::uint16_t append(ByteView tiles);
    // Adds the tile, unless an equal one has been added in this way.
    std::uint16_t internTile(ByteView tile);
    // Drops the pictures that `tileMap` does not use, and renumbers it. No tile may be added afterwards.
    void compact(std::vector<std::uint16_t>& tileMap);
    Bytes release() { return std::move(pixels); }

  private:
    Bytes pixels;
    std::multimap<std::uint64_t, std::uint16_t> byDigest;
};

// A map while it is being built.
struct Draft {
    // The recipe must be clean, and must outlive the draft.
    Draft(const Params& cleanRecipe, const Attempt& thisAttempt, StopToken stopToken);

    const Params& recipe;
    const harvest::Rules* const rules;  // Null on a section world.
    const Attempt attempt;
    const Amounts amounts;
    const Area<Block> blocks;
    const std::vector<Cell> starts;
    const StopToken stop;

    Dice dice;  // The main stream.
    int seaLevel = 0;
    Heights heights;
    Grid<Tile, std::uint16_t> tiles;
    Marks<Tile> tileUsed;  // Set where a section or a piece lies.
    TileGraphics graphics;
    Grid<Cell, std::uint16_t> featureAt;
    std::vector<std::string> featureNames;

    bool has(std::uint16_t version) const { return recipe.version >= version; }
    bool isDry(Cell cell) const { return heights[cell] > seaLevel; }
    Dice diceFor(Stream stream) const { return {recipe.seed, stream}; }
    std::uint64_t hashed(Stream stream, std::uint64_t key) const { return mix(recipe.seed, stream, key); }
    // Starts the main stream afresh for a step. Old recipes draw all steps from one stream.
    void reseed(Stream stream);
    // Throws when the map is no longer wanted. Every long loop calls it now and then.
    void checkStop() const;
};

Result finish(Draft&& draft);

}  // namespace vh::mapgen
