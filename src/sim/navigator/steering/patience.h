#pragma once

#include "sim/world/navigator/basics.h"

#include <cstdint>

// How long a member waits before it tries the next remedy. The clocks stand together because a resting member
// has to be woken for each of them.
namespace vh::sim::nav::patience {

// Ticks.
constexpr Tick keptAim = 8;     // A member that drives on within its cell looks round again after so long.
constexpr Tick window = 45;     // Progress towards the goal is judged over so long.
constexpr Tick contact = 20;    // Without progress, touching an arrived unit at the goal counts as arriving.
constexpr Tick stall = 120;     // Without progress, the group is told that its route may be a bad one.
constexpr Tick longHold = 60;   // A member held for so long rests longer, and counts as part of a jam.
constexpr Tick knotRetry = 30;  // Between attempts to untangle a knot.
constexpr Tick grope = 30;      // Between a member's looks for a way of its own while it has no field.
constexpr Tick swapCooldown = 45;  // Between two swaps of one unit.
constexpr Tick firstTrade = 300;   // At one place, before a member that has no other remedy trades places.

// Holds in a row, as counted by a member's `restCount`.
constexpr std::uint32_t giveWay = 2;      // It asks held mates to move up.
constexpr std::uint32_t press = 4;        // An attacker edges into reach.
constexpr std::uint32_t sidestep = 6;     // It steps aside for a unit that it met head on.
constexpr std::uint32_t firstDetour = 8;  // It looks for a way round units at rest.
constexpr std::uint32_t askAside = 12;    // It asks idle and arrived units to make way.
constexpr std::uint32_t walkRetry = 16;   // Between an attacker's searches for a way to fire.
constexpr std::uint32_t jamDetour = 60;   // It looks for a way round a jam.

}  // namespace vh::sim::nav::patience
