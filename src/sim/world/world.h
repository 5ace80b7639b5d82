#pragma once

#include "sim/core/owned.h"
#include "sim/core/random.h"
#include "sim/core/sim_pool.h"
#include "sim/world/combat_state.h"
#include "sim/world/economy_state.h"
#include "sim/world/movement_state.h"
#include "sim/world/sight_state.h"
#include "sim/world/terrain_state.h"
#include "sim/world/tick_output.h"
#include "sim/world/world_state.h"

#include <array>
#include <cstdint>
#include <memory>
#include <source_location>
#include <utility>
#include <vector>

namespace vh::sim {

namespace nav {
struct Navigator;
}

// What one player sees that builders could take apart, listed once for all who look for work in the same
// tick. The list is sorted by the block in which each thing's first cell lies, so that a search can begin
// near by.
struct Reclaimables {
    static constexpr std::int32_t blockCells = 16;

    struct One {
        CellRect cells;
        std::int32_t target = 0;
    };
    std::vector<One> list;
    std::vector<std::uint32_t>
        first;  // Where each block begins in the list, row by row, and where the last ends.
    std::int32_t columns = 0;
    std::int32_t longestSide = 0;                // Of anything in the list, in cells.
    std::uint32_t tick = 0, featureChanges = 0;  // The list is true of this moment; of none while tick is 0.
};

// Belongs to this World alone, whatever state is copied into it.
struct Runtime {
    RandomTrace randTrace;         // sees every draw; must not touch the World
    bool isKeyframe = false;       // such a World is only copied from
    bool tickOpen = false;         // last tick's output has been emptied
    bool ticking = false;          // Inside tick(), when no other thread may look at the World.
    std::uint32_t scriptWork = 0;  // script instructions since the tick was opened
    std::array<Reclaimables, playerSlots> reclaimables;
    int wantedWorkers = -1;  // -1 = as many as this machine has to spare
    std::vector<int> workerCpus;
    bool pinWorkers = false;
    std::unique_ptr<SimPool> pool;
    std::vector<int> poolCpus;  // that the pool was made with
};

// The whole state of a match, grouped by the subsystem that writes it; all others only read it. A plain
// value: copying a World copies the match. What happens in a tick stands in world_tick.cpp, from top to
// bottom; every pass is a function of its subsystem that takes the World first.
class World {
  public:
    World();
    World(const World& other);
    // Leaves this World as it was when the copy throws.
    World& operator=(const World& other);
    ~World();

    // `tick` advances the match by 1/30 s. Commands and events are applied before it. They and `tick` all
    // call `openTick`, which clears the last tick's output the first time it is called for a tick.
    void openTick();
    void tick();

    // Peers compare these. The first covers everything a later tick can depend on.
    std::uint64_t stateHash() const;
    std::uint64_t posDigest() const;

    // A copy that is only kept, at half the memory or less, and the way back.
    std::unique_ptr<const World> keyframe() const;
    void restoreFrom(const World& keyframe);
    std::uint64_t copyOnWriteBytes() const;

    void resetForMatch();

    // Finds a unit by its id, a dying one too. Returns null once it is gone.
    Unit* unit(std::int32_t id);
    const Unit* unit(std::int32_t id) const;

    int playerCount() const;
    bool isPlayer(int player) const;
    bool allied(int a, int b) const;

    // Draws a random number from 0 to n - 1. Never draw twice in one expression: the compiler may evaluate
    // the draws in either order.
    std::int32_t gameRand(std::int32_t n, std::source_location where = std::source_location::current());
    std::int32_t crtRand(std::source_location where = std::source_location::current());

    SimPool& simPool();

    Clock clock;
    Rules rules;
    Roster roster;
    Terrain terrain;
    Sight sight;
    Movement movement;
    Combat combat;
    Economy economy;
    Scripts scripts;
    Weather weather;
    Owned<nav::Navigator> navigator;  // Only in the Rirozo mode, from the first tick on.
    NotCopied<TickOutput> output;
    NotCopied<Runtime> runtime;

  private:
    World(World&&);
    World& operator=(World&&);
    void requireRunnable() const;
};

inline Unit* World::unit(std::int32_t id) { return const_cast<Unit*>(std::as_const(*this).unit(id)); }

inline const Unit* World::unit(std::int32_t id) const {
    if (id < 1 || static_cast<std::size_t>(id) >= roster.unitIndex.size()) return nullptr;
    const std::int32_t position = roster.unitIndex[static_cast<std::size_t>(id)];
    return position < 0 ? nullptr : &roster.units[static_cast<std::size_t>(position)];
}

inline int World::playerCount() const {
    return roster.playerLimit >= 0 ? roster.playerLimit : static_cast<int>(roster.players.size());
}

inline bool World::isPlayer(int player) const {
    if (player >= 0 && player < playerCount()) return true;
    return player == specialPlayer && roster.playerLimit >= 0 && roster.players.size() > specialPlayer;
}

inline bool World::allied(int a, int b) const {
    if (a == b) return true;
    const int count = playerCount();
    if (a < 0 || b < 0 || a >= count || b >= count) return false;
    return roster.players[static_cast<std::size_t>(a)].team ==
           roster.players[static_cast<std::size_t>(b)].team;
}

}  // namespace vh::sim
