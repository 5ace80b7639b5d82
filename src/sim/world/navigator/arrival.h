#pragma once

#include "sim/core/owned.h"
#include "sim/world/navigator/aware.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/point.h"

#include <cstdint>
#include <map>
#include <optional>
#include <set>
#include <tuple>
#include <utility>
#include <vector>

// Where members end up: the points that they share, and what it takes to hand out places at them.
namespace vh::sim::nav {

// The command and the target under which a later move to the same spot joins an earlier one.
struct SharedArea {
    std::uint32_t commandId = 0;
    Fixed x, z;
};

// The look-ahead asks that a command's crowds move over for the crowd of another point.
struct MeetRequest {
    std::uint64_t command = 0;  // In the form of a group's `softKey`.
    CommandKey otherKey;
    auto operator<=>(const MeetRequest&) const = default;
};

// An answer that is worked out when it is first asked for.
enum class Tested : std::uint8_t { NotYet, No, Yes };

// For each cell of a box, whether a footprint there has a line of fire to one target.
struct LosMemo {
    struct Key {
        std::int32_t target = 0, footprintX = 0, footprintZ = 0;
        bool waterGrid = false;
        auto operator<=>(const Key&) const = default;
    };
    // What the answers are good for.
    struct Basis {
        std::uint64_t gridRevision = 0;
        float targetX = 0, targetZ = 0;
        std::int32_t targetHalf = 0;
        bool operator==(const Basis&) const = default;
    };
    Basis basis;
    Box box;
    std::uint32_t lastTick = 0;
    std::vector<Tested> lines;
};

// For each cell and each half cell round a group's ring, whether its members could fire from there.
struct ShotMemo {
    struct Basis {
        LosMemo::Basis line;
        std::int64_t centreX = 0, centreZ = 0;
        std::int32_t reach = 0;
        bool operator==(const Basis&) const = default;
    };
    Basis basis;
    Box box;
    std::uint32_t lastTick = 0;
    std::vector<Tested> cells, halfCells;
};

// A target under attack with the ring round it, in whole map units. Columns that pass by bend round it.
struct RingZone {
    std::uint64_t softKey = 0;  // That of the attacking group.
    std::int64_t x = 0, z = 0, radius = 0;
    std::int32_t owner = 0;  // The target's.
};

// The ground before a factory's door, in whole map units. Nobody of its owner comes to rest there.
struct ExitLane {
    std::int32_t unit = 0;
    std::int32_t x = 0, z = 0, halfWidth = 0, depth = 0;
};

// A packing bound on a field that is still growing. It is good for one tick.
struct BoundMemo {
    struct Key {
        std::uint64_t field = 0, fieldVersion = 0, epoch = 0;
        std::int32_t plane = 0, goalCell = 0, members = 0;
        bool operator==(const Key&) const = default;
    };
    Key key;
    std::uint32_t value = 0;
};

struct Arrival {
    // The points at which members wait for a formation cell. They are served in turn, from the cursor on.
    std::set<CommandKey> pendingCommands;
    std::optional<CommandKey> handOutCursor;
    std::uint32_t handOutTick = 0xFFFFFFFF;
    std::uint64_t workAtTickStart = 0;  // `formationWork` when this tick's hand-out began.
    SlotShape lastShape;

    // By player and by x and z of the target's cell.
    std::map<std::tuple<std::int32_t, std::int32_t, std::int32_t>, SharedArea> sharedAreas;
    // How many registrations wait for each player and command id. A command with some is still open.
    std::map<std::pair<std::int32_t, std::uint32_t>, std::int32_t> commandCounts;
    // By unit id: player << 32 | command id of the entry that counts the unit, or all ones.
    std::vector<std::uint64_t> commandOf;

    // Pairs of cell and unit id: the cell of a passage one footprint wide that a member will enter next.
    std::set<std::pair<std::int32_t, std::int32_t>> cellClaims;

    std::set<CommandKey> contactPoints;  // Points whose members ran into another command's in this tick.
    std::set<CommandKey> meetings;       // Points whose crowd is moving over for another.
    std::vector<MeetRequest> meetRequests;
    Aware aware;

    std::vector<RingZone> ringZones;
    std::map<LosMemo::Key, LosMemo> losMemos;
    std::map<std::int32_t, ShotMemo> shotMemos;  // By group id.

    std::vector<ExitLane> exitLanes;
    std::optional<std::uint64_t> exitLanesEpoch;

    Recomputed<std::vector<BoundMemo>> boundMemo;
    Recomputed<std::vector<std::pair<std::uint32_t, std::int32_t>>> packScratch;
};

}  // namespace vh::sim::nav
