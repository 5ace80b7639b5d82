/*
 * Drives the navigator's containers through seeded random or hand-made input and compares them
 * with a simple model or with sums worked out beforehand. The random tests apply the same
 * operation to the container and to a standard library structure, so both must change in step, and
 * the fixed seeds make a mismatch repeat on the next run. The turn tests share a fixture whose
 * remaining work and cursor live on from one run to the next.
 */
#include "sim/core/id_set.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/grid/round_robin.h"
#include "sim/world/navigator/bucket_queue.h"
#include "sim/world/navigator/tile.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <map>
#include <memory>
#include <random>
#include <set>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

TEST(BucketQueue, GivesTheLowestKeyAndOfEqualsTheNewestAlsoAcrossLargeTolls) {
    std::mt19937 random(1);
    BucketQueue queue;
    std::map<std::uint32_t, std::vector<int>> model;
    std::uint32_t last = 0;
    for (int i = 0; i < 50'000; ++i) {
        // 55 pushes in 100 let the queue grow for 30,000 rounds, then 30 in 100 let it drain
        // again.
        if (model.empty() || random() % 100 < (i < 30'000 ? 55 : 30)) {
            const auto rise = random() % 4 == 0 ? 100 + random() % 300 : random() % 20;
            // A key is never below the last one popped, to which the queue has been raised. One
            // push in 500 lands 327,680 higher, far beyond the usual rise of at most 399.
            const auto key = static_cast<std::uint32_t>(last + (random() % 500 == 0 ? 327'680 : rise));
            queue.push(key, {i, 0});
            model[key].push_back(i);
            continue;
        }
        last = queue.lowestKey();
        ASSERT_EQ(last, model.begin()->first);
        queue.raiseTo(last);
        ASSERT_EQ(queue.pop().x, model[last].back());
        model[last].pop_back();
        if (model[last].empty()) model.erase(last);
        ASSERT_EQ(queue.empty(), model.empty());
    }
}

TEST(IdSet, FindsTheNextIdAcrossLongGaps) {
    std::mt19937 random(4);
    IdSet ids;
    std::set<std::int32_t> model;
    const auto anyId = [&] {
        // Gives one of 18 ids: 4030, 4063 and 4096, and the same three up to five times 4096
        // higher.
        return static_cast<std::int32_t>(random() % 6 * 4096 + 4030 + random() % 3 * 33);
    };
    for (int i = 0; i < 5000; ++i) {
        // The added 1 starts the search just past a possible id. Past the highest, 24,576, there
        // is none left to find.
        const std::int32_t id = anyId(), from = anyId() + 1;
        if (random() % 3 == 0) ASSERT_EQ(ids.insert(id), model.insert(id).second);
        else ASSERT_EQ(ids.erase(id), model.erase(id) == 1);
        const auto next = model.lower_bound(from);
        ASSERT_EQ(ids.firstFrom(from), next == model.end() ? IdSet::noId : *next);
    }
}

TEST(PotentialOrder, KeepsEqualValuesInTheirOrderWhateverTheRange) {
    std::mt19937 random(2);
    for (const std::uint32_t gap : {1U, 1'000'000U}) {
        std::vector<std::pair<std::uint32_t, CellIndex>> pairs;
        for (CellIndex cell = 0; cell < 300; ++cell) pairs.emplace_back(7 + random() % 20 * gap, cell);
        auto expected = pairs;
        // The cells were added in rising order, so sorting whole pairs gives what a stable sort by
        // value alone must give.
        std::ranges::sort(expected);
        sortByPotential(pairs);
        EXPECT_EQ(pairs, expected);
    }
}

struct Rotation {
    std::vector<Turn> turns{{1}, {2}, {3}};
    std::map<FieldId, std::uint64_t> left{{1, 100'000}, {2, 100'000}, {3, 100'000}};
    NavCursor cursor;

    // Returns who worked how much, in order.
    std::vector<std::pair<FieldId, std::uint64_t>> run(std::size_t width, std::uint64_t budget) {
        std::vector<std::pair<FieldId, std::uint64_t>> log;
        navDrr(turns, width, cursor, budget, [&](FieldId job, std::uint64_t allowance) {
            log.emplace_back(job, std::min(allowance, left[job]));
            left[job] -= log.back().second;
            // The job reports what it really used, which is less than its allowance once it runs
            // out of work.
            return TurnResult{log.back().second, left[job] > 0};
        });
        return log;
    }
};
using Log = std::vector<std::pair<FieldId, std::uint64_t>>;

TEST(RoundRobin, ATurnThatWasCutShortGoesOnInTheNextTickWithoutAFreshQuantum) {
    Rotation rotation;
    EXPECT_EQ(rotation.run(3, 40'000), (Log{{1, 32'768}, {2, 7'232}}));
    // Job 2 had used 7,232 of its 32,768, so it first gets the other 25,536. Job 3 takes a full
    // turn, and 60,000 - 58,304 = 1,696 is left for job 1.
    EXPECT_EQ(rotation.run(3, 60'000), (Log{{2, 25'536}, {3, 32'768}, {1, 1'696}}));
}

TEST(RoundRobin, JobsBeyondTheWidthWaitForAPlace) {
    Rotation rotation;
    // With 40,000 job 1 ends in its second turn, after 32,768 + 7,232, and only then does job 3
    // get a place.
    rotation.left[1] = 40'000;
    EXPECT_EQ(rotation.run(2, 140'000),
              (Log{{1, 32'768}, {2, 32'768}, {1, 7'232}, {2, 32'768}, {3, 32'768}, {2, 1'696}}));
}

TEST(TileCache, EvictsTheLongestUnusedAndNeverOneThatIsHeldOrOnTheOtherShelf) {
    constexpr std::uint64_t tileBytes = 4 * (960 + 40);
    TileCache cache(3 * tileBytes, 10 * tileBytes);
    std::vector<std::shared_ptr<Tile>> tiles;
    for (int i = 0; i < 5; ++i) {
        const auto tile = tiles.emplace_back(std::make_shared<Tile>());
        tile->potentials.assign(960, 0);
        tile->key.sectorVersion = i;  // All have the hash 0, so only the keys tell them apart.
        // By its tick of 0 this tile would be the first to go, but its marks put it on the other
        // shelf.
        if (i == 0) tile->key.marks = {{3, Crowding::Under}};
        cache.admit(tile, static_cast<Tick>(i));
    }
    const auto serialOf = [&](std::size_t i) { return cache.find(0, tiles[i]->key); };
    // Tile 1 is held and tile 2 gets the latest tick, so tiles 3 and 4 are the ones that may go.
    cache.use(serialOf(1), 1);
    cache.touch(serialOf(2), 9);
    cache.evict();
    std::vector<bool> kept;
    for (std::size_t i = 0; i < tiles.size(); ++i) kept.push_back(serialOf(i) != TileCache::noTile);
    EXPECT_EQ(kept, (std::vector{true, true, true, false, false}));
    // The digest is a sum with one term for each kept tile, so the evicted ones leave nothing in
    // it.
    EXPECT_EQ(cache.digest(), hashMix(0, 1) + hashMix(0, 2) + hashMix(0, 3));
}

}  // namespace
}  // namespace vh::sim::nav
