/*
 * Recounts the unit area that heads for each opening, lets groups react to crowding and then
 * stores the pressures that result. The loads are kept twice, in the viaLoads of each group and as
 * sums in the openings, so a step that moves load has to change both. All groups are counted
 * before the first one reacts, because a reaction weighs the traffic of the others.
 */
#include "sim/navigator/service/opening_scan.h"

#include "sim/membership/listing.h"
#include "sim/navigator/fields/tiles.h"
#include "sim/navigator/service/group_search.h"
#include "sim/navigator/service/queues.h"
#include "sim/navigator/service/split_group.h"
#include "sim/navigator/service/traffic.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <optional>
#include <span>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

constexpr Tick calmTicks =
    300;  // A group keeps a field at least this long before traffic makes it think again.
constexpr std::int32_t smallestSplitGroup = 128;
constexpr std::uint64_t smallestShift = 64;  // Of load, that is worth a new field: about seven tanks.
// A chain with no opening among the first 256 nodes from the cell gives noVia.
constexpr std::int32_t maxChainWalk = 256;

// Returns the first opening between the cell and the goal of a chain field, or noVia.
Via chainVia(Openings& openings, Plane& plane, const Field& field, Cell cell) {
    if (!plane.contains(cell)) return noVia;
    const std::int32_t sector = plane.hierarchy.sectorOf(cell);
    const std::uint16_t region = plane.hierarchy.regionAt(cell);
    // Only the nodes that a plan calls its main nodes are searched, so a cell in a side node's
    // region gives noVia.
    const auto route = std::span(field.chain).first(field.eagerNodes);
    const auto here = std::ranges::find_if(
        route, [&](const ChainNode& node) { return node.sector == sector && node.region == region; });
    std::int32_t next = here == route.end() ? -1 : static_cast<std::int32_t>(here - route.begin());
    std::uint64_t uncharged = 0;
    for (std::int32_t walked = 0; next >= 0 && walked < maxChainWalk; ++walked) {
        const ChainNode& node = route[at(next)];
        // Once a sector has changed, the node's region and portal may no longer mean the same, so
        // the walk ends without an opening.
        if (plane.hierarchy[node.sector].version != node.sectorVersion) break;
        if (const Via via = viaOfCrossing(openings, plane, entranceOf(node), uncharged)) return via;
        next = node.prev;
    }
    return noVia;
}

bool awaitsNewField(const Group& group) { return group.refreshWanted || group.nextField != noField; }

void recountLoads(World& world, Group& group) {
    Navigator& nav = *world.navigator;
    const Field* const field = nav.routes.field(group.field);
    // Until its new field is there, the group stays counted where it means to go.
    if (field && awaitsNewField(group) && !group.viaLoads.empty()) return;
    // Cleared before the returns below, so that a group whose field cannot be read counts for
    // nothing instead of with old numbers.
    group.viaLoads.clear();
    if (!field || !field->readable()) return;
    const bool chain = field->mode == FieldMode::Chain;
    if (!chain && !field->chargeBoth) return;
    Plane& plane = nav.ground.planes[at(group.plane)];
    if (chain && !plane.ready()) return;
    for (const Traveller& one : travellersOf(world, group))
        addLoad(group.viaLoads,
                chain ? chainVia(nav.openings, plane, *field, one.cell) : field->viaAt(one.cell), one.area);
}

// Adds on top of what is there. Loads of the same group that were counted before must be zeroed or
// taken off first.
void addLoads(Openings& openings, const Group& group) {
    for (const ViaLoad& load : group.viaLoads) loadOf(openings, load.via) += load.amount;
}

// True when a quarter of the group, and more than a few units, would take other openings.
bool differsMuch(const std::vector<ViaLoad>& old, const std::vector<ViaLoad>& predicted) {
    std::map<std::uint32_t, std::pair<std::uint64_t, std::uint64_t>> both;
    for (const ViaLoad& load : old) both[load.via].first = load.amount;
    for (const ViaLoad& load : predicted) both[load.via].second = load.amount;
    std::uint64_t difference = 0, oldSum = 0, newSum = 0;
    for (const auto& [via, amounts] : both) {
        difference += std::max(amounts.first, amounts.second) - std::min(amounts.first, amounts.second);
        oldSum += amounts.first;
        newSum += amounts.second;
    }
    // Area that changes openings shows up twice, once where it leaves and once where it arrives.
    // If 120 of 400 move from one opening to another, the difference is 240 and the shift 120,
    // which passes because 4 * 120 is at least 400. A shift of 90 would not, as 360 is less.
    const std::uint64_t shifted = difference / 2;
    return shifted >= smallestShift && 4 * shifted >= std::max(oldSum, newSum);
}

// The loads move at once, so that the next group does not swerve to the same opening.
void reconsiderRoute(World& world, Group& group) {
    Navigator& nav = *world.navigator;
    std::optional<std::vector<ViaLoad>> predicted = predictEntrants(world, group);
    if (!predicted || !differsMuch(group.viaLoads, *predicted)) return;
    // The subtraction is clamped because the loads are unsigned and would wrap below zero.
    for (const ViaLoad& load : group.viaLoads)
        loadOf(nav.openings, load.via) -= std::min(load.amount, loadOf(nav.openings, load.via));
    group.viaLoads = std::move(*predicted);
    addLoads(nav.openings, group);
    // refreshWanted makes later scans keep the predicted loads and pass the group over until its
    // new field is there. replanMark stops repairPlan from reusing the old chain, which would lead
    // to the same opening again.
    group.refreshWanted = group.reseeded = group.replanMark = true;
    listGroup(world, group);
    ++nav.stats.routes.committedPredictions;
}

void reactToQueues(World& world) {
    Navigator& nav = *world.navigator;
    // A split takes members out of their group, so splits are carried out only after the loop over
    // the groups has ended.
    std::vector<Split> splits;
    for (Group& group : nav.core.groups) {
        const Field* const field = nav.routes.field(group.field);
        if (!field || !field->complete || !field->chargeBoth || awaitsNewField(group) ||
            world.clock.tick - group.fieldTick < calmTicks)
            continue;
        // A large group first tries to send off a part. Only when that yields nothing is a new
        // route for the whole group considered.
        std::optional<Split> split =
            group.memberCount() >= smallestSplitGroup ? allocateQueue(world, group) : std::nullopt;
        if (split) splits.push_back(std::move(*split));
        else reconsiderRoute(world, group);
    }
    for (const Split& split : splits) splitGroup(world, split);
}

}  // namespace

void openingScan(World& world) {
    Navigator& nav = *world.navigator;
    if (nav.openings.list.empty()) return;
    for (Opening& opening : nav.openings.list) opening.load = {};
    for (Group& group : nav.core.groups) {
        recountLoads(world, group);
        addLoads(nav.openings, group);
    }
    reactToQueues(world);
    // Each direction has its own pressure, made from its own load and the oncoming one, so this
    // must wait until the reactions have moved their loads.
    for (Opening& opening : nav.openings.list)
        opening.pressure = {pressureOf(opening, opening.load[0], opening.load[1]),
                            pressureOf(opening, opening.load[1], opening.load[0])};
}

}  // namespace vh::sim::nav
