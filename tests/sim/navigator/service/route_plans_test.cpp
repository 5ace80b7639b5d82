/*
 * Checks the long routes that are planned over sectors and regions before a field is grown along
 * them: which form a plan takes, what it costs, and how its tiles are cached, repaired and built
 * by workers. The tests share one ground with walls and rocks, send groups from one corner to the
 * other, and follow the finished field with wayFrom() to see that it ends at the goal. The
 * counters in nav.stats.routes tell whether a plan was patched, searched anew or served from the
 * cache.
 */
#include "sim/navigator/fields/needs.h"
#include "tests/sim/navigator/fields/routed_ground.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

using test::block;
using test::RoutedGround;

constexpr Cell home{20, 24}, goal{480, 470};

// Two long walls with one gap each, and rocks that cut some sectors into several regions.
struct Wilderness : RoutedGround {
    explicit Wilderness(int cells = 512) : RoutedGround(cells) {
        // The seed is fixed, so each Wilderness of one size is the same ground, and two runs can
        // be compared. The numbers are drawn with a plain remainder because the results of the
        // standard distributions differ between libraries, while those of mt19937 do not.
        std::mt19937 random(7);
        const auto upTo = [&](int n) { return static_cast<int>(random() % static_cast<unsigned>(n)); };
        for (int i = 0; i < 120; ++i) {
            const int length = 10 + upTo(40);
            // The braces matter: they fix the order of the two draws, which the arguments of a
            // function call would not. The rocks begin at 60 to 399 and are at most 49 long, so
            // they end at 447 and stay clear of home and goal.
            const Cell at{60 + upTo(340), 60 + upTo(340)};
            close(i % 2 == 0 ? CellRect{at.x, at.z, length, 2} : CellRect{at.x, at.z, 2, length});
        }
        close({150, 0, 3, 512});
        // The gap is cut last, and wider than the wall is thick, so that rocks that lie before it
        // are removed too. It leaves rows 200 to 207 free.
        clear({130, 200, 40, 8});
        close({330, 0, 3, 512});
        clear({310, 300, 40, 8});
    }
};

TEST(RoutePlan, TheFormDependsOnTheGroupAndEveryFormLeadsToTheGoal) {
    struct Case {
        int members;
        bool avoids, hierRoutes;
        FieldMode mode;
    };
    // The first case is the base, and each of the others changes one thing: an avoid zone turns
    // the chain into a corridor, while hierRoutes switched off or 49 members instead of 6 lead to
    // a window.
    for (const Case& c : {Case{6, false, true, FieldMode::Chain},
                          {6, true, true, FieldMode::Corridor},
                          {6, false, false, FieldMode::Window},
                          {49, false, true, FieldMode::Window}}) {
        Wilderness ground(768);
        ground.nav.tuning.hierRoutes = c.hierRoutes;
        Group& group = ground.send(2, block(home, 7, c.members), goal);
        if (c.avoids) group.avoidZones = {{.ax = 900, .az = 900, .bx = 900, .bz = 900, .radius = 50}};
        const Field& field = ground.grow(group);
        EXPECT_EQ(field.mode, c.mode);
        for (const Cell from : block(home, 7, c.members)) EXPECT_EQ(ground.wayFrom(group, from).back(), goal);
    }
}

TEST(RoutePlan, AChainCostsAFractionOfAWholeFieldAndItsWayIsHardlyLonger) {
    // Both runs use the same ground, group and number of ticks, so the tuning flag alone makes the
    // difference.
    const auto workAndSteps = [](bool hierRoutes) {
        Wilderness ground;
        ground.nav.tuning.hierRoutes = hierRoutes;
        Group& group = ground.send(2, block(home, 2, 2), goal);
        ground.serve(10);
        return std::pair(ground.nav.stats.routes.fieldWork, ground.wayFrom(group, home).size());
    };
    const auto [chainWork, chainSteps] = workAndSteps(true);
    const auto [wholeWork, wholeSteps] = workAndSteps(false);
    EXPECT_LT(chainWork, wholeWork * 3 / 4);
    EXPECT_LT(chainSteps, wholeSteps * 5 / 4);
}

TEST(RoutePlan, ASecondGroupOnTheRouteFindsItsTilesInTheCache) {
    Wilderness ground;
    ground.grow(ground.send(2, {home}, goal));
    const std::uint64_t first = ground.nav.stats.routes.tilesBuilt;
    // The goal is one cell off, so that the second group needs a field of its own and can save
    // work only through the cached tiles.
    Group& second = ground.send(2, {{home.x + 3, home.z}}, {goal.x + 1, goal.z});
    ground.grow(second);
    EXPECT_LE(ground.nav.stats.routes.tilesBuilt - first, 2U);
    EXPECT_EQ(ground.wayFrom(second, home).back(), (Cell{goal.x + 1, goal.z}));
}

TEST(RoutePlan, AMemberBesideTheRouteGetsItsTileEvenWhenTheGroupThatAskedIsGone) {
    Wilderness ground;
    Group &asker = ground.send(2, {home}, goal), &sharer = ground.send(2, {{home.x + 3, home.z}}, goal);
    Field& field = ground.grow(asker);
    ASSERT_EQ(&ground.grow(sharer), &field);
    const Plane& plane = ground.planeOf(sharer);
    const ChainNode& beside = field.chain.back();
    const CellIndex stray = plane.hierarchy[beside.sector].regions[beside.region].seed;
    // The stray cell belongs to a region on the chain, yet the field has not reached it. A repair
    // is therefore granted there, but refused for row 480 in column 20, which lies far off the
    // route.
    ASSERT_EQ(field.cellAt(stray), unreached);

    EXPECT_TRUE(requestRepair(ground.world, field, stray));
    EXPECT_FALSE(requestRepair(ground.world, field, ground.index({20, 480})));
    // The request has to outlive its group: the tile is built only in the tick that follows, for
    // the sharer alone.
    eraseGroup(ground.world, asker);
    ground.serve();
    EXPECT_EQ(ground.wayFrom(sharer, plane.cellOf(stray)).back(), goal);
}

TEST(RoutePlan, IsPatchedAfterASmallChangeAndSearchedAgainWhenTheRouteIsCut) {
    Wilderness ground;
    // These two gaps lie near the rows of home and goal, so the first route passes through them.
    // The gaps of the Wilderness remain as the way round when one is closed.
    ground.clear({150, 20, 3, 8});
    ground.clear({330, 450, 3, 8});
    Group& group = ground.send(2, {home}, goal);
    ground.serve(10);
    const auto refresh = [&] {
        for (int i = 0; i < 10; ++i) {
            // A group that stands has its better field put off, so it must look as if it stepped
            // in each of these ticks.
            group.stepTick = ground.world.clock.tick;
            ground.serve();
        }
    };
    const Cell onWay = ground.wayFrom(group, home)[20];
    ground.close({onWay.x, onWay.z, 1, 1});
    refresh();
    EXPECT_EQ(ground.nav.stats.routes.repairedPlans, 1U);
    EXPECT_EQ(ground.wayFrom(group, home).back(), goal);

    const std::vector<Cell> way = ground.wayFrom(group, home);
    // The way crosses the wall in rows 20 to 27. Closing from 10 rows before the crossing to 9
    // after it shuts the whole gap: a crossing at row 24 closes rows 14 to 33.
    ground.close({150, std::ranges::find(way, 151, &Cell::x)->z - 10, 3, 20});
    refresh();
    EXPECT_EQ(ground.nav.stats.routes.chainPlans, 2U);
    EXPECT_EQ(ground.wayFrom(group, home).back(), goal);
}

TEST(RoutePlan, WorkersChangeNeitherTheTilesNorTheWorkOfAnyTick) {
    const auto history = [](int workers, std::uint32_t perturb) {
        Wilderness ground;
        ground.world.runtime.wantedWorkers = workers;
        ground.nav.tuning.parPerturb = perturb;
        for (int i = 0; i < 40; ++i) ground.park({70 + 9 * i, 100 + 7 * i, 2, 2});
        for (int i = 0; i < 8; ++i) ground.send(2, {{20, 20 + 12 * i}}, {480, 490 - 11 * i});
        std::vector<std::uint64_t> states;
        for (int tick = 0; tick < 12; ++tick) {
            ground.serve();
            // One value for each tick, so that a difference shows even if later ticks would even
            // it out.
            states.push_back(hashMix(ground.nav.routes.tiles.digest(), ground.nav.stats.routes.fieldWork));
        }
        for (const Group& group : ground.nav.core.groups)
            states.push_back(ground.fieldOf(group)->cellAt(home));
        // Without this check the histories could be equal merely because the workers had nothing
        // to do.
        EXPECT_EQ(ground.nav.stats.routes.tilesPrefetched > 0, workers > 0);
        return states;
    };
    const std::vector<std::uint64_t> alone = history(0, 0);
    EXPECT_EQ(history(3, 0), alone);
    EXPECT_EQ(history(3, 5), alone);
}

}  // namespace
}  // namespace vh::sim::nav
