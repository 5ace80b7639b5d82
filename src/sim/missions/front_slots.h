#pragma once

#include <cstdint>
#include <span>
#include <vector>

// Places in rows along a front, for flyers that escort ground units.
namespace vh::sim::missions {

// A position or a direction in 1/65536 map units, wide enough for sums of them.
struct WideVector {
    std::int64_t x = 0, z = 0;

    bool operator==(const WideVector&) const = default;
    WideVector operator+(WideVector other) const { return {x + other.x, z + other.z}; }
    WideVector operator-(WideVector other) const { return {x - other.x, z - other.z}; }
    WideVector operator*(std::int64_t factor) const { return {x * factor, z * factor}; }
    WideVector operator/(std::int64_t divisor) const { return {x / divisor, z / divisor}; }
    void operator+=(WideVector other) { *this = *this + other; }
};

struct Front {
    std::span<const WideVector> points;  // There is at least one.
    WideVector direction;                // One map unit long.
    std::int32_t spacing = 0;            // Map units between places.
    // How far before the front the first row stands. With 0 it stands on the front, and the others behind it.
    std::int32_t offset = 0;
};

// Returns a place for each member, chosen so that their ways there hardly cross.
std::vector<WideVector> rirozoFrontSlots(const Front& front, std::span<const WideVector> members);

}  // namespace vh::sim::missions
