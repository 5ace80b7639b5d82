/*
 * Works out whether a group would do better at other openings. allocateQueue takes the opening
 * with most of the group's load, compares routes with and without it, gathers the members into
 * blocks and picks blocks that gain by moving to one other opening. It shifts their load in the
 * shared openings at once, but leaves moving the members to the caller. predictEntrants changes no
 * loads and estimates where a new field would send the whole group.
 */
#include "sim/navigator/service/queues.h"

#include "sim/core/require.h"
#include "sim/navigator/service/group_search.h"
#include "sim/navigator/service/traffic.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstddef>
#include <map>
#include <utility>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t blockShift = 4;  // Members that stand in one block of 16 cells stay together.
constexpr std::size_t smallestPart = 32;
constexpr std::uint64_t barred = std::uint64_t{1} << 32;  // More than any route costs.

// Returns the first opening on the way from the entry to the goal, or noVia.
Via firstOpening(Navigator& nav, Plane& plane, const hier::Tree& tree, const hier::Tree::Entry* entry) {
    // The walk goes from parent to parent towards the goal. An entry without a parent has no
    // crossing to look at, so a member already there gives noVia.
    for (; entry->parent >= 0; entry = &tree.entries[at(entry->parent)])
        if (const Via via = viaOfCrossing(nav.openings, plane, entry->crossing, nav.work.routeWork))
            return via;
    return noVia;
}

// The members of one block that head for the crowded opening and could take another.
struct Block {
    std::vector<std::int32_t> units;
    std::uint64_t area = 0;
    std::int64_t extra = 0;                     // What the other way would cost them more, summed up.
    std::map<Via, std::uint64_t> alternatives;  // Their area by the opening of that way.

    // A block is created only when a member goes into it, so neither this division nor the lookup
    // in alternative meets an empty block.
    std::int64_t meanExtra() const { return extra / static_cast<std::int64_t>(units.size()); }
    // On equal areas the lowest via wins, since the map is in order and max_element keeps the
    // first.
    Via alternative() const {
        return std::ranges::max_element(alternatives, {}, [](const auto& one) { return one.second; })->first;
    }
};

// Returns the blocks, those with the shortest detour first.
std::vector<Block> blocksThatCanAvoid(World& world, const Group& group, Plane& plane, Via crowded) {
    Navigator& nav = *world.navigator;
    const std::vector<Traveller> travellers = travellersOf(world, group);
    // The bar does not forbid the opening but makes it dearer than any detour. A cost of at least
    // barred therefore tells below that a member has no other way.
    const Toll bar = [&](Via via) { return via == crowded ? barred : 0; };
    const hier::Tree best = searchRoutes(world, group, group.seeds, travellers, {}, nav.work.routeWork);
    const hier::Tree avoiding = searchRoutes(world, group, group.seeds, travellers, bar, nav.work.routeWork);
    if (!best.complete || !avoiding.complete) return {};

    // recountLoads leaves a group without a field with empty viaLoads, and allocateQueue turns
    // back on those before it gets here.
    require(nav.routes.field(group.field), "a group without a field stands before a crowded opening");
    const Field& field = *nav.routes.field(group.field);
    std::map<std::pair<std::int32_t, std::int32_t>, Block> byPlace;
    for (const Traveller& one : travellers) {
        if (field.viaAt(one.cell) != crowded) continue;
        const auto *const direct = best.entryAt(plane, one.cell), *const detour =
                                                                      avoiding.entryAt(plane, one.cell);
        if (!direct || !detour || detour->cost >= barred) continue;
        const Via other = firstOpening(nav, plane, avoiding, detour);
        if (other == noVia) continue;
        // Cells 32 to 47 on x and 16 to 31 on z share the key (2, 1), so a member at (35, 18)
        // joins that block.
        Block& block = byPlace[{one.cell.x >> blockShift, one.cell.z >> blockShift}];
        block.units.push_back(one.unit);
        block.area += one.area;
        block.alternatives[other] += one.area;
        block.extra += static_cast<std::int64_t>(detour->cost) - static_cast<std::int64_t>(direct->cost);
    }
    std::vector<Block> blocks;
    for (auto& [place, block] : byPlace) blocks.push_back(std::move(block));
    // Blocks with equal detours keep the order of their places, which makes the choice repeatable.
    std::ranges::stable_sort(blocks, {}, &Block::meanExtra);
    return blocks;
}

// The lowest bit of a via tells the two directions of an opening apart, so via ^ 1 is the oncoming
// traffic.
std::int64_t pressureWith(Openings& openings, std::uint32_t via, std::uint64_t load) {
    return pressureOf(openings[openingOf(via)], load, loadOf(openings, via ^ 1));
}

// Takes blocks for as long as their detour and the queue there are shorter than the queue that they leave.
Split chooseBlocks(Openings& openings, const std::vector<Block>& blocks, Via crowded) {
    Split split;
    std::uint64_t staying = loadOf(openings, crowded);
    for (const Block& block : blocks) {
        const Via via = block.alternative();
        // The first block taken settles the opening for the whole split. Blocks that prefer
        // another are skipped without ending the search.
        if (split.load.via != noVia && via != split.load.via) continue;
        staying -= std::min(staying, block.area);
        const std::uint64_t moved = split.load.amount + block.area;
        const std::int64_t there = pressureWith(openings, via, loadOf(openings, via) + moved);
        // The division turns the extra cost into straight steps, to be weighed against pressure.
        // With a pressure of 40 there and a detour of 30 steps, the block goes if the queue left
        // behind still has 70, but not at 69. Blocks come with the shortest detour first, so the
        // loop ends at the first that does not gain.
        if (there + block.meanExtra() / straightCost > pressureWith(openings, crowded, staying)) break;
        split.load = {via, moved};
        split.units.insert(split.units.end(), block.units.begin(), block.units.end());
    }
    // Blocks were added in order of detour, but the units of a Split are ascending.
    std::ranges::sort(split.units);
    return split;
}

}  // namespace

std::optional<Split> allocateQueue(World& world, Group& group) {
    Navigator& nav = *world.navigator;
    Plane& plane = nav.ground.planes[at(group.plane)];
    if (group.cutOff || !policy(group.missionKind).shares || group.viaLoads.empty() || !plane.ready())
        return std::nullopt;
    ViaLoad& heaviest = *std::ranges::max_element(group.viaLoads, {}, &ViaLoad::amount);
    const auto crowded = static_cast<Via>(heaviest.via);
    // This is a reference, so the subtraction further down changes the shared load of the opening.
    std::uint64_t& load = loadOf(nav.openings, crowded);
    if (heaviest.amount == 0 || pressureWith(nav.openings, crowded, load) <= easyPressure)
        return std::nullopt;

    Split split = chooseBlocks(nav.openings, blocksThatCanAvoid(world, group, plane, crowded), crowded);
    // Both parts need at least 32 members: a group of 128 may send off 32 to 96. This also catches
    // an empty split, whose via must not reach the load update below.
    if (split.units.size() < smallestPart || group.members.size() - split.units.size() < smallestPart)
        return std::nullopt;
    split.group = group.id;
    // The group's own list only loses the amount and gains no entry for the other opening, because
    // these members are to leave it.
    load -= std::min(load, split.load.amount);
    heaviest.amount -= std::min(heaviest.amount, split.load.amount);
    loadOf(nav.openings, split.load.via) += split.load.amount;
    return split;
}

std::optional<std::vector<ViaLoad>> predictEntrants(World& world, const Group& group) {
    Navigator& nav = *world.navigator;
    Plane& plane = nav.ground.planes[at(group.plane)];
    if (!plane.ready()) return std::nullopt;
    const std::vector<Traveller> travellers = travellersOf(world, group);
    const Toll toll = [&](Via via) { return tollOf(nav.openings, group, via); };
    const hier::Tree tree = searchRoutes(world, group, group.seeds, travellers, toll, nav.work.routeWork);
    if (!tree.complete) return std::nullopt;

    // Area is summed up by tree entry first, so the walk to the first opening is made once for
    // each occupied entry and not for each member.
    std::vector<std::uint64_t> areaByEntry(tree.entries.size());
    for (const Traveller& one : travellers)
        if (const auto* const entry = tree.entryAt(plane, one.cell))
            areaByEntry[at(entry - tree.entries.data())] += one.area;
    std::vector<ViaLoad> loads;
    for (std::size_t i = 0; i < areaByEntry.size(); ++i)
        if (areaByEntry[i] != 0)
            addLoad(loads, firstOpening(nav, plane, tree, &tree.entries[i]), areaByEntry[i]);
    return loads;
}

}  // namespace vh::sim::nav
