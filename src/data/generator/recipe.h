#pragma once

#include "data/generator/worlds.h"

#include <array>
#include <cstdint>
#include <string>
#include <string_view>

namespace vh::mapgen {

// Each version of the recipe is named after what it brought. An old id keeps making the map that it always
// made, so a change to the generator's output needs a new entry here.
namespace versions {
constexpr std::uint16_t oldest = 10;
constexpr std::uint16_t integers = 11;         // No floating point; sliders for the shoreline and islands.
constexpr std::uint16_t ownStreams = 12;       // One slider no longer moves what the others have placed.
constexpr std::uint16_t harvestedWorlds = 13;  // The worlds from Acid on.
constexpr std::uint16_t borrowedOre = 14;      // Urban has ore.
constexpr std::uint16_t pieceCosts = 15;       // Pieces are picked by their cost, and seams are cut anew.
constexpr std::uint16_t seamRepair = 16;       // Pieces beside the worst seams are exchanged.
constexpr std::uint16_t carriedFeatures = 17;  // Pieces bring along what stood on them.
constexpr std::uint16_t current = carriedFeatures;
}  // namespace versions

constexpr int cellsPerSizeUnit = 32;  // Players count a map's size in these units.
constexpr int fewestPlayers = 2, mostPlayers = 10;
constexpr std::size_t longestName = 24;

// The recipe of a random map. With the game's data it decides every byte of the map.
struct Params {
    std::uint16_t version = versions::current;
    std::uint64_t seed = 1;
    std::string name = {};
    std::uint8_t world = worlds::green;
    std::uint16_t width = 256, height = 256;  // In cells.
    std::uint8_t players = 2;
    std::uint8_t trees = 128, rocks = 96, metal = 128, water = 0, hills = 128, shoreline = 128, islands = 0;
    std::array<std::uint8_t, 5> v10Extra = {0, 0, 96, 48,
                                            64};  // The oldest ids carry these; nobody reads them.

    bool operator==(const Params&) const = default;
};

enum class Slider : std::uint8_t { Hills, Water, Shoreline, Islands, Metal, Trees, Rocks };
inline constexpr std::array sliderOrder{Slider::Hills, Slider::Water, Slider::Shoreline, Slider::Islands,
                                        Slider::Metal, Slider::Trees, Slider::Rocks};

bool fitsName(char character);

// Brings every value into its range. Sizes become multiples of 32 from 256 to 2048.
Params sanitize(Params recipe);

// Switches the world. The sea's sliders move to its defaults, unless the player has moved one of them.
void changeWorld(Params& recipe, std::uint8_t world);

// True when the world offers the slider.
bool worldHas(std::uint8_t world, Slider slider, std::uint16_t version = versions::current);
// True when the slider is offered and would change this map: shores and islands need a sea.
bool sliderActive(const Params& recipe, Slider slider);

std::uint8_t& sliderValue(Params& recipe, Slider slider);
std::uint8_t sliderValue(const Params& recipe, Slider slider);

// Returns what the slider is called on that world, as "LAVA" for the water.
std::string_view sliderLabel(std::uint8_t world, Slider slider);
// Returns a word for the value, as "LOW".
std::string_view sliderLevel(Slider slider, std::uint8_t value);

}  // namespace vh::mapgen
