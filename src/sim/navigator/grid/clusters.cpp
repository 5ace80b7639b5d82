/*
 * Joins the indices of rectangles in disjoint sets while sweeping along x, then deals the
 * rectangles out by set. The naming of sets by smallest index gives the output its order.
 */
#include "sim/navigator/grid/clusters.h"

#include "sim/navigator/grid/disjoint_sets.h"
#include "sim/world/navigator/basics.h"

#include <algorithm>
#include <numeric>

namespace vh::sim::nav {

namespace {

// Sweeps from west to east, so that each rectangle is held only against those that begin before it ends.
DisjointSets joinOverlapping(std::span<const CellRect> rects, std::int32_t margin) {
    const auto grown = [&](std::size_t i) { return boxOf(rects[i]).grown(margin); };
    std::vector<std::size_t> order(rects.size());
    std::iota(order.begin(), order.end(), std::size_t{0});
    std::ranges::sort(order, {}, [&](std::size_t i) { return rects[i].x; });

    DisjointSets sets(rects.size());
    for (auto one = order.begin(); one != order.end(); ++one) {
        const Box box = grown(*one);
        // All are grown alike, so in x order the first that begins past maxX rules out the rest.
        for (auto other = one + 1; other != order.end() && grown(*other).minX <= box.maxX; ++other)
            if (box.meets(grown(*other))) sets.join(*one, *other);
    }
    return sets;
}

}  // namespace

std::vector<std::vector<CellRect>> clusterRects(std::span<const CellRect> rects, std::int32_t margin) {
    DisjointSets sets = joinOverlapping(rects, margin);
    std::vector<std::vector<CellRect>> clusters(rects.size());
    // A set's slot is its smallest index. With 0 and 2 of three joined, the slots hold {0, 2}, {1}
    // and nothing, and the last is erased below.
    for (std::size_t i = 0; i < rects.size(); ++i) clusters[sets.find(i)].push_back(rects[i]);
    std::erase_if(clusters, [](const std::vector<CellRect>& cluster) { return cluster.empty(); });
    return clusters;
}

}  // namespace vh::sim::nav
