#pragma once

#include "sim/navigator/steering/motion.h"

#include <span>

// Two allies of one size that meet head on, each on the ground that the other needs, exchange places.
namespace vh::sim::nav {

// True for the kinds that swap at once. Fights and patrols do so only after a long stand, and the others
// never.
constexpr bool swapLeg(MissionKind kind) { return policy(kind).shares && !fights(kind); }

// Now and then drops the records of swaps that keep nobody from the next one. Call it in every tick.
void forgetOldSwaps(Navigator& nav, Tick now);

// Returns the unit on the cell if it is such a partner, else null.
Unit* swapPartner(const Drive& drive, Cell entered);
// Exchanges the positions of the two. The partner counts as having moved; the caller sees to its own member.
void swapBodies(Mover& mover, Unit& partner);

struct Jump {
    Unit* unit;
    Cell to;
};
// Puts all the units on their new cells at once. Those must be free but for the units themselves.
void jumpBodies(World& world, std::span<const Jump> jumps);

}  // namespace vh::sim::nav
