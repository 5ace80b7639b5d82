#pragma once

#include <cstdint>
#include <span>
#include <vector>

namespace vh::client {

// Finds the features near a rectangle of the map. They are sorted by coarse cells, row by row, so the cells
// of one row of a rectangle are one stretch of the list.
class FeatureIndex {
  public:
    struct Key {
        float x = 0, z = 0;
    };

    // Item i lies at keys[i].
    void rebuild(std::span<const Key> keys);
    // Ascending items, valid until the next call: all whose key lies in the rectangle, and some others.
    // Callers test each and widen the rectangle by the size of what they look for.
    std::span<const std::uint32_t> query(float x0, float z0, float x1, float z1) const;

  private:
    struct Entry {
        std::int32_t row = 0, col = 0;
        std::uint32_t item = 0;
        auto operator<=>(const Entry&) const = default;
    };

    std::vector<Entry> entries;
    std::vector<std::uint32_t> all;
    mutable std::vector<std::uint32_t> result;
    std::int32_t minCol = 0, maxCol = 0, minRow = 0, maxRow = 0;
};

}  // namespace vh::client
