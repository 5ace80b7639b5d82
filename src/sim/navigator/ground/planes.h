#pragma once

#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <cstdint>

// Finding the plane of a type, and getting it built.
namespace vh::sim::nav {

PlaneKey planeKeyOf(const UnitType& type);

// Returns the index of the type's plane. It builds nothing. Once there are many planes, a new key takes the
// place of the one that has been unused for longest.
std::int32_t planeFor(World& world, const UnitType& type);

// For registrations: true when the plane is ready. One that is not is built at once on a small map while the
// tick's budget lasts, and otherwise queued for advancePlaneBuilds.
bool requestPlane(World& world, std::int32_t index);

// Builds a plane that is unfinished or out of date, whatever it costs. Call plane() instead.
void bringUpToDate(World& world, Plane& plane);

// Returns the plane as the map was at the last syncStatic. It must not be called in a parallel job.
inline Plane& plane(World& world, std::int32_t index) {
    Ground& ground = world.navigator->ground;
    Plane& found = ground.planes[at(index)];
    if (found.builtVersion != ground.staticEpoch) [[unlikely]]
        bringUpToDate(world, found);
    found.lastUsed = world.clock.tick;
    return found;
}

// The two passes of the tick. Both return true when a plane has become ready, so that the registrations which
// wait for it can be drained.

// Spends `planeBudget` on the queued planes.
bool advancePlaneBuilds(World& world);
// Spends a little on a plane that some unit will need for its first order.
bool tricklePlanes(World& world);

}  // namespace vh::sim::nav
