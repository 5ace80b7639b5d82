#pragma once

#include "sim/navigator/bodies/trace.h"
#include "sim/world/navigator/avoid_zone.h"
#include "sim/world/navigator/basics.h"

// Whether a body can slide along a straight line. The footprint is that of the plane.
namespace vh::sim {
class World;
}

namespace vh::sim::nav {

struct Group;
struct Member;
struct Plane;

// True when the ground is passable all the way. Other units are not looked at.
bool sweep(const Plane& plane, Position from, Position to);
// The same from where a unit stands to the middle of its footprint on a cell.
bool sweep(const Plane& plane, const Unit& unit, Cell to);

// True when the way leads over no unit at rest that the group's field would go round. The ground is not
// looked at.
bool softSweep(World& world, const Group& group, const Plane& plane, Position from, Position to);

// True when the way is passable, leads over no such unit, and keeps out of the group's avoid zones. The
// member remembers the cell that was in its way, since that will most likely be in the way of its next line
// too.
bool lineClear(World& world, const Unit& unit, Member& member, const Group& group, const Plane& plane,
               Position to);

// True when the zone closes the ground for a body whose middle is at the point.
bool covers(const AvoidZone& zone, Vec point);

}  // namespace vh::sim::nav
