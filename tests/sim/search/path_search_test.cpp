/*
 * Tests the path search on small maps drawn as text, where '#' is a wall, 'r' rough and '.' open
 * ground. The searches go through find, which begins one attempt on a DrawnGrid, advances it slice
 * by slice until it is finished and hands back the first and last outcome with the route. Exact
 * corners are expected where the way is simple; elsewhere the route is walked cell by cell or held
 * against a flood fill. The goal formulas are checked on their own, without a grid.
 */
#include "sim/search/path_search.h"

#include "tests/sim/search/drawn_grid.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <random>

namespace vh::sim {

// gtest finds PrintTo by argument-dependent lookup, so it has to stand in vh::sim itself; inside
// the unnamed namespace below it would not be found.
void PrintTo(const Cell& cell, std::ostream* out) { *out << '(' << cell.x << ',' << cell.z << ')'; }

namespace {

using test::DrawnGrid;
using Cells = std::vector<PathCell>;

// One and a half times 65536, that is 98304; the division comes last, as 3 / 2 alone would be cut
// to 1.
constexpr std::int32_t usualWeight = 3 * 65536 / 2;

struct Result {
    PathOutcome first = PathOutcome::None, last = PathOutcome::None;
    PathRoute route;
    std::int32_t work = 0;
};

// The first outcome comes from begin alone, before any advance, so a test can tell what was known
// at once from how the search ended. A search that begin already finishes skips the loop, and both
// outcomes are the same. A small budget forces many slices.
Result find(DrawnGrid& grid, const PathTask& task, std::int32_t budget = 1 << 30) {
    RetailSearchAttempt attempt;
    auto slice = attempt.begin(grid, 1, task, usualWeight);
    Result result;
    result.first = slice.outcome;
    result.work = slice.work;
    while (!slice.finished) {
        slice = attempt.advance(grid, 1, budget);
        result.work += slice.work;
    }
    result.last = slice.outcome;
    result.route = attempt.route;
    return result;
}

TEST(PathGoal, MeasuresAndArrives) {
    const PathGoal point = RetailPointGoal{{10, 10}, 4, 1}, rect = RetailRectGoal{5, 9, 5, 8},
                   ring = RetailRingGoal{20, 20, 32, 64, 16};
    // A point counts 18 for each cell of the longer axis and 7 for each of the shorter, less the
    // goal's 4: (13,11) gives 54 + 7 - 4 = 57. The rectangle counts 16 and 6 to its border, so
    // (7,6) inside is still 16 away. The ring is zero from 32 to 64: (20,16) at 72 is 8 too far
    // and arrives, (21,20) at 18 is 14 short and does not.
    const struct {
        PathGoal goal;
        PathCell cell;
        std::int32_t distance;
        bool arrived;
    } cases[] = {
        {point, {13, 11}, 3 * 18 + 7 - 4, false},
        {point, {11, 10}, 14, true},
        {rect, {2, 12}, 16 * 4 + 6 * 3, false},
        {rect, {7, 6}, 16, false},
        {rect, {5, 7}, 0, true},
        {rect, {5, 20}, 16 * 12, false},
        {ring, {30, 20}, 180 - 64, false},
        {ring, {21, 20}, 32 - 18, false},
        {ring, {23, 20}, 0, true},
        {ring, {20, 16}, 72 - 64, true},
    };
    for (const auto& one : cases) {
        EXPECT_EQ(goalDistance(one.goal, one.cell), one.distance) << testing::PrintToString(one.cell);
        EXPECT_EQ(hasArrived(one.goal, one.cell), one.arrived) << testing::PrintToString(one.cell);
    }
    for (const PathCell cell : goalCells(ring))
        EXPECT_TRUE(hasArrived(ring, cell)) << testing::PrintToString(cell);
    // The border of a 5 by 4 rectangle: 2 * (5 + 4) - 4 = 14, each corner counted once.
    EXPECT_EQ(goalCells(rect).size(), 14U);
}

TEST(PathSearch, WalksStraightOverOpenGround) {
    DrawnGrid grid(8, 8);
    grid.start = {{2, 3}, 0xC000};
    const Result result = find(grid, grid.task(RetailPointGoal{{5, 3}}));
    EXPECT_EQ(result.first, PathOutcome::Reachable);
    EXPECT_EQ(result.route.corners, (Cells{{2, 3}, {5, 3}}));
    EXPECT_FALSE(result.route.approximate);
}

// Every cell of the way can be stood on, and it leads from the start to the goal.
TEST(PathSearch, FindsTheGapInAWall) {
    DrawnGrid grid({"..........", "....#.....", "....#.....", "....#..###", "....#..#..", "....#..#..",
                    "....#..#..", "....#..#..", "....####..", ".........."});
    // The goal lies in a pocket that opens only at the top: row 9 leads under the wall, but row 3
    // closes off columns 8 and 9.
    grid.start = {{1, 6}, 0};
    const Result result = find(grid, grid.task(RetailPointGoal{{5, 6}}));
    ASSERT_FALSE(result.route.corners.empty());
    EXPECT_EQ(result.route.corners.front(), (PathCell{1, 6}));
    EXPECT_EQ(result.route.corners.back(), (PathCell{5, 6}));
    for (std::size_t i = 1; i < result.route.corners.size(); ++i) {
        PathCell at = result.route.corners[i - 1];
        const PathCell to = result.route.corners[i];
        const auto sign = [](std::int32_t n) { return (n > 0) - (n < 0); };
        while (at != to) {
            // Each step moves at most one cell per axis towards the next corner, so the walk ends
            // on it even if a leg is not purely straight or diagonal.
            at = {at.x + sign(to.x - at.x), at.z + sign(to.z - at.z)};
            ASSERT_GT(grid.classOf(1, at), 3) << testing::PrintToString(at);
        }
    }
}

// The way ends where the body comes nearest; the same route whatever the slices.
TEST(PathSearch, EndsNearestToGoalOutOfReach) {
    DrawnGrid grid(64, 64);
    for (std::int32_t z = 37; z <= 43; ++z)
        for (std::int32_t x = 37; x <= 43; ++x)
            if (std::max(std::abs(x - 40), std::abs(z - 40)) == 3)
                grid.rows[static_cast<std::size_t>(z)][static_cast<std::size_t>(x)] = '#';
    grid.start = {{10, 20}, 0};
    // With a budget of 1 the search is cut into as many slices as it allows; state lost between
    // two of them would change the corners.
    for (const std::int32_t budget : {1, 1 << 30}) {
        const Result result = find(grid, grid.task(RetailPointGoal{{40, 40}, 4}), budget);
        EXPECT_EQ(result.first, PathOutcome::Unreachable);
        EXPECT_EQ(result.route.corners, (Cells{{10, 20}, {20, 20}, {36, 36}, {40, 36}}));
        EXPECT_TRUE(result.route.approximate);
    }
}

// An empty route has two meanings, no step helps or none is needed, and only the outcome tells
// them apart.
TEST(PathSearch, GivesNoRouteWhereNoneHelps) {
    DrawnGrid grid({".....", ".###.", ".#.#.", ".###.", "....."});
    const struct {
        PathCell start;
        PathGoal goal;
        PathOutcome outcome;
    } cases[] = {
        {{1, 1}, RetailPointGoal{{4, 4}}, PathOutcome::Unreachable},       // stands in a wall
        {{2, 2}, RetailPointGoal{{4, 4}}, PathOutcome::Unreachable},       // walled in
        {{-1, 0}, RetailPointGoal{{4, 4}}, PathOutcome::Unreachable},      // off the map
        {{4, 3}, RetailPointGoal{{4, 4}, 20, 1}, PathOutcome::Reachable},  // near enough
        {{0, 2}, RetailRectGoal{0, 4, 0, 4}, PathOutcome::Reachable},      // on the border
    };
    for (const auto& one : cases) {
        grid.start = {one.start, 0};
        const Result result = find(grid, grid.task(one.goal));
        EXPECT_EQ(result.last, one.outcome) << testing::PrintToString(one.start);
        EXPECT_TRUE(result.route.corners.empty());
    }
}

TEST(PathSearch, PrefersEvenGround) {
    std::vector<std::string> rows = {"...rrrrr...", "...rrrrr...", "....###....", "....###....",
                                     "....###....", "...........", "..........."};
    // The wall is passed equally well at z 1 and z 5, so only the rough ground can decide. The
    // second round turns the map upside down, which catches a search that merely favours one side.
    for (const bool roughAbove : {true, false}) {
        DrawnGrid grid(rows);
        grid.start = {{0, 3}, 0xC000};
        const Result result = find(grid, grid.task(RetailPointGoal{{10, 3}}));
        const auto below = [](PathCell corner) { return corner.z > 3; };
        EXPECT_EQ(std::ranges::any_of(result.route.corners, below), roughAbove)
            << testing::PrintToString(result.route.corners);
        std::ranges::reverse(rows);
    }
}

// However walls stand, a search ends, with a way exactly when there is one.
TEST(PathSearch, EndsOnRandomMaps) {
    // The generator's sequence is fixed by the standard and no distribution is used, so map number
    // 212, say, is the same everywhere. Walls cover 30 to 44 percent.
    std::mt19937 random(7);
    for (unsigned map = 0; map < 400; ++map) {
        DrawnGrid grid(24, 24);
        for (std::string& row : grid.rows)
            for (char& cell : row)
                if (random() % 100 < 30U + map % 15) cell = '#';
        grid.start = {{3, 3}, 0};
        const PathCell goal{20, 20};
        grid.rows[3][3] = grid.rows[20][20] = '.';

        std::vector<PathCell> reached{grid.start.cell};
        std::vector<bool> seen(24 * 24);
        // A flood fill with reached as its queue: it grows while it is read, hence the index
        // instead of an iterator. classOf comes before seen, which has no place for a cell off the
        // map.
        for (std::size_t i = 0; i < reached.size(); ++i)
            for (int direction = 0; direction < 8; ++direction) {
                const PathCell next = stepped(reached[i], direction);
                if (grid.classOf(1, next) <= 3 || seen[static_cast<std::size_t>(next.z * 24 + next.x)])
                    continue;
                seen[static_cast<std::size_t>(next.z * 24 + next.x)] = true;
                reached.push_back(next);
            }
        const bool connected = std::ranges::find(reached, goal) != reached.end();
        const Result result = find(grid, grid.task(RetailPointGoal{goal}));
        // A route may also end at the nearest cell it could reach, so its last corner has to be
        // the goal itself.
        const bool found = !result.route.corners.empty() && result.route.corners.back() == goal;
        EXPECT_EQ(found, connected) << map;
    }
}

}  // namespace
}  // namespace vh::sim
