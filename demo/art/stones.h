#pragma once

#include "demo/art/palette.h"
#include "demo/writers/gaf.h"

#include <cstdint>
#include <vector>

namespace vh::demo {

GafFrame drawBoulder(Ramp stone, double width, std::uint32_t seed);
// The boulder sinks and falls into grains.
std::vector<GafFrame> crumble(const GafFrame& boulder);
GafFrame drawBoulderShadow(double width);
GafFrame drawSpires(Ramp stone, double width, double height, std::uint32_t seed);
GafFrame drawCoral(Ramp tones, double width, std::uint32_t seed);  // seen through water
GafFrame drawRelic();                                              // the drum of a pump, long out of use
// Ore that lies open in the ground: 3 x 3 cells, flat.
GafFrame drawOre(Ramp soil, Ramp metal, std::uint32_t seed);
// A crack that steams: 2 x 2 cells, flat but for the steam.
std::vector<GafFrame> drawVent(Ramp soil);

}  // namespace vh::demo
