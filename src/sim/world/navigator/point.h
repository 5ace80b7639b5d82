#pragma once

#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/cell_set.h"
#include "sim/world/navigator/stable_list.h"

#include <cstdint>
#include <map>
#include <vector>

namespace vh::sim::nav {

// The place that an arrival layout has for one member, in whole map units.
struct LayoutSlot {
    std::int32_t unitId = 0;
    std::int64_t x = 0, z = 0;
    std::int32_t speedRank = 0;  // The fastest members have rank 0.
};

// How the places of a formation lie around its goal, in map units along and across its approach.
struct SlotShape {
    bool valid = false;
    Tick tick = 0;
    std::int32_t members = 0, placed = 0;
    std::int64_t rmsAlong = 0, rmsAcross = 0;  // Of where the members stood.
    std::int64_t minAlong = 0, maxAlong = 0, minAcross = 0, maxAcross = 0;
    std::int64_t spread = 0;
    std::int32_t columns = 0;  // Among the nearest quarter of the places.
};

constexpr CellIndex entranceUnknown = -2;  // The field that would tell is not far enough yet.

// What the members share that one command sent to one place. They may belong to several groups, since units
// of two sizes need two planes. Lengths are whole map units.
struct alignas(64) Point {
    struct Centroid {
        std::int64_t sumX = 0, sumZ = 0, count = 0;
    };
    struct Entrance {
        CellIndex cell = noCell;
        Tick tick = never;
    };

    // What every step reads. A part is one of several orders that joined the same convoy.
    CommandKey key;
    std::int32_t refs = 0;
    bool laid = false, tried = false;
    bool openLaid = false;    // It was laid out while more units could still join the command.
    bool scrambled = false;   // The crowd jammed on its way, and no longer comes in the order of its places.
    std::int64_t spread = 0;  // The radius that the members will fill; 0 until it is laid out.
    Tick meetTick = never;    // When the meeting below began.
    std::vector<LayoutSlot> layout;
    std::map<std::uint32_t, std::int32_t> partCounts;

    // Who belongs to it.
    std::vector<std::int32_t> memberIds;  // Ascending.
    std::uint64_t footprintSum = 0;       // Cells.
    std::int64_t crowdArea = 0;           // What the crowd will cover, with those who are there already.

    // The formation at the goal.
    CellSet claimedCells;                     // The footprints of all places that members hold.
    std::int64_t pushback = 0;                // What a lane through the middle added to the spread.
    std::int64_t centreX = 0, centreZ = 0;    // Where the members stood when it was laid out.
    std::int64_t scaleNum = 1, scaleDen = 1;  // From their spread then to that at the goal.
    std::vector<std::int32_t> pendingIds;     // Members that wait for a place.
    SlotShape shape;
    CellIndex entranceCell = noCell;  // Where the approach enters the circle of arrival.
    std::map<std::int32_t, Entrance> groupEntrances;

    // The middle of each part, worked out at most once a tick.
    std::map<std::uint32_t, Centroid> partCentroids;
    Tick partCentroidTick = never;

    // Where the look-ahead last saw this crowd.
    std::int64_t crowdX = 0, crowdZ = 0;
    bool crowdSeen = false;
    Tick crowdTick = 0;

    // A meeting with the crowd of another point: the members move from one range across their axis into
    // another.
    Tick meetCueTick = 0;
    std::int64_t meetAxisX = 0, meetAxisZ = 0;
    bool meetOpen = false;  // The members steer by it.
    std::int64_t meetFromLo = 0, meetFromWidth = 1, meetToLo = 0, meetToHi = 0;
    std::int64_t meetFromMean = 0, meetToMean = 0;
    std::int64_t meetLead = 0;      // The distance ahead over which a member moves across.
    std::int32_t meetProgress = 0;  // Thousandths.
    CommandKey meetWith;
    Tick contactTick = never;  // When a member last ran into the crowd of `contactKey`.
    CommandKey contactKey;
};

// The points that have members. A reference stays good until its point is erased.
struct Points {
    std::map<CommandKey, PointId> byKey;
    StableList<Point> pool;
    std::vector<PointId> unused;

    Point& operator[](PointId id) { return pool[at(id)]; }
    const Point& operator[](PointId id) const { return pool[at(id)]; }
    Point* find(const CommandKey& key) {
        const auto found = byKey.find(key);
        return found == byKey.end() ? nullptr : &pool[at(found->second)];
    }
    const Point* find(const CommandKey& key) const {
        const auto found = byKey.find(key);
        return found == byKey.end() ? nullptr : &pool[at(found->second)];
    }
};

}  // namespace vh::sim::nav
