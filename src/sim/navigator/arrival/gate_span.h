#pragma once

#include "sim/world/navigator/basics.h"

#include <cstddef>
#include <cstdint>
#include <span>

namespace vh::sim::nav {

struct Plane;

// The axis along which a way mainly runs. The values are those of a member's `commitAxis`.
enum class Axis : std::uint8_t { Z, X };

constexpr Axis across(Axis axis) { return axis == Axis::X ? Axis::Z : Axis::X; }
constexpr std::int32_t on(Axis axis, Cell cell) { return axis == Axis::X ? cell.x : cell.z; }
// Returns the cell that lies `along` on the axis and `beside` on the other one.
constexpr Cell cellOn(Axis axis, std::int32_t along, std::int32_t beside) {
    return axis == Axis::X ? Cell{along, beside} : Cell{beside, along};
}

// How many cells a footprint can move from a cell on one axis, down and up; at most 96 each way. The cell
// itself is not tested, and may lie off the map.
struct Room {
    std::int32_t low = 0, high = 0;
    constexpr std::int32_t total() const { return low + high; }
};
Room roomOn(const Plane& plane, Cell cell, Axis axis);
// Returns the cells that the plane's footprint takes on the axis.
std::int32_t sizeOn(const Plane& plane, Axis axis);

// The direction of a way at one of its cells is taken from so many steps before it to so many after it.
constexpr std::size_t headingSteps = 3;

// A cut through the corridor in which a way runs.
struct GateSpan {
    Axis axis = Axis::X;
    std::int32_t sign = 0;   // The direction of the way on its axis: -1, 0 or 1.
    Room room;               // Across the way.
    std::int32_t width = 0;  // Cells from wall to wall.
};
GateSpan gateSpan(const Plane& plane, std::span<const Cell> path, std::size_t index);

}  // namespace vh::sim::nav
