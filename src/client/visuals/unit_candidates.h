#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace vh::client {

struct Moment;

// A rectangle in pixels of the world view; it may reach beyond the view.
struct ScreenBand {
    float left = 0, top = 0, right = 0, bottom = 0;
};

// Finds the units that may be drawn inside a part of the screen without looking at all of them. Each user
// keeps one for its lists.
class UnitCandidates {
  public:
    // Ascending indices into the frame's `liveUnits`, valid until the next call. They include every unit
    // whose place, lifted by the terrain, lies in the band, and some near it.
    std::span<const std::uint32_t> unitCandidates(const Moment& m, const ScreenBand& band);

  private:
    std::vector<std::uint32_t> found;
    std::vector<std::uint64_t> marks;  // a bit for each unit, all clear between calls
};

}  // namespace vh::client
