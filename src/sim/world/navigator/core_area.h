#pragma once

#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/group.h"
#include "sim/world/navigator/id_map.h"
#include "sim/world/navigator/member.h"
#include "sim/world/navigator/point.h"

#include <cstdint>
#include <deque>
#include <map>
#include <vector>

namespace vh::sim::nav {

// Where a unit came to rest when its last order ended. It returns there after it has made way.
struct Anchor {
    std::int32_t owner = 0;
    CellIndex homeCell = noCell;
    std::int32_t area = 0;  // The cells of its footprint.
    CommandKey commandKey;
    std::uint8_t yieldsTaken = 0;
};

// The place that one issuer sent units to, by whichever command.
struct Destination {
    std::int32_t issuer = 0;
    Fixed x, z;
    constexpr auto operator<=>(const Destination&) const = default;
};
constexpr Destination destinationOf(const CommandKey& key) { return {key.issuer, key.x, key.z}; }

// A registration that waits. It is dead when the unit's pending mark is no longer its serial.
struct QueuedRegistration {
    std::uint32_t serial = 0;
    std::int32_t unit = 0;
};

// A wanted cell as the units of one component see it, and the passable cells that stand in for it.
struct GoalQuery {
    std::int32_t planeSerial = 0, label = 0, x = 0, z = 0;
    constexpr auto operator<=>(const GoalQuery&) const = default;
};
struct SnappedGoal {
    static constexpr CellIndex notAsked = -2;
    CellIndex legal = noCell;        // The nearest that is passable.
    CellIndex reachable = notAsked;  // The nearest that lies in the component.
};

// Who is navigated, in which group and to which point, and who has arrived.
struct Core {
    IdMap<Member> members;  // By unit id.
    IdMap<Group> groups;
    std::int32_t nextGroupId = 1;
    std::map<GroupKey, std::int32_t> openGroups;  // The group that a newcomer may join.
    std::uint64_t prunedEpoch = 0;                // When the seeds of all groups were last looked at.
    Points points;

    std::deque<QueuedRegistration> queue;
    std::vector<std::uint32_t> pendingMarks;  // By unit id: the serial of its entry in the queue, or 0.
    std::uint32_t queueSerial = 0;
    std::uint64_t registerBudget = 0;
    std::map<GoalQuery, SnappedGoal> goalCache;
    std::uint64_t goalCacheEpoch = 0;

    IdMap<Anchor> anchors;  // By unit id.
    std::map<Destination, std::int32_t> anchorCounts;
    std::map<Destination, std::int64_t> arrivedArea;
    std::map<std::int32_t, CommandKey> stoodDown;  // Units that gave up, with what they had been told.

    bool isPending(std::int32_t id) const {
        return at(id) < pendingMarks.size() && pendingMarks[at(id)] != 0;
    }
};

}  // namespace vh::sim::nav
