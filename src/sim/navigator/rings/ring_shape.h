#pragma once

#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/plane.h"
#include "sim/world/navigator/ring.h"

#include <cstdint>
#include <functional>
#include <vector>

// Angles, radii and ways in of an attack ring.
namespace vh::sim::nav {

// A ring of a longer reach has no blind places, is never widened and is not searched for ways in.
constexpr std::int32_t longestSurveyedReach = 2048;

constexpr Vec middleOf(const Ring& ring) { return {ring.centreX, ring.centreZ}; }

// A quarter of the way round, in the measure of `ringAngle`. That is no heading: it grows evenly along the
// sides of a square, so that no sine is needed.
constexpr std::int32_t ringQuarter = 0x10000;
// Returns a number that grows with the angle between the ring's front and an offset from its centre: 0
// towards the group, and from minus two quarters to just under two behind the target.
std::int32_t ringAngle(const Ring& ring, Vec offset);

// True for a place of a widened ring that lies more than half a footprint inside the reach.
bool ringInner(const Ring& ring, Footprint footprint, Cell place);

// Returns the cell at which a unit that comes straight in to a firing place first has the target in reach.
Cell outerMouth(const Ring& ring, Footprint footprint, Cell place);

// The cells round a ring to which a unit gets from outside, and in how many steps. An attacker stops where it
// can first fire, so no way leads on from there.
class Inroads {
  public:
    enum class Ground : std::uint8_t { Closed, Firing, Through };
    // Is asked once for each cell near the ring on which the plane's footprint fits.
    using Survey = std::function<Ground(Cell, std::int64_t distanceSq)>;

    Inroads(const Ring& ring, const Plane& plane, std::int32_t label, const Survey& survey);

    // Returns the cells that it looks at.
    static Box boxOf(const Ring& ring, const Plane& plane);
    // Ways begin at this distance from the target and beyond.
    static std::int64_t rimOf(const Ring& ring, Footprint footprint) { return ring.reach + footprint.span(); }

    // Returns -1 for a cell to which no way leads.
    std::int32_t stepsTo(Cell cell) const { return box.contains(cell) ? steps[slotIn(box, cell)] : -1; }

  private:
    Box box;
    std::vector<std::int32_t> steps;
};

}  // namespace vh::sim::nav
