#include "sim/navigator/service/route_plans.h"

#include "sim/navigator/fields/chain.h"
#include "sim/navigator/fields/seeds.h"
#include "sim/navigator/service/field_limits.h"
#include "sim/navigator/service/group_search.h"
#include "sim/navigator/service/traffic.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstddef>
#include <optional>
#include <set>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr std::uint64_t smallestPlannedWindow = 131'072;  // Cells. Below that a search saves too little.
constexpr std::uint8_t maxPlanMisses = 2;

// A crowd spreads out and wants a whole field. The two limits keep a group from changing back and forth.
constexpr std::int32_t largestPlannedCrowd = 48, largestReplannedCrowd = 24;

// A set of the sectors of a plane.
class SectorSet {
  public:
    explicit SectorSet(const hier::Hierarchy& h) : hierarchy(h), marks(h.sectors.size()) {}

    bool has(std::int32_t sector) const { return marks[at(sector)] != 0; }
    void add(std::int32_t sector) { marks[at(sector)] = 1; }
    // Adds the sectors that hold a cell of the box.
    void add(const Box& cells) {
        eachSector(cells, [&](std::int32_t sector) { add(sector); });
    }
    // Adds the sectors that are at most so many rows and columns away.
    void addAround(std::int32_t sector, std::int32_t reach) {
        add(hierarchy.boxOf(sector).grown(reach * hierarchy.sectorSide()));
    }

    struct Cover {
        Box box;
        std::uint64_t area = 0;
    };
    Cover coverWithin(const Box& clip) const {
        Cover cover;
        eachSector(clip, [&](std::int32_t sector) {
            if (!has(sector)) return;
            const Box cells = hierarchy.boxOf(sector).within(clip);
            cover.box.include(cells);
            cover.area += cells.cellCount();
        });
        return cover;
    }

    std::vector<std::uint8_t> maskOver(const Box& window) const {
        std::vector<std::uint8_t> mask;
        eachSector(window, [&](std::int32_t sector) { mask.push_back(marks[at(sector)]); });
        return mask;
    }

  private:
    template <class Visit>
    void eachSector(const Box& cells, Visit&& visit) const {
        const Box box = cells.clipped(hierarchy.width, hierarchy.height);
        for (std::int32_t row = box.minZ >> hierarchy.shift; row <= box.maxZ >> hierarchy.shift; ++row)
            for (std::int32_t col = box.minX >> hierarchy.shift; col <= box.maxX >> hierarchy.shift; ++col)
                visit(row * hierarchy.cols + col);
    }

    const hier::Hierarchy& hierarchy;
    std::vector<std::uint8_t> marks;
};

// Makes plans of both forms from the result of one search.
class Planner {
  public:
    Planner(const Group& planned, Plane& ground, const hier::Tree& routes)
        : group(planned),
          plane(ground),
          hierarchy(ground.hierarchy),
          tree(routes),
          clip(fullWindow(planned, ground)) {}

    // Returns nothing when the corridor would take more than half of the window.
    std::optional<RoutePlan> corridor(const Box& window) const {
        const std::int32_t side = hierarchy.sectorSide(), margin = detourCells + crowdRoom(group);
        SectorSet sectors(hierarchy);
        for (const CellIndex seed : group.seeds)
            sectors.addAround(hierarchy.sectorOf(plane.cellOf(seed)),
                              (side + margin + 3 + spreadAt(seed)) / side);
        for (const hier::Tree::Entry& entry : tree.entries)
            sectors.addAround(entry.sector, (margin + side - 1) / side);
        const auto [box, area] = sectors.coverWithin(clip);
        if (box.empty() || 2 * area > window.cellCount()) return std::nullopt;
        RoutePlan plan;
        plan.mode = FieldMode::Corridor;
        plan.window = box;
        plan.area = area;
        plan.sectorMask = sectors.maskOver(box);
        return plan;
    }

    // Returns nothing when the route hardly leaves the sectors round the goal.
    std::optional<RoutePlan> chain(std::uint64_t& work) const {
        constexpr std::int32_t goalMargin = 12;  // Cells beyond the crowd, for those who drive round it.
        SectorSet goalSectors(hierarchy);
        for (const CellIndex seed : group.seeds) {
            const Cell cell = plane.cellOf(seed);
            goalSectors.add(Box{cell.x, cell.z, cell.x, cell.z}.grown(spreadAt(seed) + goalMargin));
        }
        RoutePlan plan;
        plan.mode = FieldMode::Chain;
        plan.area = goalSectors.coverWithin(clip).area;
        plan.chain = mainNodes(goalSectors);
        plan.mainNodes = plan.chain.size();
        if (plan.mainNodes < 2 || plan.area == 0) return std::nullopt;
        addSideNodes(plan.chain, goalSectors, work);

        SectorSet sectors = goalSectors;
        for (const ChainNode& node : plan.chain) sectors.add(node.sector);
        plan.window = sectors.coverWithin(clip).box;
        plan.sectorMask = sectors.maskOver(plan.window);
        plan.goalMask = goalSectors.maskOver(plan.window);
        return plan;
    }

  private:
    // Returns the radius, in cells, of the crowd that will gather at a seed.
    std::int32_t spreadAt(CellIndex seed) const {
        const auto crowd = group.areaSizes.find(seed);
        return crowdRadius(plane, crowd == group.areaSizes.end() ? 1 : crowd->second);
    }

    ChainNode nodeBeyond(const hier::Crossing& crossing, std::int32_t prev) const {
        return {.sector = crossing.toSector(),
                .region = crossing.toRegion(),
                .sectorVersion = hierarchy[crossing.toSector()].version,
                .otherVersion = hierarchy[crossing.fromSector()].version,
                .prev = prev,
                .portal = crossing.portal,
                .fromB = !crossing.forward};
    }

    std::vector<ChainNode> mainNodes(const SectorSet& goalSectors) const {
        std::vector<ChainNode> nodes;
        std::vector<std::int32_t> nodeOfEntry(tree.entries.size(), -1);
        for (std::size_t i = 0; i < tree.entries.size(); ++i) {
            const hier::Tree::Entry& entry = tree.entries[i];
            if (entry.parent < 0 || goalSectors.has(entry.sector)) continue;
            nodeOfEntry[i] = static_cast<std::int32_t>(nodes.size());
            nodes.push_back(nodeBeyond(entry.crossing, nodeOfEntry[at(entry.parent)]));
        }
        return nodes;
    }

    // One row of regions beside the route, for members that cut a corner or are pushed aside.
    void addSideNodes(std::vector<ChainNode>& nodes, const SectorSet& goalSectors,
                      std::uint64_t& work) const {
        std::set<hier::RegionKey> added;
        for (std::int32_t i = 0, count = static_cast<std::int32_t>(nodes.size()); i < count; ++i) {
            hier::forPortals(plane, nodes[at(i)].sector, nodes[at(i)].region, work,
                             [&](const hier::Crossing& c) {
                                 const hier::RegionKey key = hier::regionKey(c.toSector(), c.toRegion());
                                 if (!goalSectors.has(c.toSector()) && !tree.index.contains(key) &&
                                     added.insert(key).second)
                                     nodes.push_back(nodeBeyond(c, i));
                             });
        }
    }

    const Group& group;
    Plane& plane;
    const hier::Hierarchy& hierarchy;
    const hier::Tree& tree;
    const Box clip;
};

// Counts the members of all groups that one command sent to the same seeds.
bool updateCrowded(const Navigator& nav, Group& group) {
    std::int32_t units = group.memberCount();
    const auto filed = nav.routes.fieldIndex.find({group.plane, seedsKey(group.seeds)});
    if (filed != nav.routes.fieldIndex.end()) {
        for (const std::int32_t id : filed->second) {
            const Group& other = nav.core.groups[id];
            if (id != group.id && other.softKey == group.softKey && other.seeds == group.seeds)
                units += other.memberCount();
        }
    }
    group.crowded = units > (group.crowded ? largestReplannedCrowd : largestPlannedCrowd);
    return group.crowded;
}

bool wantsPlan(const Navigator& nav, Group& group, const Plane& plane, const Box& window) {
    // A group that has left its fields before gets all the ground, unless that would strain the memory.
    if (group.wideWindow &&
        (group.planMisses > maxPlanMisses || window.cellCount() * 128 <= fieldByteLimit(nav.tuning, plane)))
        return false;
    if (window.cellCount() < smallestPlannedWindow || !plane.ready()) return false;
    return !updateCrowded(nav, group) && nav.tuning.hierRoutes && !group.cutOff;
}

// True when the plan leads the traveller to the goal.
bool covers(const RoutePlan& plan, const Field& field, Plane& plane, Cell cell, std::uint64_t& work) {
    if (!plane.contains(cell)) return false;
    const std::int32_t sector = plane.hierarchy.sectorOf(cell);
    const std::int32_t version = hier::built(plane, sector, work).version;
    if (field.window.contains(cell) && field.tiles[field.tileOf(cell)].expands) return true;
    return std::ranges::any_of(plan.chain, [&](const ChainNode& node) {
        return node.sector == sector && node.sectorVersion == version &&
               node.region == plane.hierarchy.regionAt(cell);
    });
}

// Takes the plan from the group's chain field, which spares a search after a small change of the map.
std::optional<RoutePlan> repairPlan(World& world, const Group& group, Plane& plane, std::uint64_t& work) {
    const Field* const field = world.navigator->routes.field(group.field);
    if (group.replanMark || !field || field->mode != FieldMode::Chain || field->seeds != group.seeds)
        return std::nullopt;
    RoutePlan plan;
    plan.mode = FieldMode::Chain;
    plan.window = field->window;
    plan.chain = field->chain;
    plan.mainNodes = field->eagerNodes;
    for (std::size_t tile = 0; tile < field->tiles.size(); ++tile) {
        plan.sectorMask.push_back(field->tiles[tile].inMask);
        plan.goalMask.push_back(field->tiles[tile].expands);
        if (field->tiles[tile].expands) plan.area += field->tileBox(tile).cellCount();
    }
    for (std::size_t i = 0; i < plan.chain.size(); ++i) {
        if (isCurrent(plane.hierarchy, plan.chain[i]) || renewNode(plane, plan.chain, i, work)) continue;
        if (i < plan.mainNodes) return std::nullopt;
        plan.chain[i].sectorVersion = 0;  // No built sector has that, so nobody will ask for the node.
    }
    for (const Traveller& traveller : travellersOf(world, group))
        if (!covers(plan, *field, plane, traveller.cell, work)) return std::nullopt;
    return plan;
}

std::optional<RoutePlan> searchPlan(World& world, const Group& group, Plane& plane, const Box& window,
                                    std::uint64_t& work) {
    const Navigator& nav = *world.navigator;
    std::vector<Traveller> travellers = travellersOf(world, group);
    const std::size_t cutOff = std::erase_if(travellers, [&](const Traveller& traveller) {
        return seedReach(group, plane, plane.indexOf(traveller.cell)) == SeedReach::CutOff;
    });
    if (cutOff > 0 && travellers.empty()) {
        RoutePlan plan;
        plan.window = seedBox(group, plane);
        plan.cutOff = true;
        return plan;
    }

    Toll toll;
    if (group.hasSoftKey && group.memberCount() >= smallestTrafficGroup && !nav.openings.list.empty()) {
        toll = [&](Via via) {
            const std::uint32_t pressure = othersPressure(nav.openings, group, via);
            return pressure > easyPressure ? pressure * straightCost : 0;
        };
    }
    const hier::Tree tree = searchRoutes(world, group, seedEntries(group, plane), travellers, toll, work);
    if (!tree.complete || tree.entries.empty()) return std::nullopt;

    // A ring needs values all round its target, and going round a crowd needs the room of a corridor.
    const Planner planner(group, plane, tree);
    if (group.ring.cells.empty() && (group.avoidZones.empty() || memoryIsScarce(nav, plane)))
        if (std::optional<RoutePlan> chain = planner.chain(work)) return chain;
    return planner.corridor(window);
}

}  // namespace

RoutePlan planRoute(World& world, Group& group, const Box& window, std::uint64_t& work) {
    Navigator& nav = *world.navigator;
    Plane& plane = nav.ground.planes[at(group.plane)];
    if (wantsPlan(nav, group, plane, window)) {
        if (std::optional<RoutePlan> repaired = repairPlan(world, group, plane, work)) {
            ++nav.stats.routes.repairedPlans;
            return std::move(*repaired);
        }
        if (std::optional<RoutePlan> found = searchPlan(world, group, plane, window, work)) {
            nav.stats.routes.chainPlans += found->mode == FieldMode::Chain;
            nav.stats.routes.corridorPlans += found->mode == FieldMode::Corridor;
            return std::move(*found);
        }
    }
    RoutePlan whole;
    whole.window = window;
    return whole;
}

}  // namespace vh::sim::nav
