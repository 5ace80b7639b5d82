#pragma once

#include "sim/world/navigator/group.h"
#include "sim/world/navigator/member.h"

namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

namespace vh::sim::nav {

struct Plane;

// A member that wants a place or a way, with all that its caller has already looked up.
struct Claimant {
    World& world;
    const Unit& unit;
    Member& member;
    Group& group;
    const Plane& plane;
};

}  // namespace vh::sim::nav
