#pragma once

#include "sim/world/navigator/step_records.h"

#include <array>
#include <cstdint>
#include <string>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::test {

// Measures how the motion of ground units looks, from positions and headings alone. A crowd can meet every
// time limit and still jitter, spin or slide about.
class Gait {
  public:
    // Call it after every tick.
    void record(const sim::World& world);

    // Returns the percentage of the way that was covered at more than a crawl while the body faced more than
    // 60 degrees from it.
    double sliding() const;
    // These count for each 100 cells driven. A jerk is a stride that goes against the one of the tick before,
    // and a twitch a turn that is faster than the body can, or that takes back one which has only just begun.
    double jerks() const { return perHundredCells(total(jerksByWhy)); }
    double twitches() const { return perHundredCells(total(twitchesByWhy)); }
    // Returns the most whole turns in one direction that a unit has made without getting four cells away.
    int circles() const { return mostCircles; }

    // Returns all figures, each with the reasons that gave most of it.
    std::string text() const;

  private:
    using ByWhy = std::array<double, sim::nav::whyCount>;
    struct Body {
        bool seen = false;
        double x = 0, z = 0, strideX = 0, strideZ = 0;
        std::int32_t heading = 0, lastTurn = 0;
        std::uint32_t reversalTick = 0;
        double pivotX = 0, pivotZ = 0;  // Where it has been turning.
        std::int32_t turnedThere = 0;
    };

    static double total(const ByWhy& counts);
    double perHundredCells(double count) const;

    std::vector<Body> bodies;  // By unit id.
    double way = 0;
    ByWhy slidByWhy{}, jerksByWhy{}, twitchesByWhy{};
    int mostCircles = 0;
};

}  // namespace vh::test
