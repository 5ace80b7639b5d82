#pragma once

#include "demo/land/ground.h"

#include <span>
#include <string>
#include <string_view>

namespace vh::demo {

// A kind of planet: its colours, and the words from which its features take their names, with a number
// behind.
struct World {
    std::string_view planet;  // as maps name it
    std::string_view folder;  // of its features
    std::string_view
        sections;    // folder of its terrain sections; empty = the map generator cuts up maps instead
    int sectionSea;  // sea level of these sections
    Materials ground;

    enum Growing { Trees, Spires, Corals } growing;
    // Deep ore is only for worlds whose ships get everywhere. In a lake nobody could ever hit an extractor
    // that stands on the bed.
    std::string_view tree, bush, grass, rock, ore, deepOre, vent;
    Ramp leaves, paleLeaves, stone, soil, metal;

    // Whose stumps and logs lie about: corals leave none.
    std::string_view wood() const { return growing == Corals ? bush : tree; }
};

std::span<const World> worlds();
const World& worldOf(std::string_view planet);

inline std::string numbered(std::string_view word, int number) {
    return std::string(word) + std::to_string(number);
}

}  // namespace vh::demo
