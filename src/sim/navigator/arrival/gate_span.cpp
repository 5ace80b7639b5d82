/*
 * Measures the corridor at one cell of a path: the heading comes from the cells round it, and the
 * width from the plane's runs of fitting cells across that heading.
 */
#include "sim/navigator/arrival/gate_span.h"

#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/plane.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::nav {

Room roomOn(const Plane& plane, Cell cell, Axis axis) {
    const BitLines& lines = axis == Axis::X ? plane.fitRows : plane.fitColumns;
    const std::int32_t line = on(across(axis), cell), position = on(axis, cell);
    return {lines.runBefore(line, position), lines.runAfter(line, position)};
}

std::int32_t sizeOn(const Plane& plane, Axis axis) {
    return axis == Axis::X ? plane.footprintX : plane.footprintZ;
}

GateSpan gateSpan(const Plane& plane, std::span<const Cell> path, std::size_t index) {
    // Near the ends the window is cut short: index 1 looks from cell 0 to cell 4. The path must
    // not be empty.
    const Cell way =
        path[std::min(index + headingSteps, path.size() - 1)] - path[index - std::min(index, headingSteps)];
    const Axis axis = std::abs(way.x) < std::abs(way.z) ? Axis::Z : Axis::X;
    const Room room = roomOn(plane, path[index], across(axis));
    // Room counts moves, not cells: a footprint of 2 that can move 3 down and 1 up stands in a
    // corridor 6 wide.
    return {axis, std::clamp(on(axis, way), -1, 1), room, room.total() + sizeOn(plane, across(axis))};
}

}  // namespace vh::sim::nav
