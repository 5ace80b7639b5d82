#pragma once

#include "base/detmath.h"
#include "sim/core/cells.h"

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <numbers>
#include <optional>

// Points and boxes in map units. A brain need not agree between machines, since only its commands travel.
namespace vh::ai {

struct Point {
    float x = 0, z = 0;

    bool operator==(const Point&) const = default;
    Point operator+(Point other) const { return {x + other.x, z + other.z}; }
    Point operator-(Point other) const { return {x - other.x, z - other.z}; }
    Point operator*(float factor) const { return {x * factor, z * factor}; }
};

using sim::cellSize;
constexpr float fullTurn = 2 * std::numbers::pi_v<float>;

inline double distanceSq(Point a, Point b) {
    const double dx = a.x - b.x, dz = a.z - b.z;
    return dx * dx + dz * dz;
}
inline float distance(Point a, Point b) { return static_cast<float>(std::sqrt(distanceSq(a, b))); }
// Returns the larger of the two distances along the axes.
inline float axisDistance(Point a, Point b) { return std::max(std::abs(a.x - b.x), std::abs(a.z - b.z)); }

// Goes so far from a point in the direction of another, which may lie nearer than that.
inline Point toward(Point from, Point to, float length) {
    return from + (to - from) * (length / std::max(distance(from, to), 1.0f));
}

inline sim::Cell cellAt(Point at) { return {toInt32(at.x) / cellSize, toInt32(at.z) / cellSize}; }
inline Point centreOf(const sim::CellRect& cells) {
    return {static_cast<float>(cellSize * cells.x + cellSize / 2 * cells.width),
            static_cast<float>(cellSize * cells.z + cellSize / 2 * cells.height)};
}
inline Point centreOf(sim::Cell cell) { return centreOf(sim::CellRect{cell.x, cell.z, 1, 1}); }
// Returns the cells of a footprint of this size whose centre is at the point.
inline sim::CellRect cellsAround(Point at, std::int32_t width, std::int32_t height) {
    return sim::footprintAt(sim::Fixed::fromFloat(at.x), sim::Fixed::fromFloat(at.z), width, height);
}

struct SiteBox {
    float minX = 0, minZ = 0, maxX = 0, maxZ = 0;

    static SiteBox around(Point at, float half) {
        return {at.x - half, at.z - half, at.x + half, at.z + half};
    }
    SiteBox grown(float by) const { return {minX - by, minZ - by, maxX + by, maxZ + by}; }
    SiteBox with(Point p) const {
        return {std::min(minX, p.x), std::min(minZ, p.z), std::max(maxX, p.x), std::max(maxZ, p.z)};
    }
    // Neither a point on the border nor a box that only touches it counts.
    bool contains(Point p) const { return minX < p.x && p.x < maxX && minZ < p.z && p.z < maxZ; }
    bool overlaps(const SiteBox& o) const {
        return minX < o.maxX && o.minX < maxX && minZ < o.maxZ && o.minZ < maxZ;
    }
    bool overlapsAny(const auto& boxes) const {
        return std::ranges::any_of(boxes, [this](const SiteBox& box) { return overlaps(box); });
    }
    bool operator==(const SiteBox&) const = default;
};

// A weighted mean of points.
class Mean {
  public:
    void add(Point p, double weight = 1) {
        x += weight * p.x;
        z += weight * p.z;
        total += weight;
    }
    std::optional<Point> point() const {
        if (total <= 0) return std::nullopt;
        return Point{static_cast<float>(x / total), static_cast<float>(z / total)};
    }

  private:
    double x = 0, z = 0, total = 0;
};

}  // namespace vh::ai
