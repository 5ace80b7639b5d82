#pragma once

#include "sim/world/navigator/avoid_zone.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/places.h"
#include "sim/world/navigator/ring.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <set>
#include <vector>

namespace vh::sim::nav {

struct RoutePlan;

// A group's share of the traffic through one opening.
struct ViaLoad {
    std::uint32_t via = 0;
    std::uint64_t amount = 0;
};

// What the steps of one second say about where a group is.
struct RouteSample {
    std::uint32_t second = never;
    std::int64_t sumX = 0, sumZ = 0;  // Cells.
    std::int32_t count = 0;
    CellIndex rearCell = noCell;  // Of the member that has the longest way left.
    std::uint32_t rearValue = 0;
};

// Members that follow one flow field. Call listGroup after a change of `field`, `nextField`, `refreshWanted`,
// `serveStamp` or `listedSerial`.
//
// Most groups of a large match have one member, so a tick reads as many groups as units. What the field
// service reads of a group that waits fills the first cache line, and what every step reads ends with
// `members`.
struct alignas(64) Group {
    std::int32_t id = 0;
    std::int32_t plane = 0;  // An index into the planes.
    MissionKind missionKind = MissionKind::None;
    bool cutOff = false;
    bool hasSoftKey = false;

    // The field that it drives on, and the one that is being built to replace it.
    bool refreshWanted = false;  // It wants a new field.
    Tick requestSince = never, memoryRefusedSince = never;
    Tick demandTick = 0;  // When a member last lacked a value.
    FieldId field = noField, nextField = noField;
    FieldId listedSerial = noField;  // The field that is unfinished and yet needs no work.
    Box seedRect;                    // It holds all seeds.

    // When a member last took a step, found the field outdated, or stood beyond its bound.
    Tick stepTick = 0, urgeTick = 0, boundTick = 0;
    CellIndex goalCell = noCell;
    std::uint64_t softKey = 0;
    RouteSample sample;
    std::vector<AvoidZone> avoidZones;  // The crowds that its field goes round.

    // Its members, ascending.
    std::vector<std::int32_t> ringMembers;  // Attackers that can reach their target.
    std::vector<std::int32_t> members;
    Box memberBox;  // Where they stood at the last measureMembers.

    // Who sent them.
    std::int32_t player = 0;
    std::uint32_t commandId = 0;
    std::int32_t targetId = 0;  // The target or ward of followers.
    GroupKey key;

    // Its goal. The seeds, ascending, are the cells at which the field has the value 0.
    std::vector<CellIndex> seeds;
    std::uint64_t seedEpoch = 0;                     // When they were last found passable.
    std::map<CellIndex, std::int32_t> targetCounts;  // How many members head for each seed.
    std::map<CellIndex, std::int32_t> areaSizes;     // How many units were ever meant to gather there.

    // Why it wants another field, and of what kind.
    Tick fieldTick = 0;           // When it last started or adopted one.
    bool reseeded = false;        // The field that it has leads to the wrong place or the wrong way.
    bool fieldUrgent = false;     // The look-ahead asked for the new field.
    bool replanMark = false;      // The new field needs a new route search.
    bool wideWindow = false;      // Members left its fields too often, so they now cover all they can reach.
    std::uint8_t planMisses = 0;  // How often that has happened.
    Tick serveStamp = never;      // Since when cells that have opened could shorten the way.
    Tick awareSince = 0;          // Since when it waits for a complete field; 0 when it does not.

    // Under what it is filed.
    Tick agedTick = never;
    std::array<std::uint64_t, 2> indexKeys{};
    std::uint8_t indexKeyCount = 0;
    FieldId binnedField = noField, binnedNext = noField;

    // The route over the sectors.
    std::shared_ptr<const RoutePlan> plan;
    Tick planTick = never;
    std::uint64_t planStatic = 0, planSeeds = 0;
    std::int32_t planMembers = 0;
    bool crowded = false;  // Too many units share its seeds for a plan to pay.
    Tick blockReplanTick = never;
    std::vector<ViaLoad> viaLoads;  // Ascending by `via`.

    // Arrival and attack.
    std::set<CellIndex> stepClaims;
    std::uint64_t stepClaimsView = 0;
    std::map<CellIndex, Slots> slots;  // By target cell, like the bounds.
    std::map<CellIndex, Bound> areaBounds, packBounds;
    Ring ring;

    std::vector<AwareEntry> aware;  // One for each of the `avoidZones`.

    std::int32_t memberCount() const { return static_cast<std::int32_t>(members.size()); }
};

// Makes the group build its slot sets again, round the places that are held already.
inline void restaleSlots(Group& group) {
    for (auto& [cell, set] : group.slots) {
        set.ready = false;
        set.avoidClaimed = true;
        set.cells.clear();
        set.taken.clear();
    }
}

}  // namespace vh::sim::nav
