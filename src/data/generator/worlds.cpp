/*
 * Keeps the fixed facts about each world in two constant tables that are looked up by world
 * number. `worldRow` serves every world, and the small getters in the header read single fields
 * from it. `harvest::rules` covers only the worlds from `acid` on, and its null result is how
 * callers tell a section world from a harvested one. Both tables are static, so the references and
 * pointers stay valid while the program runs.
 */
#include "data/generator/worlds.h"

#include <array>

namespace vh::mapgen {

// The number is the index, so the rows must keep the order of the constants in `worlds`. A number
// beyond the table gets the row of `green`, which fits the null that `harvest::rules` returns for
// it.
const VhWorld& worldRow(std::uint8_t world) {
    // Fields left out keep the defaults of their types: both presets have a shoreline of 128, and
    // a row without a last number has a surface metal of 3. Empty braces stand for a default
    // climate or sea where a later field must be reached. The slider bits count from the right, so
    // 0b1011111 lacks slider 5.
    constexpr SeaDefaults isles{.water = 200, .islands = 160}, ocean{.water = 255, .islands = 64};
    // clang-format off
    static constexpr std::array<VhWorld, worlds::count> table{{
        {"greenworld",  "GREEN",       "Green",       "Green Planet", "green",     0b1111111, 89},
        {"mars",        "MARS",        "Mars",        "Red Planet",   "mars",      0b1011111, 62},
        {"archipelago", "ARCHIPELAGO", "Archipelago", "Archipelago",  "archi",     0b0111111, 97, {}, isles},
        {"metal",       "METAL",       "Metal",       "Metal",        "metal",     0b0011110, 85, {}, {}, 250},
        {"moon",        "MOON",        "Moon",        "Moon",         "moon",      0b1010001, 85, {}, {}, 1},
        {"lava",        "LAVA",        "Lava",        "Lava",         "lava",      0b1010111, 53, {}, {}, 50},
        {"acid",        "ACID",        "Acid",        "Acid",         "acid",      0b0111111, 0, {20, 1000, 4000, 10}},
        {"crystal",     "CRYSTAL",     "Crystal",     "Crystal",      "crystal",   0b1011111, 0, {20, 500, 5000}},
        {"desert",      "DESERT",      "Desert",      "Desert",       "desert",    0b1110001, 0, {0, 100, 2500}},
        {"ice",         "ICE",         "Ice",         "Ice",          "ice",       0b1011111, 0, {20, 700, 4000}},
        {"lush",        "LUSH",        "Lush",        "Lush",         "lush",      0b1111111, 0, {20, 1000, 2000}},
        {"slate",       "SLATE",       "Slate",       "Slate",        "slate",     0b1010111, 0, {20, 2500, 4000}},
        {"urban",       "URBAN",       "Urban",       "Urban",        "urban",     0b0110001, 0, {25, 500, 5000}},
        {"water",       "WATER WORLD", "Water World", "Water World",  "water",     0b0111000, 0, {26, 1000, 4000}, ocean},
        {"wetdesert",   "WET DESERT",  "Wet Desert",  "Wet Desert",   "wetdesert", 0b1011111, 0, {25, 600, 4000}, isles},
    }};
    // clang-format on
    return table[world < worlds::count ? world : worlds::green];
}

// The table begins at `acid`, so its rows are shifted by that number: `water`, 13, is found at 13
// - 6 = 7. A new world needs its row at the same place here as in `worldRow`. Rows name only what
// differs from the defaults, so `desert` and `urban` have a sea level of 0.
const harvest::Rules* harvest::rules(std::uint8_t world) {
    // clang-format off
    static constexpr std::array<Rules, worlds::count - worlds::acid> table{{
        /* acid       */ {.seaLevel = 55, .landLevel = 85, .treeFeatures = "gasplants"},
        /* crystal    */ {.seaLevel = 65, .landLevel = 85, .rockFeatures = "spires", .rocksHoldMetal = false,
                          .oreUnderWater = true},
        /* desert     */ {.landLevel = 12, .treeFeatures = "ruin", .rockFeatures = "rocks"},
        /* ice        */ {.seaLevel = 55, .landLevel = 85, .rockFeatures = "rocks", .rocksHoldMetal = false,
                          .oreUnderWater = true},
        /* lush       */ {.seaLevel = 48, .landLevel = 50, .treeFeatures = "trees", .rockFeatures = "rocks",
                          .oreUnderWater = true},
        /* slate      */ {.seaLevel = 20, .landLevel = 73, .rockFeatures = "rocks"},
        /* urban      */ {.landLevel = 83, .treeFeatures = "trees", .extraFeatures = "cars;trucks",
                          .borrowWorld = "green", .oreWorld = "lava"},
        /* water      */ {.seaLevel = 75, .landLevel = 85, .waterPercent = 100, .openSea = true,
                          .treeFeatures = "anemones;aquacorals;corals;kelp", .growsUnderWater = true,
                          .oreUnderWater = true},
        /* wet desert */ {.seaLevel = 62, .landLevel = 85, .rockFeatures = "rocks", .oreUnderWater = true},
    }};
    // clang-format on
    return world >= worlds::acid && world < worlds::count ? &table[std::size_t{world} - worlds::acid]
                                                          : nullptr;
}

// The null test comes first, because section worlds have no rules. Of the rows above only `water`
// sets `openSea`, so it alone gets 255.
std::uint8_t harvest::seaAbsent(std::uint8_t world) {
    return rules(world) && rules(world)->openSea ? 255 : 0;
}

}  // namespace vh::mapgen
