#pragma once

#include "demo/art/palette.h"
#include "demo/writers/gaf.h"

#include <cstdint>
#include <vector>

namespace vh::demo {

// What burns shows the same number of pictures as its flames, each for as long.
constexpr int burningFrames = 20, burningFrameTicks = 9;

std::vector<GafFrame> drawExplosion(double radius, int frames, std::uint32_t seed);
std::vector<GafFrame> drawSplash(Ramp drops, double radius, std::uint32_t seed);
std::vector<GafFrame> drawFlame(double width, double height, std::uint32_t seed);  // burns for ever
// Grows and dies down in as many frames as burning growth has.
std::vector<GafFrame> drawBlaze(double width, double height, std::uint32_t seed);
std::vector<GafFrame> drawSmoke(Ramp tones, double radius, int frames, std::uint32_t seed);
std::vector<GafFrame> drawShell(Ramp tones, double radius, int frames);
// A column of light that shoots up, then thins to a thread and lifts off the ground.
std::vector<GafFrame> drawPillar(Ramp tones, double radius, double height);

}  // namespace vh::demo
