#pragma once

#include "sim/core/owned.h"
#include "sim/core/shared_array.h"
#include "sim/search/nav_grid.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/bit_lines.h"
#include "sim/world/navigator/hierarchy.h"

#include <array>
#include <cstdint>
#include <vector>

namespace vh::sim::nav {

// All that decides where a type can stand. Types with equal keys share a plane.
struct PlaneKey {
    NavLimits limits;  // The hard ones only: rough ground slows nobody's route here.
    std::int32_t footprintX = 1, footprintZ = 1;
    constexpr bool operator==(const PlaneKey&) const = default;
};

constexpr std::int32_t noLabel = -1;
constexpr std::uint64_t neverBuilt = ~std::uint64_t{0};

// The passable cells that can be reached from each other. One without cells has been merged into another or
// built over, and its label stays unused until the plane is labelled anew.
struct Component {
    std::int32_t cells = 0;
    Box box;
    constexpr bool operator==(const Component&) const = default;
};

// How far a build that is spread over several ticks has come.
struct PlaneBuild {
    enum Phase : std::uint8_t { Idle, OpenCells, Fits, Labels };

    Phase phase = Idle;
    std::int32_t cursor = 0;               // Rows done, or in the last phase the next cell to look at.
    std::vector<std::int32_t> columnRuns;  // For each column: the rows below that are wide enough.
    std::vector<Cell> flood;               // Where the newest component may go on.
    std::vector<CellRect> pendingRects;    // What has changed meanwhile; it is applied at the end.
};

// Where the passable cells of a plane have changed lately. A battle makes or clears a wreck in nearly every
// tick, and what a member has worked out about the ground ahead of it should outlast one that falls
// elsewhere.
struct RecentChanges {
    struct Entry {
        std::uint64_t after = 0;  // The last version of the plane that does not show it.
        Box cells;
    };
    std::vector<Entry> entries;                // Oldest first.
    std::uint64_t completeSince = neverBuilt;  // All changes after this version are listed.

    void add(std::uint64_t after, const Box& cells) {
        constexpr std::size_t kept = 64;
        entries.push_back({after, cells});
        if (entries.size() <= kept) return;
        completeSince = entries.front().after + 1;
        entries.erase(entries.begin());
    }
    // True when no cell of the box can have changed since that version.
    bool spared(const Box& cells, std::uint64_t version) const {
        for (auto entry = entries.rbegin(); entry != entries.rend() && entry->after >= version; ++entry)
            if (entry->cells.meets(cells)) return false;
        return version >= completeSince;
    }
};

// Answers by cell, all of which are forgotten in one step when the ground changes. Cells that lie a multiple
// of `side` apart share an entry: one for each cell of the largest map would take 32 MiB, all of it in the
// tick that asks first.
template <class Value>
struct CellCache {
    static constexpr std::int32_t side = 128;

    struct Entry {
        CellIndex cell = noCell;
        std::uint32_t stamp = 0;
        Value value{};
    };
    std::vector<Entry> entries;
    std::uint32_t stamp = 0;  // Entries with this stamp are true.
    std::array<std::uint64_t, 2> trueOf{};
};

// How much of each region of a sector is taken by units that stand still.
struct SectorTraffic {
    struct Share {
        std::uint64_t owner = 0;  // A soft key.
        std::uint32_t count = 0;
    };
    std::int32_t sectorVersion = 0;
    std::uint64_t inputDigest = ~std::uint64_t{0};
    std::vector<std::uint32_t> regionCounts;        // Cells that are blocked for everybody.
    std::vector<std::vector<Share>> regionEntries;  // Those blocked for all but one command, by owner.
};

// The portals of one sector side that are openings, in the order of the portals.
struct SideOpening {
    std::int32_t portalStart = 0, portalLength = 0, opening = 0;
};
struct SideOpenings {
    std::int32_t sectorVersion = 0, neighbourVersion = 0;  // Of the two sectors when the list was made.
    std::vector<SideOpening> entries;
};

// Where bodies of one size and one kind of movement can stand, leaving aside other bodies that can move. The
// last row and the last column of a map are never passable, so every passable cell has neighbours to the east
// and south.
struct Plane : PlaneKey {
    std::int32_t width = 0, height = 0;
    SharedArray<std::uint8_t, true> fits;    // 1 where the whole footprint can stand with its low corner.
    SharedArray<std::int32_t, true> labels;  // The component of each cell that fits, else noLabel.
    SharedArray<std::uint8_t, true> open;    // 1 where the single cell can be stood on.
    BitLines fitRows, fitColumns;            // The same as `fits`.
    std::vector<Component> components;       // By label.
    std::int32_t labelCount = 0;             // Components that have cells.

    std::int32_t index = 0;                   // Its place in the list.
    std::int32_t serial = 0;                  // New whenever that place is given to another key.
    std::uint64_t builtVersion = neverBuilt;  // The static epoch that the arrays show.
    Tick lastUsed = 0;
    PlaneBuild build;
    RecentChanges changes;

    hier::Hierarchy hierarchy;
    std::vector<SectorTraffic> traffic;      // By sector; filled on demand.
    std::vector<SideOpenings> sideOpenings;  // At 2 * sector + axis; filled on demand.
    mutable Recomputed<CellCache<bool>> thicketCache;

    // True once it has been built. It may be out of date all the same: read it through plane().
    bool ready() const { return builtVersion != neverBuilt && build.phase == PlaneBuild::Idle; }

    Box bounds() const { return {0, 0, width - 1, height - 1}; }
    bool contains(Cell cell) const {
        return static_cast<std::uint32_t>(cell.x) < static_cast<std::uint32_t>(width) &&
               static_cast<std::uint32_t>(cell.z) < static_cast<std::uint32_t>(height);
    }
    CellIndex indexOf(Cell cell) const { return nav::indexOf(cell, width); }
    Cell cellOf(CellIndex cell) const { return nav::cellOf(cell, width); }

    // These four take any cell, also one off the map and noCell.
    bool fitsAt(Cell cell) const { return contains(cell) && fits[at(indexOf(cell))] != 0; }
    bool fitsAt(CellIndex cell) const { return at(cell) < fits.size() && fits[at(cell)] != 0; }
    std::int32_t labelAt(Cell cell) const { return contains(cell) ? labels[at(indexOf(cell))] : noLabel; }
    std::int32_t labelAt(CellIndex cell) const {
        return at(cell) < labels.size() ? labels[at(cell)] : noLabel;
    }

    // Returns an empty component for a label that names none.
    Component component(std::int32_t label) const {
        return at(label) < components.size() ? components[at(label)] : Component();
    }
};

}  // namespace vh::sim::nav
