#pragma once

#include "client/overlays/build_sites.h"
#include "client/overlays/range_stats.h"
#include "client/work/retained.h"
#include "ui/gfx/shapes.h"

#include <optional>
#include <span>

namespace vh::client {

class UnitVisuals;

// The ranges of units as rings that lie on the terrain. However many units are selected, a frame draws only
// so many segments; a ring is drawn whole or not at all.
class RangeRings {
  public:
    static constexpr int mostSegments = 120'000;

    RangeRings(Gpu& target, const Control& hand, const UnitVisuals& units)
        : gpu(target), control(hand), visuals(units) {}

    // Round every ghost of the armed building, and round these units.
    void draw(const Moment& m, std::span<const Ghost> ghosts, std::span<const std::int32_t> unitIds);

    void trim(render::RetainedLists& retained) { retained.trim(lines, shadows); }

  private:
    struct Ring {
        WorldPoint centre;
        float radius;
        SDL_Color colour;
        bool square = false;
        std::optional<float> lift = {};  // It floats at this lift wherever the ground is lower.
    };

    void addRanges(const Moment& m, WorldPoint centre, const RangeRingStats& stats);
    void addUnit(const Moment& m, const UnitR& unit);
    void addWarnings(const Moment& m, const UnitR& unit, WorldPoint centre);
    void add(const Moment& m, const Ring& ring);
    static bool mayShow(const Moment& m, const Ring& ring);

    Gpu& gpu;
    const Control& control;
    const UnitVisuals& visuals;
    std::vector<RangeRing> ranges;
    Vertices lines, shadows;
    int budgeted = 0;
};

}  // namespace vh::client
