#pragma once

#include "sim/navigator/rings/geometry.h"

#include <algorithm>
#include <cstdint>
#include <limits>

namespace vh::sim::nav {

// The axes of a crowd on its way: along its course, and across it towards (z, -x) of the course.
struct Frame {
    Vec course;
    std::int64_t length;

    // Without a course it looks along x.
    explicit Frame(Vec way) : course(way == Vec() ? Vec{1, 0} : way), length(lengthOf(course)) {}

    std::int64_t along(Vec v) const { return dot(v, course) / length; }
    std::int64_t across(Vec v) const { return cross(v, course) / length; }
    Vec offset(std::int64_t ahead, std::int64_t aside) const {
        return (course * ahead + Vec{course.z, -course.x} * aside) / length;
    }
};

// The least and the greatest of some numbers. It starts empty.
struct Extent {
    std::int64_t low = std::numeric_limits<std::int64_t>::max(),
                 high = std::numeric_limits<std::int64_t>::min();

    constexpr bool empty() const { return high < low; }
    constexpr std::int64_t width() const { return empty() ? 0 : high - low; }
    constexpr std::int64_t middle() const { return (low + high) / 2; }
    constexpr void include(std::int64_t value) {
        low = std::min(low, value);
        high = std::max(high, value);
    }
};

// Returns the radius of a disc of this area.
inline std::int64_t discRadius(std::int64_t area) { return rootOf(area * 10'000 / 31'416); }

}  // namespace vh::sim::nav
