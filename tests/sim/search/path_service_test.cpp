/*
 * Tests how the service shares a limited amount of search work among many waiting units. Requests
 * go in through request, each tick spends its work on them, and the DrawnGrid acts as the host: it
 * holds the seats of each player, and records the units served, the last route and a log of
 * prepare and release. The tests check the order of service, fairness between players, replacing
 * and cancelling a request, and copying a service in the middle of a search.
 */
#include "sim/search/path_service.h"

#include "tests/sim/search/drawn_grid.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <numeric>

namespace vh::sim {
namespace {

using test::DrawnGrid;

PathRequest wish(const DrawnGrid& grid, PathCell goal, int player = 0, std::uint64_t key = 0) {
    return {.task = grid.task(RetailPointGoal{goal, 4}), .player = player, .orderKey = key};
}

// 100 units of 250 seats want the same way of 40 cells: 184 units of work each, so seven in most ticks.
TEST(PathService, ServesSeatsInTurnUnderItsBudget) {
    DrawnGrid grid(128, 128);
    grid.start = {{10, 10}, 0};
    std::vector<std::int32_t>& seats = grid.seatsOf[0];
    // Seats 100 to 249 stay 0, which is an empty seat, and the turn has to pass over them.
    seats.resize(250);
    std::iota(seats.begin(), seats.begin() + 100, 1);
    PathService service;
    for (std::int32_t unit = 1; unit <= 100; ++unit) service.request(grid, unit, wish(grid, {50, 10}));

    std::vector<std::size_t> perTick;
    while (grid.delivered.size() < 100) {
        const std::size_t before = grid.delivered.size();
        service.tick(grid);
        perTick.push_back(grid.delivered.size() - before);
    }
    // Four ticks serve 29 searches, 29 * 184 = 5336 units of work, so work left at the end of a
    // tick goes into a search that a later one finishes. The last tick serves the 6 that remain of
    // 100.
    EXPECT_EQ(perTick, (std::vector<std::size_t>{7, 7, 7, 8, 7, 7, 7, 8, 7, 7, 7, 8, 7, 6}));
    // The turn starts at seat 1, not seat 0: unit 2 is served first, unit 100 next to last and
    // unit 1 at the end.
    for (std::int32_t i = 0; i < 100; ++i)
        EXPECT_EQ(grid.delivered[static_cast<std::size_t>(i)], (i + 1) % 100 + 1);
}

TEST(PathService, SharesItsWorkBetweenPlayers) {
    DrawnGrid grid(128, 128);
    grid.start = {{10, 10}, 0};
    PathService service;
    const std::vector<int> players = {0, 3, 10};
    for (const int player : players) {
        const std::int32_t units = player == 3 ? 1 : 200;
        for (std::int32_t i = 0; i < units; ++i) {
            // The number tells the player again when divided by 1000: 200 gives 0, 3001 gives 3
            // and 10200 gives 10.
            const std::int32_t unit = player * 1000 + i + 1;
            grid.seatsOf[player].push_back(unit);
            service.request(grid, unit, wish(grid, {50, 10}, player));
        }
    }
    service.tick(grid);
    // The single unit of player 3 must be served in the first tick, though 200 requests of player
    // 0 were made before it.
    EXPECT_NE(std::ranges::find(grid.delivered, 3001), grid.delivered.end());
    for (int i = 0; i < 29; ++i) service.tick(grid);
    const auto from = [&](int player) {
        return std::ranges::count_if(grid.delivered,
                                     [&](std::int32_t unit) { return unit / 1000 == player; });
    };
    EXPECT_LE(std::abs(from(0) - from(10)), 2) << "one may be a search ahead, and the other one behind";
    // Without this, two players who both got nothing would pass as equal.
    EXPECT_GT(from(0), 60);
}

TEST(PathService, KeepsOneRequestPerUnit) {
    DrawnGrid grid(100, 100);
    grid.start = {{1, 50}, 0};
    grid.seatsOf[0] = {0, 7};
    for (std::size_t z = 0; z < 99; ++z) grid.rows[z][50] = '#';  // a long way round
    PathService service;
    // So little work that the search for the one gap, at z 99, lasts over several ticks and can be
    // disturbed while it runs.
    service.workPerTick = 900;
    service.request(grid, 7, wish(grid, {98, 50}, 0, 5));
    service.tick(grid);
    EXPECT_EQ(grid.log, "prepare 7\n") << "runs on";

    service.request(grid, 7, wish(grid, {98, 50}, 0, 5));
    EXPECT_EQ(grid.log, "prepare 7\n") << "the same wish changes nothing";
    service.request(grid, 7, wish(grid, {98, 51}, 0, 5));
    // The release comes from request itself; the next prepare waits for the next tick.
    EXPECT_EQ(grid.log, "prepare 7\nrelease 7\n") << "another goal starts again";
    service.tick(grid);
    service.cancel(grid, 7);
    EXPECT_FALSE(service.waits(7));
    EXPECT_TRUE(service.outcomeNotes.empty());
    for (int i = 0; i < 50; ++i) service.tick(grid);
    EXPECT_EQ(grid.log, "prepare 7\nrelease 7\nprepare 7\nrelease 7\n");

    // What is restored from a keyframe goes on where the first was, and comes to the same end.
    service.request(grid, 7, wish(grid, {98, 50}, 0, 6));
    service.tick(grid);
    // The copy is built while keeping is alive, since a returned value is made before the locals
    // are destroyed. The later copy from kept is an ordinary one.
    const PathService kept = [&] {
        const KeyframeScope keeping;
        return PathService(service);
    }();
    PathService copy = kept;
    for (PathService* one : {&service, &copy}) {
        grid.delivered.clear();
        int ticks = 0;
        for (; grid.delivered.empty(); ++ticks) one->tick(grid);
        // Proves that the search was still well under way when it was copied.
        EXPECT_GT(ticks, 1);
        EXPECT_EQ(grid.lastRoute.corners.back(), (PathCell{98, 50}));
        ASSERT_FALSE(one->outcomeNotes.empty());
        EXPECT_EQ(one->outcomeNotes.back().orderKey, 6U);
        EXPECT_EQ(one->outcomeNotes.back().outcome, PathOutcome::Reachable);
    }
}

TEST(PathService, PassesOverUnitsThatMayNotSearchYet) {
    DrawnGrid grid(20, 20);
    grid.seatsOf[0] = {1, 2};
    // Unit 2 sits in seat 1, where the turn starts, so refusing it must not hold up unit 1. Its
    // request stays and is served without being made again.
    grid.refused = 2;
    PathService service;
    for (const std::int32_t unit : {1, 2}) service.request(grid, unit, wish(grid, {9, 9}));
    service.tick(grid);
    EXPECT_EQ(grid.delivered, std::vector<std::int32_t>{1});
    grid.refused = 0;
    service.tick(grid);
    EXPECT_EQ(grid.delivered, (std::vector<std::int32_t>{1, 2}));
}

}  // namespace
}  // namespace vh::sim
