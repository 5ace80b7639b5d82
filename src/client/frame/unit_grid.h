#pragma once

#include "client/frame/world_point.h"

#include <cstdint>
#include <span>
#include <vector>

namespace vh::render {

// Finds the points near a place without looking at all of them. Entries lie sorted by cell, so a row of cells
// is one run of memory. The cells grow with the spread of the points: there are never more than 256 x 256.
class UnitGrid {
  public:
    struct QueryStats {
        std::uint32_t rows = 0, cells = 0, entries = 0;
    };

    // Entry k is points[k]. Takes two passes, and no allocation once it has seen that many points.
    void build(std::span<const client::WorldPoint> points);

    // The entries of all cells that the rectangle touches, ascending; the caller tests each exactly. Points
    // that are no finite numbers are always among them. `bits` is the caller's scratch, all zero before and
    // after.
    void query(float x0, float z0, float x1, float z1, std::vector<std::uint64_t>& bits,
               std::vector<std::uint32_t>& out, QueryStats* stats = nullptr) const;

    std::uint32_t size() const { return count; }

  private:
    void fitTo(std::span<const client::WorldPoint> points);
    std::uint32_t columnOf(float x) const;
    std::uint32_t rowOf(float z) const;

    std::uint32_t count = 0, cols = 0, rows = 0;  // No columns: no point was finite.
    float cell = 256, originX = 0, originZ = 0;
    float minX = 0, maxX = 0, minZ = 0, maxZ = 0;
    std::vector<std::uint32_t> cellStart;  // Where each cell begins in `entries`, and where the last ends.
    std::vector<std::uint32_t> entries, outside;
    std::vector<std::uint32_t> cellOfEntry, cursor;  // Scratch of the build.
};

}  // namespace vh::render
