#include "demo/content/sections.h"

#include "data/maps/tnt.h"

#include <array>
#include <gtest/gtest.h>
#include <map>

namespace vh::demo {
namespace {

using Edge = std::vector<std::uint8_t>;

// Top, bottom, left, right; from the north or the west.
std::array<Edge, 4> edgesOf(const tnt::Map& map) {
    std::array<Edge, 4> edges;
    const auto size = static_cast<std::size_t>(map.width);
    for (std::size_t i = 0; i < size; ++i) {
        edges[0].push_back(map.heights[i]);
        edges[1].push_back(map.heights[(size - 1) * size + i]);
        edges[2].push_back(map.heights[i * size]);
        edges[3].push_back(map.heights[i * size + size - 1]);
    }
    return edges;
}

// The map generator lays any piece beside any other whose corners agree: one edge that has its own idea of
// the coast is a step in the water that no ship can pass.
TEST(DemoSections, FitWhereverTheirCornersAgree) {
    constexpr int land = 40, sea = 6;
    std::vector<FileJob> jobs;
    addSectionJobs(jobs);
    std::map<std::pair<int, int>, Edge> known;  // by the heights at the ends
    int coasts = 0;
    for (const FileJob& job : jobs) {
        const auto [path, bytes] = job();
        if (!path.starts_with("sections/greenworld/")) break;
        const tnt::Map map = tnt::Map::loadSct(bytes, path);
        coasts += path.find("coast") != std::string::npos;
        if (map.width != 32) continue;
        for (const Edge& edge : edgesOf(map)) {
            EXPECT_TRUE(edge.front() == land || edge.front() == sea) << path;
            const auto& first = known.try_emplace({edge.front(), edge.back()}, edge).first->second;
            EXPECT_EQ(edge, first) << path;
        }
    }
    EXPECT_EQ(coasts, 18) << "every pattern of corners, and the straight coasts twice";
    EXPECT_EQ(known.size(), 4U);
}

}  // namespace
}  // namespace vh::demo
