#pragma once

#include <cstdint>
#include <string_view>

// The fifteen worlds that random maps can show. The first six are assembled from the game's terrain sections,
// the others from pieces that are cut out of its maps. A number that names no world counts as the first.
namespace vh::mapgen {

// These numbers are stored in map ids.
namespace worlds {
constexpr std::uint8_t green = 0, mars = 1, archipelago = 2, metal = 3, moon = 4, lava = 5, acid = 6,
                       crystal = 7, desert = 8, ice = 9, lush = 10, slate = 11, urban = 12, water = 13,
                       wetDesert = 14;
constexpr std::uint8_t count = 15;
}  // namespace worlds

struct Climate {
    std::int32_t tidal = -1;  // Negative when the world has no value of its own.
    std::int32_t minWind = 100, maxWind = 2000;
    std::int32_t waterDamage = 0;
};

// Where the sliders of the sea stand until the player moves them.
struct SeaDefaults {
    std::uint8_t water = 0, shoreline = 128, islands = 0;
    bool operator==(const SeaDefaults&) const = default;
};

struct VhWorld {
    std::string_view key, title, name, planet;
    std::string_view featureFolder;
    std::uint8_t sliders;  // Bit n is set when the world offers slider n.
    int levelPercent = 0;  // How far up from the sea floor to the land the sea of a section world stands.
    Climate climate = {};
    SeaDefaults sea = {};
    int surfaceMetal = 3;
};

const VhWorld& worldRow(std::uint8_t world);

inline std::string_view worldKey(std::uint8_t world) { return worldRow(world).key; }
inline std::string_view worldTitle(std::uint8_t world) { return worldRow(world).title; }
inline std::string_view vhPlanetFor(std::uint8_t world) { return worldRow(world).planet; }
inline Climate climate(std::uint8_t world) { return worldRow(world).climate; }
inline SeaDefaults seaDefaults(std::uint8_t world) { return worldRow(world).sea; }
inline int surfaceMetal(std::uint8_t world) { return worldRow(world).surfaceMetal; }
constexpr bool lavaWorld(std::uint8_t world) { return world == worlds::lava || world == worlds::slate; }

namespace harvest {

// What a world that is cut from maps needs besides. Its lists hold feature categories, parted by semicolons.
struct Rules {
    int seaLevel = 0;  // 0 when the world has no sea.
    int landLevel = 0;
    int waterPercent = 70;  // How much of a map is sea when the slider is at its end.
    bool openSea = false;   // Always flooded, and the starts may lie in the water.
    std::string_view treeFeatures = {}, rockFeatures = {};
    bool rocksHoldMetal = true;           // Whether its rocks are those that can be reclaimed for metal.
    std::string_view extraFeatures = {};  // The only scrap that may stand in for ore. Empty allows all.
    std::string_view borrowWorld = {};    // The folder of another world that lends its trees.
    std::string_view oreWorld = {};       // The folder of another world that lends its ore.
    bool growsUnderWater = false;
    bool oreUnderWater = false;
};

// Returns null for a world that is made of sections.
const Rules* rules(std::uint8_t world);

// Returns the amount of water on a world that has no slider for it.
std::uint8_t seaAbsent(std::uint8_t world);

}  // namespace harvest

}  // namespace vh::mapgen
