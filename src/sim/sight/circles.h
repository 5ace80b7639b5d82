#pragma once

#include "sim/core/cells.h"

#include <cstdint>
#include <vector>

namespace vh::sim {

// Asks whether a point lies within any of many circles. A radar covers most of the blocks it touches whole,
// so almost every question is answered by one byte; only blocks on a rim have circles to measure.
class CircleCover {
  public:
    // Takes the size of the map in cells.
    CircleCover(std::int32_t mapWidth, std::int32_t mapHeight);

    // Keeps its memory for the next circles.
    void clear();
    // Adds a circle, given in map units.
    void add(Fixed x, Fixed z, std::int64_t radius);
    // True when the point is nearer to the middle of some circle than its radius.
    bool covers(Fixed x, Fixed z) const;

  private:
    static constexpr int blockShift = 8;  // map units

    struct Circle {
        Fixed x, z;
        std::int64_t radiusSq;
    };
    struct Block {
        bool whole = false;
        std::vector<std::uint32_t> rims;
    };

    std::int32_t columns, rows;
    std::vector<Block> blocks;
    std::vector<Circle> circles;
};

}  // namespace vh::sim
