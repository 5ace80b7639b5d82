#pragma once

#include "demo/screens/vista.h"
#include "demo/writers/gaf.h"

namespace vh::demo {

struct Planet {
    std::string_view stem;
    Tint low, high;  // its seas and its land
    int orbit;       // from the inside, 0 to 2
};

// The globe at one of the steps of a whole turn, on black.
Painting paintGlobe(const Planet& planet, int step);

// What a briefing shows of a planet: the turning globe, a strip of its landscape, and its path round the sun.
std::vector<GafSequence> planetAnimations(const Planet& planet, const Painting& vista, Inks& inks);

}  // namespace vh::demo
