/*
 * Gives members their slot and goal cell, and marks the pass for each new goal.
 */
#include "sim/navigator/arrival/places.h"

#include "sim/core/require.h"
#include "sim/membership/leaving.h"
#include "sim/membership/marks.h"

#include <utility>

namespace vh::sim::nav {

void holdPlace(World& world, const Unit& unit, Member& member, std::int32_t slot, CellIndex cell) {
    // Claims are only added here, so the old one must have been given up before.
    require(member.slot < 0, "the old place of a member would stay claimed for ever");
    member.slot = slot;
    member.goalCell = cell;
    member.spotCell = noCell;
    pointOf(world, member).claimedCells.add(footprintOn(member, cell, world.terrain.mapWidth));
    markPass(world, unit, cell);
}

void exchangePlaces(World& world, Member& one, Member& other) {
    std::swap(one.slot, other.slot);
    // The point's claimed cells stay as they are: with equal footprints, both members together
    // cover the same cells as before.
    std::swap(one.goalCell, other.goalCell);
    for (Member* const member : {&one, &other}) {
        member->spotCell = noCell;
        markPass(world, *world.unit(member->unit), member->goalCell);
    }
}

}  // namespace vh::sim::nav
