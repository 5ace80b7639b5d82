#pragma once

#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/basics.h"

#include <cstdint>
#include <cstdlib>

// The cells over which a body slides along a straight line. As everywhere in the navigator, a body is on the
// cell on which its footprint begins, so one test for each cell covers the whole body.
namespace vh::sim::nav {

inline Position exactly(const Unit& unit) { return {unit.x, unit.z}; }
constexpr Position exactly(Vec v) {
    return {Fixed::fromInt(saturate32(v.x)), Fixed::fromInt(saturate32(v.z))};
}

// The line that the middle of a footprint's first cell travels, in 1/65536 map units.
struct Track {
    static constexpr int cellShift = 20;
    static constexpr std::int64_t cellSide = 1 << cellShift;

    Vec from, to;

    constexpr Track(Footprint body, Position start, Position end)
        : from(firstCellMiddle(body, start)), to(firstCellMiddle(body, end)) {}

    static constexpr Vec firstCellMiddle(Footprint body, Position centre) {
        return {centre.x.raw() - (body.x - 1) * (cellSide / 2),
                centre.z.raw() - (body.z - 1) * (cellSide / 2)};
    }
    static constexpr Cell cellUnder(Vec point) {
        return {static_cast<std::int32_t>(point.x >> cellShift),
                static_cast<std::int32_t>(point.z >> cellShift)};
    }
};

constexpr std::int32_t longestTrace = 2568;  // Steps.

// Calls isOpen(cell) for the cells of the track in order, the first included, until one answers false. Where
// the track goes exactly through a corner, both cells beside it are asked too. Returns true when the end was
// reached. `isOpen` must refuse cells that lie off the map.
template <class IsOpen>
bool trace(const Track& track, IsOpen&& isOpen) {
    Cell cell = Track::cellUnder(track.from);
    const Cell end = Track::cellUnder(track.to);
    if (!isOpen(cell)) return false;

    const Vec way = track.to - track.from;
    const Cell step{way.x > 0 ? 1 : -1, way.z > 0 ? 1 : -1};
    const std::int64_t spanX = std::abs(way.x), spanZ = std::abs(way.z);
    const auto toBorder = [](std::int64_t from, std::int32_t direction) {
        const std::int64_t within = from & (Track::cellSide - 1);
        return direction > 0 ? Track::cellSide - within : within;
    };
    // Negative when the next border between columns comes before the next one between rows.
    std::int64_t lead = spanZ * toBorder(track.from.x, step.x) - spanX * toBorder(track.from.z, step.z);

    for (std::int32_t taken = 0; cell != end; ++taken) {
        if (taken == longestTrace) return false;
        const bool alongX = cell.x != end.x && (cell.z == end.z || lead <= 0);
        const bool alongZ = cell.z != end.z && (cell.x == end.x || lead >= 0);
        if (alongX && alongZ &&
            !(isOpen(Cell{cell.x + step.x, cell.z}) && isOpen(Cell{cell.x, cell.z + step.z})))
            return false;
        if (alongX) {
            cell.x += step.x;
            lead += spanZ * Track::cellSide;
        }
        if (alongZ) {
            cell.z += step.z;
            lead -= spanX * Track::cellSide;
        }
        if (!isOpen(cell)) return false;
    }
    return true;
}

}  // namespace vh::sim::nav
