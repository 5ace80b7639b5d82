/*
 * Runs Dijkstra's algorithm over regions, with portals as edges, and keeps just the routes that
 * lead to goals. Starts enter the queue at cost 0, run closes regions in order of cost, and expand
 * offers each neighbour a route through the portal between them. Sectors are built and given nodes
 * as the search comes to them. Once the goals are closed or the search gives up, the parent links
 * are followed back from each goal reached to make the tree.
 */
#include "sim/navigator/grid/region_search.h"

#include "sim/world/navigator/route_grid.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <queue>
#include <utility>

namespace vh::sim::hier {
namespace {

using nav::at;
using nav::CellIndex;

// When this limit ends the search early, the tree holds the goals closed so far and is not
// complete.
constexpr std::uint64_t maxExpansions = 65'536;
constexpr RegionKey noParent = ~RegionKey{0};

class Search {
  public:
    Search(nav::Plane& searched, std::uint64_t& counter, const ExtraCost& extra)
        : plane(searched),
          work(counter),
          extraCost(extra),
          firstNode(searched.hierarchy.sectors.size(), -1) {}

    void addStart(CellIndex cell) {
        const std::optional<RegionKey> key = regionOf(cell);
        if (!key) return;
        Node& node = nodeOf(*key);
        if (!node.seen) open.emplace(0, *key);
        // Several starts in one region share a node and one queue entry. The lowest cell index
        // stands for them, so their order does not matter.
        node.cell = node.seen ? std::min(node.cell, cell) : cell;
        node.seen = true;
    }

    Tree run(std::span<const CellIndex> goalCells) {
        std::vector<RegionKey> goals;
        for (const CellIndex cell : goalCells)
            if (const std::optional<RegionKey> key = regionOf(cell)) goals.push_back(*key);
        std::ranges::sort(goals);
        // `remaining` counts regions, and each is closed once, so two goal cells in one region
        // must count as one.
        goals.erase(std::unique(goals.begin(), goals.end()), goals.end());

        std::size_t remaining = goals.size();
        for (std::uint64_t expanded = 0; remaining > 0 && expanded < maxExpansions && !open.empty();) {
            const auto [cost, key] = open.top();
            open.pop();
            Node& node = nodeOf(key);
            // Improved nodes are queued again and their old entries stay behind. A changed cost or
            // a closed node marks such an entry as stale.
            if (node.closed || node.cost != cost) continue;
            node.closed = true;
            ++expanded;
            if (std::ranges::binary_search(goals, key)) --remaining;
            // The cell is passed by value because expanding may add nodes and move the one that
            // `node` refers to.
            expand(key, cost, plane.cellOf(node.cell));
        }

        Tree tree;
        tree.complete = remaining == 0;
        for (const RegionKey goal : goals)
            if (nodeOf(goal).closed) addRoute(tree, goal);
        return tree;
    }

  private:
    struct Node {
        std::uint64_t cost = 0;
        RegionKey parent = noParent;
        Crossing crossing;
        CellIndex cell = nav::noCell;  // Where the route enters the region.
        bool seen = false, closed = false;
    };
    using Open = std::pair<std::uint64_t, RegionKey>;

    std::optional<RegionKey> regionOf(CellIndex index) {
        if (!plane.fitsAt(index)) return std::nullopt;
        const Cell cell = plane.cellOf(index);
        const std::int32_t sector = plane.hierarchy.sectorOf(cell);
        // The sector must be built before its regions are read in the next line.
        built(plane, sector, work);
        return regionKey(sector, plane.hierarchy.regionAt(cell));
    }

    // Only the sectors that the search touches get nodes. The next call may move them.
    Node& nodeOf(RegionKey key) {
        std::int32_t& first = firstNode[at(sectorOfKey(key))];
        if (first < 0) {
            // A sector's nodes lie side by side. If three nodes exist and the sector has four
            // regions, it gets 3 to 6, and its region 2 is at 5.
            first = static_cast<std::int32_t>(nodes.size());
            nodes.resize(nodes.size() + plane.hierarchy[sectorOfKey(key)].regions.size());
        }
        return nodes[at(first + regionOfKey(key))];
    }

    void expand(RegionKey key, std::uint64_t cost, Cell entry) {
        ++work;
        forPortals(plane, sectorOfKey(key), regionOfKey(key), work, [&](const Crossing& crossing) {
            ++work;
            // The route is taken to cross at the portal's middle: a start of 10 and a length of 5
            // give 12.
            const std::int32_t middle = crossing.portal.start + crossing.portal.length / 2;
            const std::uint64_t base =
                nav::openGroundCost(entry, crossing.fromCell(plane.hierarchy, middle)) + nav::straightCost;
            const std::uint64_t total = cost + base + extraCost(crossing, base);
            const RegionKey target = regionKey(crossing.toSector(), crossing.toRegion());
            Node& node = nodeOf(target);
            // Comparing the parent's key after the cost settles ties. With equal totals, a route
            // through region key 5 replaces one through 8, whichever was found first.
            if (node.seen && (node.closed || std::pair(total, key) >= std::pair(node.cost, node.parent)))
                return;
            node = {total, key,  crossing, plane.indexOf(crossing.toCell(plane.hierarchy, middle)),
                    true,  false};
            open.emplace(total, target);
        });
    }

    // Appends the regions between the goal and the part of its route that the tree has already.
    void addRoute(Tree& tree, RegionKey goal) {
        std::vector<RegionKey> missing;
        for (RegionKey key = goal; key != noParent && !tree.index.contains(key); key = nodeOf(key).parent)
            missing.push_back(key);
        // Collected from the goal backwards, the regions are added in reverse, so that a parent's
        // index is known when its child looks it up.
        for (auto key = missing.rbegin(); key != missing.rend(); ++key) {
            const Node& node = nodeOf(*key);
            const std::int32_t parent = node.parent == noParent ? -1 : tree.index.at(node.parent);
            tree.index[*key] = static_cast<std::int32_t>(tree.entries.size());
            tree.entries.push_back({sectorOfKey(*key), regionOfKey(*key), parent, node.crossing, node.cost});
        }
    }

    nav::Plane& plane;
    std::uint64_t& work;
    const ExtraCost& extraCost;
    std::vector<std::int32_t> firstNode;  // By sector.
    std::vector<Node> nodes;
    std::priority_queue<Open, std::vector<Open>, std::greater<>> open;
};

}  // namespace

const Tree::Entry* Tree::entryAt(const nav::Plane& plane, Cell cell) const {
    if (!plane.fitsAt(cell)) return nullptr;
    // A region that was searched but lies on no route to a goal is not in the index, and gives
    // null too.
    const auto found = index.find(regionKey(plane.hierarchy.sectorOf(cell), plane.hierarchy.regionAt(cell)));
    return found == index.end() ? nullptr : &entries[at(found->second)];
}

Tree search(nav::Plane& plane, std::span<const CellIndex> starts, std::span<const CellIndex> goals,
            std::uint64_t& work, const ExtraCost& extraCost) {
    Search state(plane, work, extraCost);
    for (const CellIndex start : starts) state.addStart(start);
    return state.run(goals);
}

}  // namespace vh::sim::hier
