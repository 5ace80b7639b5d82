#pragma once

#include "sim/core/shared_array.h"
#include "sim/world/navigator/avoid_zone.h"
#include "sim/world/navigator/basics.h"
#include "sim/world/navigator/bucket_queue.h"
#include "sim/world/navigator/route_grid.h"
#include "sim/world/navigator/route_plan.h"

#include <cstddef>
#include <cstdint>
#include <map>
#include <span>
#include <utility>
#include <vector>

namespace vh::sim::nav {

// Returns a digest of the cells in their order. Groups whose seeds have the same one may share a field.
constexpr std::uint64_t seedsKey(std::span<const CellIndex> seeds) {
    std::uint64_t key = hashMix(0x7365656473, seeds.size());  // "seeds"
    for (const CellIndex seed : seeds) key = hashMix(key, static_cast<std::uint32_t>(seed));
    return key;
}

// The toll that a field adds for crossing a crowded opening in one direction.
struct ViaCharge {
    std::uint32_t via = 0, charge = 0;
    bool operator==(const ViaCharge&) const = default;
};

// What a field needs only while it grows.
struct Frontier {
    BucketQueue queue;
    // The seeds that have yet to enter the queue, each after its estimate. The lowest stands last.
    std::vector<std::pair<std::uint32_t, CellIndex>> waitingSeeds;
    // For each tile and cell, the surcharge of the avoid zones plus 1; 0 until it has been worked out.
    std::vector<SharedArray<std::uint8_t>> avoidCache;
};

// A flow field: what it costs to get from each cell to the nearest seed. Units go downhill. It is built a
// piece at a time under the budget of a tick, and groups with equal seeds share it.
struct alignas(64) Field : RouteGrid {
    FieldId serial = noField;
    std::uint64_t version = 0;  // Grows whenever a value may have changed or become final.
    FieldMode mode = FieldMode::Window;

    // What it was started for.
    std::int32_t plane = 0;
    Tick startTick = 0;
    std::uint64_t staticEpoch = 0;
    std::vector<CellIndex> seeds;
    std::uint64_t seedsKey = 0;
    std::vector<AvoidZone> avoid;
    std::uint64_t softKey = 0;  // Standing units with this key are no obstacle.
    bool keyListed = false;     // Some standing unit had that key.
    bool alliedList = false;    // Some landed flyer would have made way.

    // The ground has changed under it since: in any way, by closing cells, by opening cells.
    bool staticHit = false, blockedHit = false, openedHit = false;

    // Openings. A chain field knows them from its nodes, any other from `vias`.
    bool viaTracking = false;
    bool chargeBoth = false;         // It tracks vias for a group that is large enough to count as traffic.
    bool targetGoal = false;         // It is the chain field of a group with a soft key.
    std::vector<ViaCharge> charges;  // Ascending by `via`.
    SharedList<SharedArray<std::uint16_t>> vias;  // By tile and cell.

    // The chain. The first `eagerNodes` are attached as the field grows, the others when a member strays
    // there.
    enum class NodeState : std::uint8_t { Loose, Requested, Attached };
    std::vector<ChainNode> chain;
    std::vector<NodeState> nodeStates;
    std::size_t nextNode = 0, eagerNodes = 0;
    bool expanded = false;  // The tiles that it computes itself are done.
    std::vector<std::uint64_t> tileRefs;

    // Where members want it to be final, and by what margin, in the order in which they asked.
    struct Demand {
        CellIndex cell = noCell;
        std::uint32_t margin = 0;
    };
    std::vector<Demand> demands;
    std::map<CellIndex, std::size_t> demandIndex;
    bool onRoute = false;  // Some group needs all of it, and not only the cells asked for.

    // Its standing with the field service.
    std::int32_t holders = 0;                // The groups that have it as their field or next field.
    std::uint64_t cells = 0, openBytes = 0;  // Its share of the account.
    bool sealed = false;                     // No seed had a way out, so `cells` counts only a tile for each.
    std::int64_t deficit = 0;                // The work left of its turn in the round robin.
    Tick servedTick = 0;

    Frontier frontier;

    void clearDemands() {
        demands.clear();
        demandIndex.clear();
    }

    // Returns the first opening that a unit passes on its way down from the cell, or 0.
    std::uint16_t viaAt(Cell c) const {
        if (vias.empty() || !window.contains(c)) return 0;
        const SharedArray<std::uint16_t>& tile = vias[tileOf(c)];
        return tile.empty() ? std::uint16_t{0} : tile[slotOf(c)];
    }
};

}  // namespace vh::sim::nav
