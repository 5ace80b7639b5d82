#pragma once

#include "sim/membership/occupancy.h"
#include "sim/navigator/rings/geometry.h"

#include <cstdint>

namespace vh::sim::nav {

// True when test(id) holds for some body on the cells. Cells off the map are empty.
template <class Test>
bool anyOccupant(const World& world, const CellRect& cells, Test&& test) {
    const std::int32_t width = world.terrain.mapWidth;
    const Box box = boxOf(cells).clipped(width, world.terrain.mapHeight);
    for (std::int32_t z = box.minZ; z <= box.maxZ; ++z)
        for (std::int32_t x = box.minX; x <= box.maxX; ++x)
            if (const std::int32_t id = occAt(world, indexOf({x, z}, width)); id != 0 && test(id))
                return true;
    return false;
}

// True for a body that is neither about to drive on nor able to lift off.
inline bool willStay(const World& world, std::int32_t id) {
    const Member* const member = world.navigator->core.members.find(id);
    if (member) return member->state != MemberState::Moving && member->state != MemberState::Waiting;
    const Unit* const unit = world.unit(id);
    return unit && unit->type && !unit->type->canFly;
}

}  // namespace vh::sim::nav
