#pragma once

#include "client/overlays/build_sites.h"
#include "client/overlays/range_stats.h"
#include "client/work/retained.h"
#include "ui/gfx/shapes.h"

#include <array>
#include <optional>
#include <span>
#include <vector>

namespace vh::client {

class ThreadPool;
class UnitVisuals;

// The ranges of units as rings that lie on the terrain. However many units are selected, a frame draws only
// so many segments; a ring is drawn whole or not at all.
class RangeRings {
  public:
    static constexpr int mostSegments = 120'000;

    RangeRings(Gpu& target, const Control& hand, const UnitVisuals& units, ThreadPool& workers)
        : gpu(target), control(hand), visuals(units), pool(workers) {}

    // Round every ghost of the armed building, and round these units.
    void draw(const Moment& m, std::span<const Ghost> ghosts, std::span<const std::int32_t> unitIds);

    void trim(render::RetainedLists& retained) {
        for (Part& part : parts) retained.trim(part.lines, part.shadows);
    }

  private:
    struct Ring {
        WorldPoint centre;
        float radius;
        SDL_Color colour;
        bool square = false;
        std::optional<float> lift = {};  // It floats at this lift wherever the ground is lower.
        int pieces = 0;
    };
    // Rings that follow each other, as one thread has laid them out.
    struct Part {
        std::vector<ViewPoint> corners;  // Of the last ring.
        Vertices lines, shadows;
    };

    void addRanges(const Moment& m, WorldPoint centre, const RangeRingStats& stats);
    void addUnit(const Moment& m, const UnitR& unit);
    void addWarnings(const Moment& m, const UnitR& unit, WorldPoint centre);
    void add(const Moment& m, Ring ring);
    static bool mayShow(const Moment& m, const Ring& ring);
    static void layOut(const Moment& m, const Ring& ring, Part& part);

    Gpu& gpu;
    const Control& control;
    const UnitVisuals& visuals;
    ThreadPool& pool;
    std::vector<RangeRing> ranges;
    std::vector<Ring> rings;
    std::array<Part, 16> parts;
    int budgeted = 0;
};

}  // namespace vh::client
