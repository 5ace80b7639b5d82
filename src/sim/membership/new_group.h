#pragma once

#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

namespace vh::sim::nav {

// Makes a group with the next id and starts its clocks. The caller says what it is for, gives it members and
// calls listGroup.
inline Group& newGroup(World& world) {
    Navigator& nav = *world.navigator;
    const Tick now = world.clock.tick;
    const std::int32_t id = nav.core.nextGroupId++;
    Group& group = nav.core.groups.obtain(id);
    group.id = id;
    group.seedEpoch = nav.ground.staticEpoch;
    group.fieldTick = group.stepTick = group.demandTick = now;
    group.urgeTick = group.boundTick = now - 3;  // Too long ago to count.
    return group;
}

}  // namespace vh::sim::nav
