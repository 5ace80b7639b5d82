/*
 * Builds tiles for chain fields in parallel before the fields ask for them. The calling thread
 * first works out the keys, field by field, and files the unbuilt tiles in the staged map of the
 * routes; the workers then fill in the tiles. Lookups go by hash and key, and old entries are
 * dropped by age.
 */
#include "sim/navigator/fields/prefetch.h"

#include "sim/navigator/fields/chain.h"
#include "sim/navigator/fields/tiles.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr std::size_t maxJobs = 256;
constexpr std::uint64_t fieldShare = 65'536;  // Two turns of the round robin.
constexpr Tick stagedTicks = 2;

struct Job {
    std::shared_ptr<Tile> tile;
    const Plane* plane;
};

// Stages the unbuilt tiles of one field and returns what attaching them will probably cost.
std::uint64_t stageTiles(World& world, const Field& field, std::uint64_t budget, std::vector<Job>& jobs) {
    Navigator& nav = *world.navigator;
    const Plane& plane = nav.ground.planes[at(field.plane)];
    if (plane.builtVersion != nav.ground.staticEpoch) return 0;
    std::uint64_t cost = 0;
    // The cost is compared before a tile is added, so the last tile may take it past the budget.
    for (std::size_t i = field.nextNode; i < field.eagerNodes && cost < budget && jobs.size() < maxJobs;
         ++i) {
        const ChainNode& node = field.chain[i];
        // An outdated node ends the walk, but a first node without a known boundary is merely
        // skipped: the wave boundary of later nodes comes from the chain and not from values of
        // the field.
        if (!isCurrent(plane.hierarchy, node)) break;
        if (node.prev < 0 && !field.expanded) continue;  // Its boundary is not known yet.
        cost += at(node.portal.length);
        Tile keyed = keyTile(world, field, i, node.prev < 0 ? Boundary::Exact : Boundary::Wave, cost);
        if (nav.routes.tiles.find(keyed.hash, keyed.key) != TileCache::noTile) continue;
        cost += neighbourSteps.size() * plane.hierarchy.boxOf(node.sector).cellCount();
        // The cost above counts even if the tile is staged already, since attaching it is charged
        // wherever it was built.
        if (stagedTile(nav.routes, keyed)) continue;
        const auto tile = std::make_shared<Tile>(std::move(keyed));
        // Filed before it is built, so that another field with the same key finds it and no two
        // jobs write to one tile.
        nav.routes.staged.emplace(tile->hash, StagedTile{tile, world.clock.tick});
        jobs.push_back({tile, &plane});
    }
    return cost;
}

// Swaps each place from the back with one at or before it. The same seed gives the same order, and
// the set of jobs does not change.
void shuffle(std::vector<Job>& jobs, std::uint64_t seed) {
    for (std::size_t left = jobs.size(); left > 1; --left) {
        seed = hashMix(seed, left);
        std::swap(jobs[left - 1], jobs[seed % left]);
    }
}

}  // namespace

void tilePrefetch(World& world, std::span<const FieldId> fields, std::uint64_t budget) {
    Navigator& nav = *world.navigator;
    if (nav.routes.fieldAccount.chainFields == 0) return;
    SimPool& pool = world.simPool();
    if (pool.workers() == 0 && !nav.tuning.parForce) return;

    std::vector<Job> jobs;
    // The smaller of budget and cost is taken off, as the unsigned budget would wrap otherwise:
    // 100 less a cost of 130 leaves 0, and the remaining fields then stage nothing.
    for (const FieldId id : fields)
        budget -=
            std::min(budget, stageTiles(world, *nav.routes.field(id), std::min(budget, fieldShare), jobs));
    if (jobs.empty()) return;
    if (nav.tuning.parPerturb != 0) shuffle(jobs, hashMix(nav.tuning.parPerturb, world.clock.tick));
    pool.forChunks(jobs.size(), 1, jobs.size(), [&](std::uint64_t job, std::uint64_t, std::uint32_t) {
        buildTile(*jobs[job].tile, *jobs[job].plane);
    });
}

std::shared_ptr<const Tile> stagedTile(const Routes& routes, const Tile& keyed) {
    // Different keys may share a hash, so the key decides.
    for (auto [entry, end] = routes.staged.equal_range(keyed.hash); entry != end; ++entry)
        if (entry->second.tile->key == keyed.key) return entry->second.tile;
    return nullptr;
}

void dropStaged(Routes& routes, Tick now) {
    // A tile staged in tick 10 is still there in tick 11 and goes in tick 12.
    std::erase_if(routes.staged, [&](const auto& entry) { return now - entry.second.tick >= stagedTicks; });
}

}  // namespace vh::sim::nav
