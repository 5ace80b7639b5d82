#pragma once

#include "data/generator/harvest/candidates.h"
#include "data/generator/terrain/coasts.h"

#include <stdexcept>

// The harvest cuts squares of one block's size out of the game's maps. It keeps those that can stand beside
// others: every corner is clearly land or clearly deep water, and a shore crosses each side at most once.
namespace vh::mapgen::harvest {

constexpr std::uint16_t voidCell = 0xFFFC;   // In a map's features: nothing can ever stand there.
constexpr int cuttingStep = blockCells / 2;  // Pieces begin at multiples of it, and so may overlap.

// A map that has given at least one piece.
struct Donor {
    std::string path;
    std::int32_t width = 0, height = 0, tileCount = 0;  // As they were when it was cut.
    int seaLevel = 0;
    int landLevel = -1;    // The height of most of its land.
    bool hasLand = false;  // False when too little land lies at the world's level for `landLevel` to count.
    int tilesUsed = 0;     // How many different tiles its pieces show.
};

enum class Kind : std::uint8_t { OpenWater, WaterWithRises, Coast, FlatLand, RoughLand };

struct Piece {
    int donor = 0;
    Cell origin;  // In the donor.
    Kind kind = Kind::OpenWater;
    CornerMask mask = allWater;
    int band = 0;       // The brightness of its border, from 0 to 10.
    int meanShade = 0;  // The brightness of the whole, from 0 to 255.
    bool busy = false;  // True for land with more different tiles than most: the buildings of a city.
    Heights heights;    // On the world's scale, and faded to the land's level along the sides that are land.
    Grid<Tile, std::uint16_t> tiles;  // The donor's numbers.
    Grid<Tile, std::uint8_t> shades;  // The brightness of each tile.

    bool isLand() const { return mask == allLand; }
};

// All pieces of one world. It never changes once it is cut.
struct Library {
    std::uint64_t manifest = 0;
    int seaLevel = 0, landLevel = 0;
    std::vector<Donor> donors;
    std::vector<Piece> pieces;  // Donor after donor, and row by row.
};

// Worlds without a sea have a second library for newer recipes, which takes donors at any height.
enum class Edition : std::uint8_t { First, Second };
Edition editionFor(std::uint8_t world, std::uint16_t version);

// Maps a height of the donor so that its sea and its land come to lie at the library's levels.
std::uint8_t rawHeight(const Library& library, const Donor& donor, int height);

struct NoPieces : std::runtime_error {
    using std::runtime_error::runtime_error;
};

// Throws `NoPieces` when no map gives any.
Library cutLibrary(std::uint8_t world, Edition edition, const GameFiles& files, const Candidates& candidates);

}  // namespace vh::mapgen::harvest
