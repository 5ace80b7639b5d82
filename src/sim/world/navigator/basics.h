#pragma once

#include "sim/core/cells.h"

#include <algorithm>
#include <array>
#include <compare>
#include <cstddef>
#include <cstdint>
#include <type_traits>

// The words that all parts of the group navigator share. A unit whose order the navigator carries out is a
// member. Members that can follow one flow field form a group. Members that one command sent to one place
// share a point, which hands out their places. A member that arrives leaves an anchor.
namespace vh::sim::nav {

using Tick = std::uint32_t;
constexpr Tick never = 0xFFFFFFFF;

// A cell as z * width + x. The cell of a unit is the low corner of its footprint.
using CellIndex = std::int32_t;
constexpr CellIndex noCell = -1;

// The middle of a footprint, exactly.
struct Position {
    Fixed x, z;
    bool operator==(const Position&) const = default;
};

using FieldId = std::uint64_t;  // The serial of a flow field, which is never used again.
constexpr FieldId noField = 0;
using PointId = std::int32_t;  // A place in the pool of points. It must not decide anything.

// The cost of a way counts 5 for a straight step and 7 for a diagonal one.
constexpr std::uint32_t straightCost = 5, diagonalCost = 7;
constexpr std::uint32_t unreached = 0xFFFFFFFF;

// Every walk over neighbours takes this order, and bit i of a set of steps stands for entry i.
constexpr std::array<Cell, 8> neighbourSteps{
    {{1, 0}, {-1, 0}, {0, 1}, {0, -1}, {1, 1}, {-1, 1}, {1, -1}, {-1, -1}}};

// Turns a cell, an id or a count that is known not to be negative into a subscript.
constexpr std::size_t at(std::int64_t index) { return static_cast<std::size_t>(index); }

constexpr CellIndex indexOf(Cell cell, std::int32_t width) { return cell.z * width + cell.x; }
constexpr Cell cellOf(CellIndex index, std::int32_t width) { return {index % width, index / width}; }

// Returns the number of steps between two cells on open ground.
constexpr std::int32_t cellsBetween(Cell a, Cell b) {
    return std::max(std::max(a.x - b.x, b.x - a.x), std::max(a.z - b.z, b.z - a.z));
}

// A rectangle of cells whose bounds belong to it. It starts empty.
struct Box {
    std::int32_t minX = 0, minZ = 0, maxX = -1, maxZ = -1;

    constexpr bool operator==(const Box&) const = default;
    constexpr bool empty() const { return maxX < minX || maxZ < minZ; }
    constexpr std::int32_t width() const { return maxX - minX + 1; }
    constexpr std::int32_t height() const { return maxZ - minZ + 1; }
    constexpr bool contains(Cell c) const { return c.x >= minX && c.x <= maxX && c.z >= minZ && c.z <= maxZ; }
    constexpr bool meets(const Box& other) const {
        return !empty() && !other.empty() && minX <= other.maxX && other.minX <= maxX && minZ <= other.maxZ &&
               other.minZ <= maxZ;
    }
    constexpr Box grown(std::int32_t cells) const {
        return {minX - cells, minZ - cells, maxX + cells, maxZ + cells};
    }
    // Returns the part that lies on a map of this size.
    constexpr Box clipped(std::int32_t mapWidth, std::int32_t mapHeight) const {
        return {std::max(minX, 0), std::max(minZ, 0), std::min(maxX, mapWidth - 1),
                std::min(maxZ, mapHeight - 1)};
    }
    // Returns the part that lies in the other box.
    constexpr Box within(const Box& other) const {
        return {std::max(minX, other.minX), std::max(minZ, other.minZ), std::min(maxX, other.maxX),
                std::min(maxZ, other.maxZ)};
    }
    constexpr bool holds(const Box& other) const { return other.within(*this) == other; }
    constexpr std::uint64_t cellCount() const { return empty() ? 0 : at(width()) * at(height()); }
    constexpr void include(Cell c) { include(Box{c.x, c.z, c.x, c.z}); }
    constexpr void include(const Box& other) {
        if (other.empty()) return;
        *this = empty() ? other
                        : Box{std::min(minX, other.minX), std::min(minZ, other.minZ),
                              std::max(maxX, other.maxX), std::max(maxZ, other.maxZ)};
    }
};
constexpr Box boxOf(const CellRect& r) { return {r.x, r.z, r.x + r.width - 1, r.z + r.height - 1}; }

// Folds one more value into a digest. Signed values are sign-extended.
template <class Value>
requires std::is_integral_v<Value> || std::is_enum_v<Value>
constexpr std::uint64_t hashMix(std::uint64_t hash, Value value) {
    std::uint64_t t =
        hash ^ (static_cast<std::uint64_t>(value) + 0x9E3779B97F4A7C15 + (hash << 6) + (hash >> 2));
    t = (t ^ (t >> 30)) * 0xBF58476D1CE4E5B9;
    return t ^ (t >> 27);
}

// What a member's current order asks of it. The path service moves units of the kind None.
enum class MissionKind : std::uint8_t {
    None,
    Move,
    Fight,
    Patrol,
    Attack,
    Guard,
    Build,
    Work,
    Approach,
    Load,
    Unload,
    Exit,
    Park
};

// How the members of one kind behave.
struct Policy {
    bool completes = false;    // The leg ends on arrival.
    bool follows = false;      // The goal is a unit, and the leg lasts as long as the order.
    bool shares = false;       // The members of one command share a point.
    bool accepts = false;      // The mission may be content before the goal cell is reached.
    bool passesOn = false;     // The unit does not stop at the goal.
    bool ownTest = false;      // Only the mission's own test says that the unit has arrived.
    bool stateB = false;       // The order's second mission machine runs the leg.
    bool alone = false;        // Each member has a group of its own.
    bool standChecks = false;  // Only `prune` gives up on a member that stands.
    bool handsBack = false;    // The mission decides what to do when the goal was not reached.
};

inline constexpr std::array<Policy, 13> policies = [] {
    constexpr Policy move{.completes = true, .shares = true}, follow{.follows = true};
    constexpr Policy work{
        .completes = true, .accepts = true, .ownTest = true, .alone = true, .handsBack = true};
    constexpr Policy cargo{.completes = true,
                           .accepts = true,
                           .ownTest = true,
                           .stateB = true,
                           .alone = true,
                           .handsBack = true};
    return std::array<Policy, 13>{
        move,                                                                          // None
        move,                                                                          // Move
        Policy{.completes = true, .shares = true, .accepts = true},                    // Fight
        Policy{.completes = true, .shares = true, .accepts = true, .passesOn = true},  // Patrol
        follow,                                                                        // Attack
        follow,                                                                        // Guard
        work,                                                                          // Build
        work,                                                                          // Work
        Policy{.completes = true, .accepts = true, .ownTest = true, .alone = true},    // Approach
        cargo,                                                                         // Load
        cargo,                                                                         // Unload
        Policy{.completes = true, .alone = true, .standChecks = true},                 // Exit
        Policy{
            .completes = true, .accepts = true, .ownTest = true, .alone = true, .standChecks = true},  // Park
    };
}();
constexpr const Policy& policy(MissionKind kind) { return policies[static_cast<std::size_t>(kind)]; }

// Names a point: who sent which command where.
struct CommandKey {
    std::int32_t issuer = 0;  // The owner, or the complement of the id of a unit that shares with nobody.
    std::uint32_t commandId = 0;
    Fixed x, z;
    constexpr auto operator<=>(const CommandKey&) const = default;
};

// Members with equal keys may be able to follow one field.
struct GroupKey {
    std::int32_t player = 0;
    MissionKind kind = MissionKind::None;
    std::uint32_t commandId = 0;
    std::int32_t plane = 0;
    bool cutOff = false;
    std::int32_t blockX = 0, blockZ = 0;  // The block of 16 x 16 cells that holds the goal; 0 for followers.
    constexpr auto operator<=>(const GroupKey&) const = default;
};

// Marks the standing units of one command in the soft occupancy.
constexpr std::uint64_t softKeyOf(std::int32_t player, std::uint32_t commandId) {
    return std::uint64_t{static_cast<std::uint32_t>(player)} << 32 | commandId;
}

// What one tick may spend. Budgets count work, such as a cell looked at, and never time.
namespace budget {
constexpr std::uint64_t fields = 384'000, planes = 1'048'576, planeTrickle = 24'576;
constexpr std::uint64_t registrations = 262'144, lookAhead = 262'144, formations = 131'072;
}  // namespace budget

constexpr std::int32_t largestFootprint = 8;  // Larger bodies are left to the path service.
constexpr std::size_t maxSeeds = 256;
constexpr std::int32_t largeComponentCells = 256;  // Anything smaller is a pocket, such as a closed yard.

// A member that gets nowhere gives up after this many ticks, and sooner when all its blockers are stale.
constexpr Tick standDownTicks = 4800, staleStandDownTicks = 600;
constexpr Tick knotTicks = 1200;  // From here on a held member asks the knot around it to give way.
constexpr Tick trappedTicks = 9000;

// Switches for tests and measurements. They are set before the first tick.
struct Tuning {
    std::int32_t sectorShift = 5;  // A sector has 1 << sectorShift cells a side.
    std::uint32_t budgetDiv = 1;   // Divides the budgets for planes, registrations and the look-ahead.
    std::uint32_t restStride = 2;  // Held before a passage, a member takes every n-th step. 1: nobody rests.
    std::uint64_t fieldBytes = 0;  // The memory that fields may take; 0 stands for the default.
    std::uint32_t parPerturb = 0;  // Shuffles and delays the jobs of the worker pool.
    bool routeIndex = true, hierRoutes = true;
    bool parForce = false;  // Uses the pool's jobs even without worker threads.
    bool pauseAll = false;  // Serves every field only as far as its members need it.
    bool awareOff = false, instrumentProbes = false, probe = false;

    constexpr std::uint64_t divided(std::uint64_t budget) const {
        return std::max<std::uint64_t>(1, budget / std::max(budgetDiv, 1U));
    }
};

}  // namespace vh::sim::nav
