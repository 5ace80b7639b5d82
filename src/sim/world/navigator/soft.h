#pragma once

#include "sim/core/id_set.h"
#include "sim/core/owned.h"
#include "sim/core/require.h"
#include "sim/core/shared_array.h"
#include "sim/world/navigator/basics.h"

#include <cstdint>
#include <deque>
#include <map>
#include <vector>

// The ground that is taken by units which stand still. Routes avoid it, but unlike a wall it may be in the
// way of one command and not of another.
namespace vh::sim::nav {

// Two keys that softKeyOf never makes: that of a stamp which lets nobody pass, and that of an asker who
// ignores all stamps.
constexpr std::uint64_t noSoftKey = ~std::uint64_t{0}, softOff = noSoftKey - 1;
constexpr std::int32_t playerOfSoftKey(std::uint64_t key) { return static_cast<std::int32_t>(key >> 32); }

enum class SoftKind : std::uint8_t {
    Free,
    Solid,    // It is in everybody's way.
    Keyed,    // It is not in the way of the command that brought it here.
    Liftable  // It is a landed flyer, which takes off for its allies.
};

// What a unit covers while it stands still.
struct SoftShape {
    CellRect cells;
    SoftKind kind = SoftKind::Solid;
    std::int32_t player = 0;
    std::uint64_t key = noSoftKey;
    constexpr bool operator==(const SoftShape&) const = default;
};

struct SoftStamp {
    SoftShape shape;  // True only while it is stamped.
    bool stamped = false;
    std::uint8_t stillScans = 0;  // How many scans in a row have found the unit at the same place.
    Fixed lastX, lastZ;
};

// The covered cells under and around a footprint, a byte for each count, so that one load answers most
// questions and one addition keeps all four.
namespace soft_count {
constexpr std::uint32_t under = 1, around = 1 << 8, keyedAround = 1 << 16, liftableAround = 1 << 24;
// "Around" is the footprint grown by one cell.
constexpr std::uint32_t of(std::uint32_t word, std::uint32_t which) { return word / which & 0xFF; }
}  // namespace soft_count

struct SoftCounts {
    std::int32_t footprintX = 1, footprintZ = 1;
    PackedWhenKept<std::uint32_t> counts;  // By the low corner of the footprint.
};

// A place where so many units have come to rest that they may close a way.
struct BlockEvent {
    Tick tick = 0;
    Box box;
};

// Unit ids by cell that are true for one tick. Clearing it costs only what was written.
struct IdLayer {
    PlaneVector<std::int32_t> cells;  // Empty until the first unit is marked.
    std::vector<CellIndex> touched;

    bool empty() const { return touched.empty(); }
    // Returns 0 for nobody.
    std::int32_t operator[](CellIndex cell) const {
        if (empty()) return 0;
        require(at(cell) < cells.size(), "nobody can stand off the map");
        return cells[at(cell)];
    }
};

// The bodies that hold no cells of the World's ground, or not for long.
struct Layers {
    static constexpr std::int32_t blockShift = 4;

    IdLayer groundedCells;  // Flyers that have landed or are coming down.
    IdLayer liftCells;      // The spots that flyers were asked to leave.
    IdLayer siteCells;      // Ground units that are being built.

    // No finished unit becomes a site again, so each is looked at once and only the sites every tick.
    std::vector<std::int32_t> sites;
    std::int32_t lastSeenId = 0;

    // The marks of the first two layers in each block of 16 x 16 cells. It is empty while there are none.
    std::vector<std::uint16_t> flyerBlockCounts;
    std::int32_t flyerBlockCols = 0;
};

struct Soft {
    std::int32_t width = 0, height = 0;  // Of the map; 0 until prepareSoft.
    std::vector<SoftStamp> softStamps;   // By unit id.

    // Where stamps overlap, that of the lowest id shows.
    PackedWhenKept<std::int32_t> softOwner;
    PackedWhenKept<SoftKind> softKind;
    std::map<CellIndex, std::vector<std::int32_t>> sharedCells;  // All ids on such a cell, ascending.
    std::uint64_t softCells = 0;                                 // How many cells are covered.
    // For each size that was asked for. A reference stays good.
    Recomputed<std::deque<SoftCounts>> softCounts;

    std::map<std::uint64_t, std::int32_t> goalKeySet;  // How many stamps carry each key.
    std::map<std::int32_t, std::int32_t> liftPlayers;  // How many liftable cells show for each player.

    std::int32_t sectorShift = 5, sectorSoftCols = 0;
    std::vector<std::uint64_t> sectorSoft;  // For each sector: one up whenever one of its cells is written.
    std::uint64_t prefetchRound = 0;        // One up at every stamp and unstamp.
    std::uint64_t softDigest = 0;           // A sum over the stamps, so their order does not matter.

    std::vector<CellIndex> stillCells;      // Newly covered since block events were last made.
    IdSet restingUnits;                     // Those that have stood for two seconds.
    std::vector<BlockEvent> blockEvents;    // Of crowds that have settled in the last minute.
    std::vector<BlockEvent> restingBlocks;  // Of all that rest.

    std::vector<std::int32_t> groundedFlyers;  // Ascending.
    Recomputed<Layers> layers;

    // Returns the stamp that shows on a cell which is not free.
    const SoftShape& shownAt(CellIndex cell) const { return softStamps[at(softOwner[at(cell)])].shape; }
};

}  // namespace vh::sim::nav
