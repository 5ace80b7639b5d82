#pragma once

#include "sim/navigator/steering/mover.h"

// The last stretch of an attacker's way to its place in the ring.
namespace vh::sim::nav {

// True when the unit is in reach of a target that nobody can see, while its place is not.
bool firesBetterFromHere(const Mover& mover);

// True when the field, which leads to the nearest place of the ring, has brought the member as far as it can.
// It then makes for its own.
bool isLevelWithRingPlace(Mover& mover);

enum class SpotRoute : std::uint8_t {
    NotNeeded,
    Straight,  // The straight line will do.
    Around,    // The member's `steps` hold a way.
    NoWay,
};
// A unit stops where it can first fire. In a deep ring it would then block the way to the places behind it,
// so this finds a way to its own place that passes no other from which it could fire.
SpotRoute spotRoute(Mover& mover);

}  // namespace vh::sim::nav
