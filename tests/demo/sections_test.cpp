#include "demo/content/sections.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <gtest/gtest.h>
#include <map>
#include <set>

namespace vh::demo {
namespace {

using Edge = std::vector<int>;

// Top, bottom, left, right; from the north or the west.
std::array<Edge, 4> edgesOf(const LandPiece& piece) {
    std::array<Edge, 4> edges;
    const auto at = [&](int x, int z) { return piece.heights[static_cast<std::size_t>(z * piece.wide + x)]; };
    for (int x = 0; x < piece.wide; ++x) {
        edges[0].push_back(at(x, 0));
        edges[1].push_back(at(x, piece.high - 1));
    }
    for (int z = 0; z < piece.high; ++z) {
        edges[2].push_back(at(0, z));
        edges[3].push_back(at(piece.wide - 1, z));
    }
    return edges;
}

// The map generator lays any piece beside any other whose corners agree: one edge that has its own idea of
// the coast is a step in the water that no ship can pass.
TEST(DemoSections, FitWhereverTheirCornersAgree) {
    std::map<std::tuple<int, int, std::size_t>, Edge> known;  // by the heights at the ends
    for (const LandPiece& piece : landPieces()) {
        const std::array<Edge, 4> edges = edgesOf(piece);
        for (const Edge& edge : edges) {
            EXPECT_TRUE(edge.front() == pieceGround || edge.front() == pieceSeaFloor) << piece.name;
            const auto& first =
                known.try_emplace({edge.front(), edge.back(), edge.size()}, edge).first->second;
            EXPECT_EQ(edge, first) << piece.name;
        }
    }
}

// The map generator fills the plains with tiles whose four corners are level. One that shows the foot of a
// hill, or a bit of beach, is a shred that ends in a straight line.
TEST(DemoSections, LetOnlyPlainTilesPassForLevelGround) {
    const World& world = worldOf("Green Planet");
    std::set<int> plainColours;
    const TileMap plain = paintSection(world, "flat01");
    plainColours.insert(plain.tiles.begin(), plain.tiles.end());
    int levelTiles = 0;
    for (const LandPiece& piece : landPieces()) {
        const std::vector<std::uint8_t> heights = heightsInFile(piece);
        const TileMap picture = paintSection(world, piece.name);
        const auto isLevel = [&](int col, int row) {
            return std::abs(heights[static_cast<std::size_t>(row * piece.wide + col)] - pieceGround) <= 2;
        };
        int shreds = 0;
        for (int row = 0; row < piece.high; row += 2)
            for (int col = 0; col < piece.wide; col += 2) {
                if (!isLevel(col, row) || !isLevel(col + 1, row) || !isLevel(col, row + 1) ||
                    !isLevel(col + 1, row + 1))
                    continue;
                ++levelTiles;
                int strange = 0;
                for (int y = 0; y < TileMap::tileSize; ++y)
                    for (int x = 0; x < TileMap::tileSize; ++x)
                        strange += !plainColours.contains(picture.at(16 * col + x, 16 * row + y));
                shreds += strange > 20;
            }
        EXPECT_EQ(shreds, 0) << piece.name;
    }
    EXPECT_GT(levelTiles, 1000);
}

// Starts come to lie anywhere on the pieces. A commander walks on every slope, and whoever is built up there
// must find a way down.
TEST(DemoSections, LetEverybodyLeaveAStart) {
    constexpr int legs = 36, wheels = 20;
    for (const LandPiece& piece : landPieces()) {
        if (!piece.name.starts_with("rise")) continue;
        const auto steepness = [&](int x, int z) {
            int low = 255, high = 0;
            for (int row = std::max(z - 1, 0); row <= std::min(z + 1, piece.high - 1); ++row)
                for (int col = std::max(x - 1, 0); col <= std::min(x + 1, piece.wide - 1); ++col) {
                    const int height = piece.heights[static_cast<std::size_t>(row * piece.wide + col)];
                    low = std::min(low, height), high = std::max(high, height);
                }
            return high - low;
        };
        std::vector<bool> open, reached(piece.heights.size());
        for (int z = 0; z < piece.high; ++z)
            for (int x = 0; x < piece.wide; ++x) {
                EXPECT_LE(steepness(x, z), legs) << piece.name << " at " << x << ", " << z;
                open.push_back(steepness(x, z) <= wheels);
            }
        std::vector<int> ways{0};
        while (!ways.empty()) {
            const int cell = ways.back(), x = cell % piece.wide, z = cell / piece.wide;
            ways.pop_back();
            if (!open[static_cast<std::size_t>(cell)] || reached[static_cast<std::size_t>(cell)]) continue;
            reached[static_cast<std::size_t>(cell)] = true;
            if (x > 0) ways.push_back(cell - 1);
            if (x + 1 < piece.wide) ways.push_back(cell + 1);
            if (z > 0) ways.push_back(cell - piece.wide);
            if (z + 1 < piece.high) ways.push_back(cell + piece.wide);
        }
        const auto shut = std::ranges::count(open, true) - std::ranges::count(reached, true);
        EXPECT_LT(shut, 40) << piece.name << " has room for a base that no wheels can leave";
    }
}

}  // namespace
}  // namespace vh::demo
