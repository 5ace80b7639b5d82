#pragma once

#include "sim/world/navigator/plane.h"

#include <cstdint>
#include <deque>
#include <vector>

namespace vh::sim {
struct UnitType;
}

namespace vh::sim::nav {

// What the planes know of a structure.
struct StructureStamp {
    std::int32_t id = 0;
    const UnitType* type = nullptr;
    CellRect cells;
    bool yardOpen = false;
    constexpr bool operator==(const StructureStamp&) const = default;
};

// What a change of structures or features did to one plane.
struct StaticChange {
    Box box;               // Around the cells that are passable now and were not, or the other way round.
    bool blocked = false;  // Some are closed now.
    bool opened = false;   // Some are passable now.
};

// Which of several floods has reached each cell. A new set of floods raises the base, so nothing is cleared.
struct FloodMarks {
    PlaneVector<std::uint32_t> marks;  // The base plus the number of the flood.
    std::uint32_t base = 1, floods = 0;
};

// The most work on planes that the fields of one tick have to make up for.
constexpr std::uint64_t maxPlaneDebt = 192'000;

// The planes, and what they were built from.
struct Ground {
    std::deque<Plane> planes;  // A reference to one stays good.
    std::int32_t lastPlaneSerial = 0;
    std::vector<std::int32_t> planeQueue;  // Planes that registrations wait for, oldest first.
    std::uint64_t planeBudget = 0;         // What builds may still spend in this tick.
    std::uint64_t planeDebt = 0;           // Work on refreshes, which the fields pay for.

    std::uint64_t staticEpoch = 0;  // One up whenever a plane's passable cells change.
    std::uint64_t staticSyncs = 0;  // One up whenever a structure or a feature does.

    // Planes see the structures as the last synchronisation found them. So whatever changes afterwards is
    // noticed by the next one, even on a plane that was built in between.
    std::vector<StructureStamp> stamps;               // Ascending by id.
    SharedArray<std::uint16_t, true> structuresOver;  // How many of them stand on each cell.

    Recomputed<FloodMarks> floodMarks;
};

}  // namespace vh::sim::nav
