/*
 * Leaves requests for the growth of fields that are not complete; nothing here grows a field
 * itself. A request is a cell with a margin, kept in the field, while the routes of the navigator
 * hold the sets of groups that made requests. A field can also be switched over to growth along
 * its whole route, after which its groups are listed anew. Tiles beside a chain's route are asked
 * for one at a time through a queue of repairs.
 */
#include "sim/navigator/fields/needs.h"

#include "sim/core/trig.h"
#include "sim/membership/listing.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstddef>
#include <vector>

namespace vh::sim::nav {
namespace {

// Keeps one entry for a cell, with the largest margin asked for. demandIndex holds the entry's
// position in demands, so demands must not be reordered without it. Margins of 40 and then 25 for
// the same cell leave 40.
void addDemand(Field& field, CellIndex cell, std::uint32_t margin) {
    const auto [entry, fresh] = field.demandIndex.try_emplace(cell, field.demands.size());
    if (fresh) field.demands.push_back({cell, margin});
    std::uint32_t& kept = field.demands[entry->second].margin;
    kept = std::max(kept, margin);
}

}  // namespace

std::uint32_t memberMargin(const Point* point, MissionKind kind, std::int32_t size) {
    constexpr std::int64_t largestCrowdRadius = 2000;  // Cells.
    // A member of size 2 looks ahead by eight diagonal and eight straight steps.
    const std::uint32_t lookAhead =
        2 * diagonalCost * static_cast<std::uint32_t>(size + 2) + 8 * straightCost;
    if (!point || !policy(kind).shares || (!point->laid && point->refs < 2)) return lookAhead;
    // Without a laid spread the radius is estimated from the headcount: 9 members of size 2 give 2
    // * 3 = 6 cells. With 3 * 2 cells on top, the margin grows by 24 straight steps. The cap is
    // applied before the cast to 32 bits.
    const std::int64_t radius = point->laid && point->spread > 0
                                    ? point->spread / 16
                                    : size * static_cast<std::int64_t>(isqrt64(at(point->refs)));
    return lookAhead +
           2 * straightCost * static_cast<std::uint32_t>(std::min(3 * size + radius, largestCrowdRadius));
}

void demand(World& world, Group& group, Field& field, CellIndex cell, std::uint32_t margin) {
    // The tick and the group are recorded even when the field is complete; just the entry for the
    // cell is left out then.
    group.demandTick = world.clock.tick;
    world.navigator->routes.demandGroups.insert(group.id);
    if (!field.complete) addDemand(field, cell, margin);
}

void need(World& world, Group& group, CellIndex cell, std::uint32_t margin, RouteNeed reason) {
    Navigator& nav = *world.navigator;
    Field* const field = nav.routes.field(group.field);
    if (!field || !field->usable || field->complete || !field->inside(cell)) return;
    // Counts the needs that got past the checks above, not the calls.
    ++nav.stats.routes.needs[static_cast<std::size_t>(reason)];
    addDemand(*field, cell, margin);
    nav.routes.needGroups.insert(group.id);
}

void runOnRoute(World& world, Group& group, RouteNeed reason) {
    Navigator& nav = *world.navigator;
    Field* const field = nav.routes.field(group.field);
    if (!field || field->complete || field->onRoute) return;
    // Works as a latch: a later call for the same field returns above and neither counts nor lists
    // again.
    field->onRoute = true;
    ++nav.stats.routes.runsOnRoute[static_cast<std::size_t>(reason)];

    // The service has stopped looking at the groups that were content with the field so far.
    std::vector<std::int32_t> ids{group.id};
    const auto filed = nav.routes.fieldIndex.find({group.plane, field->seedsKey});
    if (filed != nav.routes.fieldIndex.end())
        ids.insert(ids.end(), filed->second.begin(), filed->second.end());
    // The ids are a copy, so the loop does not walk the index while listGroup runs. Groups are
    // filed by plane and seeds, so one of them may hold a different field and is passed over.
    for (const std::int32_t id : ids) {
        Group& holder = nav.core.groups[id];
        if (holder.field != field->serial) continue;
        holder.listedSerial = noField;
        listGroup(world, holder);
    }
}

bool requestRepair(World& world, Field& field, CellIndex cell) {
    Navigator& nav = *world.navigator;
    const Plane& plane = nav.ground.planes[at(field.plane)];
    if (!plane.fitsAt(cell)) return false;
    const Cell place = plane.cellOf(cell);
    const std::int32_t sector = plane.hierarchy.sectorOf(place);
    const std::uint16_t region = plane.hierarchy.regionAt(place);
    for (std::size_t i = field.eagerNodes; i < field.chain.size(); ++i) {
        const ChainNode& node = field.chain[i];
        if (node.sector != sector || node.region != region ||
            node.sectorVersion != plane.hierarchy[sector].version)
            continue;
        Field::NodeState& state = field.nodeStates[i];
        // The first request queues the tile. A repeated one finds it Requested and returns true
        // without a second queue entry; a tile in a further state returns false.
        if (state == Field::NodeState::Loose) {
            state = Field::NodeState::Requested;
            nav.routes.repairs.push_back({field.serial, i});
        }
        return state == Field::NodeState::Requested;
    }
    return false;
}

}  // namespace vh::sim::nav
