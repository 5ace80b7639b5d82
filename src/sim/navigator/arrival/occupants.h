#pragma once

#include "sim/navigator/bodies/occupants.h"

#include <cstdint>

namespace vh::sim::nav {

// True when test(id) holds for some body on the cells, whoever asks.
template <class Test>
bool anyOccupant(const World& world, const CellRect& cells, Test&& test) {
    return anyBody(world, cells, 0, test);
}

// True for a body that is neither about to drive on nor able to lift off.
inline bool willStay(const World& world, std::int32_t id) {
    const Member* const member = world.navigator->core.members.find(id);
    if (member) return member->state != MemberState::Moving && member->state != MemberState::Waiting;
    const Unit* const unit = world.unit(id);
    return unit && unit->type && !unit->type->canFly;
}

}  // namespace vh::sim::nav
