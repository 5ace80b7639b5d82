/*
 * Builds maps from their plans, writes them as TNT and loads them again, so the checks see what a
 * reader of the file gets. A flood fill from the first start marks where a 3 x 3 body can drive.
 * Every start must then lie in that area, on level ground and with ore near it. Cells are numbered
 * row by row, with x as the column and z as the row.
 */
#include "demo/content/maps.h"

#include "data/maps/tnt.h"
#include "demo/content/growth.h"

#include <algorithm>
#include <cmath>
#include <gtest/gtest.h>

namespace vh::demo {
namespace {

// Both limits are inclusive: the largest height difference around a cell, and the largest depth
// below sea level.
struct MoveClass {
    int slope, deepest;
};
constexpr MoveClass artillery{16, 10};

// Highest minus lowest cell in the square that extends reach cells to each side, cut off at the
// map's border. Heights from 20 to 31 give 11.
int steepness(const tnt::Map& map, int col, int row, int reach = 1) {
    int low = 255, high = 0;
    for (int r = std::max(row - reach, 0); r <= std::min(row + reach, map.height - 1); ++r)
        for (int c = std::max(col - reach, 0); c <= std::min(col + reach, map.width - 1); ++c) {
            const int h = map.heights[static_cast<std::size_t>(r) * map.width + c];
            low = std::min(low, h), high = std::max(high, h);
        }
    return high - low;
}

// Cells from which a body of 3 x 3 cells can drive to the given one, trees and rocks in the way.
std::vector<bool> reachable(const tnt::Map& map, MoveClass with, Spot from) {
    std::vector<bool> shut(map.heights.size()), seen(map.heights.size());
    auto at = [&](int col, int row) { return static_cast<std::size_t>(row) * map.width + col; };
    // The whole map is marked before the search starts, because a feature also shuts cells to the
    // right of its own and below it.
    for (int row = 0; row < map.height; ++row)
        for (int col = 0; col < map.width; ++col) {
            // Negative on land: sea level 75 and height 90 give -15, so only water can be too
            // deep.
            const int depth = map.seaLevel - map.heights[at(col, row)];
            const std::uint16_t feature = map.featureAt[at(col, row)];
            if (steepness(map, col, row) > with.slope || depth > with.deepest) shut[at(col, row)] = true;
            // Numbers past the end of the name list stand for cells without a feature.
            if (feature >= map.featureNames.size()) continue;
            const Growth& growth = growths().at(map.featureNames[feature]);
            // The feature's cell is the upper left corner of its footprint: size 2 at column 5,
            // row 7 shuts columns 5 and 6 in rows 7 and 8.
            for (int r = row; growth.blocking && r < row + growth.footprint; ++r)
                for (int c = col; c < col + growth.footprint; ++c) shut[at(c, r)] = true;
        }
    std::vector<std::pair<int, int>> open{{static_cast<int>(from.x), static_cast<int>(from.z)}};
    while (!open.empty()) {
        const auto [col, row] = open.back();
        open.pop_back();
        // The border is tested before seen is read, so a neighbour outside the map is never used
        // as an index. It also leaves room for the body's outer cells. With a width of 64, columns
        // 1 to 60 remain.
        if (col < 1 || row < 1 || col > map.width - 4 || row > map.height - 10 || seen[at(col, row)])
            continue;
        bool fits = true;
        for (int r = row - 1; r <= row + 1; ++r)
            for (int c = col - 1; c <= col + 1; ++c) fits = fits && !shut[at(c, r)];
        if (!fits) continue;
        // Only marked cells add neighbours, and each is marked once, so the search ends.
        seen[at(col, row)] = true;
        for (auto [dx, dz] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}})
            open.emplace_back(col + dx, row + dz);
    }
    return seen;
}

struct DemoMap : testing::TestWithParam<std::string> {
    static const Plan& planOf(const std::string& file) {
        static const std::vector<Plan> all = maps();
        return *std::ranges::find(all, file, &Plan::file);
    }
    // Must stay above map, whose initializer reads it: members are initialized in the order of
    // their declaration.
    const Plan& plan = planOf(GetParam());
    tnt::Map map = tnt::Map::load(writeTnt(buildMap(plan)), plan.file);
    bool reaches(const std::vector<bool>& cells, Spot spot) const {
        return cells[static_cast<std::size_t>(spot.z) * map.width + static_cast<std::size_t>(spot.x)];
    }
};

TEST_P(DemoMap, EverySeatCanBuildEarnAndAttack) {
    const std::vector<Spot> starts = startsOf(plan);
    // Steps go both ways, so if each start can be reached from the first, each can also reach all
    // the others.
    const std::vector<bool> land = reachable(map, artillery, starts.front());
    for (const Spot& start : starts) {
        EXPECT_TRUE(reaches(land, start)) << "no way on land to " << start.x << ", " << start.z;
        EXPECT_LE(steepness(map, static_cast<int>(start.x), static_cast<int>(start.z), 6), 4)
            << "no level ground";
        int near = 0;
        for (std::size_t i = 0; i < map.featureAt.size(); ++i) {
            if (map.featureAt[i] >= map.featureNames.size() ||
                map.featureNames[map.featureAt[i]].find("ore") == std::string::npos)
                continue;
            const double dx = static_cast<int>(i) % map.width - start.x,
                         dz = static_cast<int>(i) / map.width - start.z;
            // Compares squares to do without a root. A deposit 15 columns and 20 rows away gives
            // 625 and is just too far.
            near += dx * dx + dz * dz < 25 * 25;
        }
        EXPECT_GE(near, plan.deposits.size() < 3 ? 1 : 3) << "deposits near " << start.x << ", " << start.z;
    }
}

// The names are the keys for planOf and also end the tests' names, where GoogleTest takes only
// letters, digits and underscores.
INSTANTIATE_TEST_SUITE_P(Maps, DemoMap,
                         testing::Values("alderbrook", "plainfield", "sevenweirs", "kilnfloor", "tollgate",
                                         "fernmeres", "pearlbanks", "broadlevels"),
                         [](const auto& map) { return map.param; });

}  // namespace
}  // namespace vh::demo
