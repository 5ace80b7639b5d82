#pragma once

#include "sim/navigator/steering/mover.h"

// Signs of life keep a member from giving up. Getting nearer is one, and so is waiting behind somebody who
// shows them. A friend hands on only its own clock, so a circle of friends cannot keep itself alive.
namespace vh::sim::nav {

constexpr Tick asideGrace = 300;  // Ground won because another stepped aside counts for nothing for so long.

inline void showLife(Member& member, Tick now) { member.liveTick = member.standTick = now; }

// Takes over the signs of life of somebody for whom the member waits, if they are newer than its own.
inline void inheritLife(Member& member, Tick live, Tick stand, Tick now) {
    if (member.liveTick >= live) return;
    member.liveTick = std::min(live, now);
    member.standTick = std::max(member.standTick, std::min(stand, now));
}

// Counts ground won as a sign of life, unless the member owes it to a swap or to another's making way. Two
// members could otherwise trade places for ever.
void liveGain(Mover& mover);

// Takes over the signs of life of the bodies in the way of a step. Returns true when there are some and none
// of them will ever move on by itself.
bool liveStep(Mover& mover, Cell to);

bool swappedLately(const Navigator& nav, std::int32_t id, Tick now);

}  // namespace vh::sim::nav
