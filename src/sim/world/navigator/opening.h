#pragma once

#include "sim/world/navigator/portal.h"

#include <array>
#include <cstdint>

namespace vh::sim::nav {

// An opening together with a direction through it. Side 0 crosses from `line` to `line` + 1, side 1 the other
// way.
using Via = std::uint16_t;
constexpr Via noVia = 0;
constexpr std::int32_t noOpening = -1;
constexpr std::size_t maxOpenings = 32767;  // So that every via has 16 bits.

constexpr Via viaOf(std::int32_t opening, std::int32_t side) {
    return static_cast<Via>(2 * (opening + 1) + side);
}
constexpr std::int32_t openingOf(std::uint32_t via) { return static_cast<std::int32_t>(via / 2) - 1; }
constexpr std::size_t sideOf(std::uint32_t via) { return via & 1; }

// Units pass an opening of up to this many cells in one direction at a time.
constexpr std::int32_t narrowWidth = 16;

// A gap in the border of two sectors, where crowds have to file through. Planes that see the same gap share
// the record. Its place never changes: when the map does, other openings are found and this one is left
// unused.
struct Opening {
    // The way through runs along x on an east side, and along z on a south side.
    std::uint8_t axis = hier::eastSide;
    std::int32_t line = 0;        // The gap covers this column or row and the next.
    std::int32_t lo = 0, hi = 0;  // Its first and last open cell across the way.
    std::int32_t width = 0;

    // The traffic that is routed through it, by side.
    std::array<std::uint64_t, 2> load{};  // In cells of footprint.
    std::array<std::uint32_t, 2> pressure{};

    // The strip: the first and last line on which the way stays about as narrow. See ensureStrip.
    std::int32_t stripFirst = 0, stripLast = -1;
    std::int32_t stripPlane = -1;  // The serial of the plane that it was measured on.
    std::uint64_t stripStamp = 0;  // The version of that plane.

    // The lowest id among the narrow openings of the same corridor. See passageOf.
    std::int32_t passage = noOpening;
    std::int32_t passageNarrow = 0;  // How many narrow openings were known when it was found.

    // Admission. Arrays go by side.
    std::int8_t flowSide = -1;    // The side that is let through, or -1.
    bool stalled = false;         // The other side has waited too long, so nobody else is let in.
    std::int32_t flowOwner = -1;  // The player who was admitted last.
    Tick flowStart = 0, lastAdmit = 0;
    Tick touchTick = never;        // When a member last asked.
    std::uint32_t crossTicks = 0;  // The longest time that an admitted member needs to get through.
    std::array<Tick, 2> waitStart{never, never};
    std::array<bool, 2> waiting{}, requested{};       // Somebody was held in the last tick, and in this one.
    std::array<std::uint8_t, 2> idleTicks{255, 255};  // Since somebody was held, at most 255.
    std::array<std::int32_t, 2> inside{}, approaching{};  // Admitted members, counted every tick.
    // The newest `liveTick` and `standTick` of the admitted members, which those who wait for them inherit.
    std::array<Tick, 2> sideLive{}, sideStand{};
    std::array<bool, 2> sidePresent{};

    bool narrow() const { return width <= narrowWidth; }
    bool alongZ() const { return axis == hier::southSide; }
    std::int32_t along(Cell cell) const { return alongZ() ? cell.z : cell.x; }
    std::int32_t across(Cell cell) const { return alongZ() ? cell.x : cell.z; }
};

}  // namespace vh::sim::nav
