#pragma once

#include "ui/gfx/shapes.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::client {

struct Control;
struct Moment;
struct SpotFlash;
struct UnitR;

// True for units whose orders are handed on to what they build.
bool ralliesItsProducts(const UnitR& unit);
// Whether the unit is heading for a place of its own, on a plain leg that was ordered at or after that tick.
bool spotLeg(const UnitR& unit, std::uint32_t sinceTick);

// Boxes on the places to which single units have been sent. Each lights up when its unit sets out and then
// fades.
class UnitSpots {
  public:
    UnitSpots(Gpu& target, const Control& hand, std::vector<SpotFlash>& noted)
        : gpu(target), control(hand), flashes(noted) {}

    // The boxes of the units in `lit` do not fade. Flashes that are over are removed.
    void draw(const Moment& m, std::span<const std::int32_t> lit);

  private:
    void pushSpot(const Moment& m, const UnitR& unit, float strength);

    Gpu& gpu;
    const Control& control;
    std::vector<SpotFlash>& flashes;
    Vertices vertices;
    int boxes = 0;
};

}  // namespace vh::client
