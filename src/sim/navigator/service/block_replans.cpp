/*
 * Follows each eligible group's current field downhill for a short stretch and looks for soft
 * blocks reported since the group was given that field. The walk starts at the mean cell of the
 * group's members and, if that is clear, again at its rear cell. A blocked walk marks the group
 * for a refresh. One that meets uncertain values or leaves the route registers a need instead, and
 * the group may be tried again at the next call.
 */
#include "sim/navigator/service/block_replans.h"

#include "sim/membership/kinds.h"
#include "sim/membership/listing.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/ground/soft.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t lookAheadCells = 48;
constexpr Tick replanPause = 300;

enum class Route : std::uint8_t { Clear, Blocked, Unknown };

// An event of the same tick as the field counts as new. `fieldTick` is set when a field is given,
// not when it is complete, so blocks made while it grew count too.
bool meetsNewBlock(const Soft& soft, const Group& group, const Box& body) {
    const auto meets = [&](const BlockEvent& event) {
        return event.tick >= group.fieldTick && event.box.meets(body);
    };
    return std::ranges::any_of(soft.blockEvents, meets) || std::ranges::any_of(soft.restingBlocks, meets);
}

Route routeFrom(World& world, const Group& group, const Field& field, CellIndex cell) {
    const Navigator& nav = *world.navigator;
    const Plane& ground = plane(world, group.plane);
    const SoftView soft(world, ground, group);
    const std::int32_t label = groupComp(group, ground);
    // Whoever stands within two bodies of the goal cannot be gone round.
    const auto nearGoal =
        2 * straightCost * static_cast<std::uint32_t>(std::max(ground.footprintX, ground.footprintZ));
    for (std::int32_t walked = 0; walked < lookAheadCells && cell != noCell; ++walked) {
        const Reading reading = certainValue(nav, field, ground, label, cell);
        if (!reading.certain) return Route::Unknown;
        // A cell that the field does not reach ends the walk as Clear, like one near the goal. For
        // a footprint of 2 by 3 cells, near means a value below 2 * 3 = 6 straight steps.
        if (reading.value == unreached || reading.value < nearGoal) break;
        const Cell here = ground.cellOf(cell);
        bool offRoute = false;
        cell = descendStrictly(ground, field, here, group.seeds.front(), Lanes::Ignore, offRoute);
        if (offRoute) return Route::Unknown;
        if (soft.blocks(here) &&
            meetsNewBlock(nav.soft, group, boxOf({here.x, here.z, ground.footprintX, ground.footprintZ})))
            return Route::Blocked;
    }
    return Route::Clear;
}

// Looks ahead of the middle of the group, and of the member that is furthest behind.
Route routeAhead(World& world, const Group& group, const Field& field) {
    const RouteSample& sample = group.sample;
    const Cell middle{static_cast<std::int32_t>(sample.sumX / sample.count),
                      static_cast<std::int32_t>(sample.sumZ / sample.count)};
    const Route route = routeFrom(world, group, field, indexOf(middle, field.stride));
    // An Unknown at the middle is returned as it is, without a look at the rear.
    return route != Route::Clear ? route : routeFrom(world, group, field, sample.rearCell);
}

bool mayReplan(const Group& group, Tick now) {
    // The sample count guards the division in routeAhead, and the seeds guard `front()` in
    // routeFrom. After a replan at tick 629, the next is allowed from tick 929.
    return group.hasSoftKey && group.nextField == noField && !group.seeds.empty() &&
           group.sample.count != 0 && group.sample.second == now / 30 &&
           (group.blockReplanTick == never || now - group.blockReplanTick >= replanPause);
}

}  // namespace

void replanForBlocks(World& world) {
    Navigator& nav = *world.navigator;
    if (nav.soft.blockEvents.empty() && nav.soft.restingBlocks.empty()) return;
    for (Group& group : nav.core.groups) {
        const Field* const field = nav.routes.field(group.field);
        if (!field || !field->readable() || !mayReplan(group, world.clock.tick)) continue;
        const Route route = routeAhead(world, group, *field);
        if (route == Route::Unknown) runOnRoute(world, group, RouteNeed::Blocks);
        if (route != Route::Blocked) continue;
        // `reseeded` makes refreshPays in the field service accept the request even while the
        // group stands.
        group.refreshWanted = group.reseeded = group.replanMark = true;
        group.blockReplanTick = world.clock.tick;
        listGroup(world, group);
        ++nav.stats.routes.blockRouteReplans;
    }
}

}  // namespace vh::sim::nav
