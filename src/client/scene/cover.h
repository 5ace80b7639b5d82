#pragma once

#include <SDL_render.h>
#include <cstdint>
#include <span>
#include <utility>
#include <vector>

// The geometry and the book-keeping behind the question which trees and buildings hide a unit. All positions
// are pixels of the world view.
namespace vh::hiddenunits {

struct Box {
    float left = 0, top = 0, right = 0, bottom = 0;

    bool empty() const { return !(left < right && top < bottom); }
    bool holds(float x, float y) const { return x >= left && x < right && y >= top && y < bottom; }
    bool overlaps(const Box& other) const {
        return left < other.right && other.left < right && top < other.bottom && other.top < bottom;
    }
    Box clippedTo(const Box& limit) const;
};

Box boundsOf(std::span<const SDL_Vertex> vertices);
// A point on an edge is covered.
bool trianglesCover(std::span<const SDL_Vertex> triangles, float x, float y);
// Touching is not covering.
bool trianglesCoverRect(std::span<const SDL_Vertex> triangles, const Box& box);

// Buckets of 64 pixels over the view, each with the numbers of the boxes that reach into it.
class CoverGrid {
  public:
    void reset(int width, int height);
    // Boxes are numbered from 0 in the order in which they are added.
    void add(const Box& box);
    bool anyNear(const Box& box) const;

    // Calls `test(number)` once for each box in the buckets that `box` reaches, until one call returns true.
    bool findNear(const Box& box, const auto& test) {
        const Cells range = cellsOf(box);
        ++query;
        for (int row = range.top; row <= range.bottom; ++row)
            for (int column = range.left; column <= range.right; ++column)
                for (const std::uint32_t number : cells[row * columns + column])
                    if (std::exchange(lastQuery[number], query) != query && test(number)) return true;
        return false;
    }

  private:
    struct Cells {
        int left, top, right, bottom;
    };
    Cells cellsOf(const Box& box) const;

    int columns = 0, rows = 0;
    std::vector<std::vector<std::uint32_t>> cells;
    std::vector<std::uint32_t> lastQuery;  // of each box, so that a query meets it only once
    std::uint32_t query = 0;
};

// How far each occluder has faded. It fades out in 200 ms while it covers a unit and comes back in 350 ms.
class CoverFades {
  public:
    using Key = std::uint64_t;
    static Key featureKey(std::int32_t id) { return std::uint32_t(id); }
    static Key unitKey(std::int32_t id) { return Key{1} << 32 | std::uint32_t(id); }

    // An occluder that is not reported in a frame is out of sight, and is forgotten at once.
    void noteSeen(Key key);
    void noteCovering(Key key);
    void advance(float milliseconds);

    std::uint8_t alpha(Key key, std::uint8_t lowest) const;

  private:
    enum class Report : std::uint8_t { None, Seen, Covering };
    struct Entry {
        Key key;
        float fade;  // from 0, opaque, to 1
        Report report;
    };

    std::vector<Entry> entries;  // sorted by key
};

}  // namespace vh::hiddenunits
