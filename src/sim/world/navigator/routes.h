#pragma once

#include "sim/core/owned.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/field.h"
#include "sim/world/navigator/id_map.h"
#include "sim/world/navigator/tile.h"

#include <array>
#include <cstddef>
#include <cstdint>
#include <deque>
#include <map>
#include <memory>
#include <set>
#include <utility>
#include <vector>

namespace vh::sim::nav {

// An estimate of the memory that all fields take, by which their number is limited.
struct FieldAccount {
    std::uint64_t fields = 0, chainFields = 0, cells = 0, openBytes = 0;
    std::uint64_t bytes() const { return 4 * cells + openBytes; }
    bool operator==(const FieldAccount&) const = default;
};

// Where a round robin stopped.
struct NavCursor {
    FieldId last = noField;
    bool resume = false;  // The budget cut that turn short.
};

// A node of a chain field that a member has asked for.
struct Repair {
    FieldId field = noField;
    std::size_t node = 0;
};

struct FreshField {
    Tick startTick = 0;
    std::uint32_t seedsHint = 0;
};

// A tile that the workers built ahead of its use.
struct StagedTile {
    std::shared_ptr<const Tile> tile;
    Tick tick = 0;
};

// The groups whose fields cover each bin of 32 x 32 cells, so that a change of the map finds those that it
// concerns. Filing a group again raises its generation, which kills its old entries wherever they lie.
struct RouteBins {
    static constexpr std::int32_t shift = 5;
    struct Entry {
        std::int32_t group = 0, generation = 0;
    };
    struct Filing {
        std::int32_t generation = 0;  // Odd while the group is filed.
        std::uint32_t listed = 0;     // Its live entries.
    };

    std::int32_t binCols = 0, binRows = 0;
    std::vector<std::vector<std::vector<Entry>>> bins;  // By plane, then by bin, row by row.
    std::vector<Filing> filings;                        // By group id.
    std::uint64_t liveEntries = 0, staleEntries = 0;

    bool isLive(const Entry& entry) const { return filings[at(entry.group)].generation == entry.generation; }
};

// Where cells of one plane have opened, oldest first. Whoever last looked before `droppedVersion` has missed
// some entries and must assume an improvement.
struct ImproveLog {
    static constexpr std::size_t maxEntries = 1024;
    struct Entry {
        std::uint64_t version = 0;
        Box cells;
    };
    std::deque<Entry> entries;
    std::uint64_t droppedVersion = 0;
};

constexpr std::size_t serviceClasses = 4;  // The field service does all work of one before any of the next.

// The flow fields, and the lists from which the field service learns what to do. The sets hold group ids.
struct Routes {
    IdMap<Field> fields;
    FieldId fieldSerials = noField;  // The last one given out.
    FieldAccount fieldAccount;
    std::uint64_t fieldsCompleted = 0;
    // When eviction last found nothing to evict, and how many fields had been completed by then.
    Tick evictFailTick = never;
    std::uint64_t evictFailCompleted = 0;

    // Kept by listGroup.
    IdSet fieldWork;      // They have a field that is to grow.
    IdSet fieldless;      // They wait for their first field.
    IdSet refreshGroups;  // They wait for another.
    IdSet improveGroups;  // Cells have opened near their route.
    IdSet attackGroups;   // They may have a ring.
    std::set<std::pair<Tick, std::int32_t>> fieldAges;
    std::map<std::pair<std::int32_t, std::uint64_t>, std::set<std::int32_t>>
        fieldIndex;  // By plane and seeds.

    IdSet demandGroups;  // A member waits for a value.
    IdSet needGroups;    // A member will soon want one.
    std::array<NavCursor, serviceClasses> cursors;
    std::deque<Repair> repairs;
    std::deque<FreshField> freshFields;  // Those that may still be shared, oldest first.

    RouteBins routeBins;
    std::vector<ImproveLog> improveLogs;  // By plane. A plane without one has seen no improvement.

    TileCache tiles;
    Recomputed<std::multimap<std::uint64_t, StagedTile>> staged;  // By hash.

    // Returns null for noField and for a field that has lost its last holder.
    Field* field(FieldId id) { return fields.find(static_cast<std::int32_t>(id)); }
    const Field* field(FieldId id) const { return fields.find(static_cast<std::int32_t>(id)); }
};

}  // namespace vh::sim::nav
