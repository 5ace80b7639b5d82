/*
 * Turns a group into travellers and runs one search over the sectors from the given starts towards
 * them. The cells of the travellers become the goals, and the callback prices each crossing by
 * adding standing units and an optional toll to the search's own cost.
 */
#include "sim/navigator/service/group_search.h"

#include "sim/membership/kinds.h"
#include "sim/navigator/ground/soft.h"
#include "sim/navigator/service/traffic.h"
#include "sim/types/unit_type.h"

namespace vh::sim::nav {

std::vector<Traveller> travellersOf(const World& world, const Group& group) {
    std::vector<Traveller> travellers;
    travellers.reserve(group.members.size());
    // Members without a living, typed unit are left out, so the list may be shorter than the
    // group. A footprint of 1 by 2 cells counts as 2 * 3 = 6.
    for (const std::int32_t id : group.members)
        if (const Unit* const unit = world.unit(id); unit && unit->alive() && unit->type)
            travellers.push_back(
                {id, cellOf(*unit), at((unit->type->footprintX + 1) * (unit->type->footprintZ + 1))});
    return travellers;
}

hier::Tree searchRoutes(World& world, const Group& group, std::span<const CellIndex> starts,
                        std::span<const Traveller> travellers, const Toll& toll, std::uint64_t& work) {
    Navigator& nav = *world.navigator;
    Plane& ground = nav.ground.planes[at(group.plane)];
    std::vector<CellIndex> goals;
    for (const Traveller& traveller : travellers)
        if (ground.contains(traveller.cell)) goals.push_back(ground.indexOf(traveller.cell));
    return hier::search(ground, starts, goals, work, [&](const hier::Crossing& crossing, std::uint64_t base) {
        const std::uint64_t standing = trafficPenalty(nav.soft, ground, crossing.fromSector(),
                                                      crossing.fromRegion(), base, softKeyOf(group), work);
        // Looking up the via costs work, so it is skipped when there is no toll.
        const Via via = toll ? viaOfCrossing(nav.openings, ground, crossing, work) : noVia;
        return standing + (via != noVia ? toll(via) : 0);
    });
}

}  // namespace vh::sim::nav
