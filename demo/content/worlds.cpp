/*
 * Keeps one fixed table of planets and looks up its rows by name. A row joins the ramps of the
 * ground, the kind of growth, the words for feature names and the ramps that colour those
 * features. The rows have static storage, so the span from worlds() and the reference from
 * worldOf() stay valid for the whole run.
 */
#include "demo/content/worlds.h"

#include <algorithm>
#include <stdexcept>

namespace vh::demo {

std::span<const World> worlds() {
    using namespace colors;
    constexpr Ramp boulder{22, 13};  // the middle of the greys: no rock is as dark or as light as steel
    // Ramps are cut from others by first index and number of steps. ash begins one index into
    // basalt and follows it if basalt moves.
    constexpr Ramp dust{24, 9}, slab{26, 9}, ash{basalt.first + 1, 7};
    // Counted from wood.first, shade covers offsets 0 to 5 and leaf 1 to 7, so the two overlap.
    constexpr Ramp shade{wood.first, 6}, leaf{wood.first + 1, 7};
    // clang-format off
    static constexpr World table[] = {
        {"Green Planet", "green", "greenworld", 36, {grass, wood, earth, sand, earth, water},
         World::Trees, "alder", "willow", "reeds", "boulder", "brassore", "", "sluicevent",
         wood, grass, boulder, earth, brass},
        {"Red Planet", "mars", "mars", 27, {redRock, rust, sand, sand, redRock, water},
         World::Trees, "ironwood", "emberbush", "rustgrass", "redstone", "redore", "", "redvent",
         rust, brass, redRock, redRock, brass},
        {"Archipelago", "archi", "archipelago", 38, {grass, wood, earth, sand, earth, water, 20},
         World::Trees, "seapine", "saltbush", "dunegrass", "reefstone", "shoreore", "archiaquaore", "shorevent",
         grass, wood, sand, earth, brass},
        {"Metal", "metal", "metal", 34, {slab, steel, basalt, basalt, steel, water},
         World::Spires, "pylon", "coil", "wires", "scrapblock", "plateore", "", "valvevent",
         steel, brass, steel, basalt, rust},
        {"Moon", "moon", "moon", 34, {dust, basalt, basalt, basalt, basalt, ice},
         World::Spires, "frostspire", "icefan", "needles", "moonstone", "silverore", "", "moonvent",
         ice, crystal, boulder, basalt, ice},
        {"Lava", "lava", "lava", 24, {basalt, redRock, ash, ash, basalt, lava, 5, lava[7], true},
         World::Spires, "cinderspire", "glassfan", "ashgrass", "basaltblock", "emberore", "", "firevent",
         basalt, redRock, basalt, basalt, lava},
        {"Lush", "lush", "", 0, {leaf, shade, earth, sand, earth, water},
         World::Trees, "mossoak", "ferntree", "sedge", "mossstone", "copperore", "", "lushvent",
         grass, wood, boulder, earth, rust},
        {"Water World", "water", "", 0, {grass, wood, earth, sand, sand, water, 22},
         World::Corals, "staghorn", "palm", "kelp", "atollstone", "pearlore", "wateraquaore", "atollvent",
         redRock, wood, sand, earth, brass},
    };
    // clang-format on
    return table;
}

const World& worldOf(std::string_view planet) {
    // The comparison is exact: "green planet" does not find "Green Planet".
    const auto found = std::ranges::find(worlds(), planet, &World::planet);
    // An unknown name throws, so the line below has a row to refer to and callers need no test.
    if (found == worlds().end()) throw std::logic_error("no world is called " + std::string(planet));
    return *found;
}

}  // namespace vh::demo
