#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// Sets the mover's `field`, claims the member's place, and tells the field service how far the field has to
// grow. Returns true, with the unit waiting or trapped, when the group's field will never cover the unit's
// cell.
bool lacksField(Mover& mover);

// A member that waits for its field, or drives on without one, goes on asking for it in the ticks in which it
// takes no full step.
inline void keepDemand(Mover& mover) {
    Tick& asked = mover.group.demandTick;
    if (!mover.readableField() && mover.now - asked <= 1) asked = mover.now;
}

// True for a member that is one of enough to be worth lanes and a complete field.
inline bool inLargePart(const Mover& mover) {
    constexpr std::int32_t largePart = 16;
    return partRefs(mover.nav, mover.member) >= largePart;
}

// True when the unit stands in a component too small to be anything but a pen or a closed yard.
inline bool inPocket(const Mover& mover) {
    return mover.plane.component(mover.plane.labelAt(mover.cell)).cells < largeComponentCells;
}

}  // namespace vh::sim::nav
