#pragma once

#include "sim/navigator/steering/mover.h"

// Whether a member is getting anywhere, and what follows when it is not. Each function that returns true has
// completed the member where it stands.
namespace vh::sim::nav {

void noteRecentCell(Mover& mover);
// Forgets how near the member has been, because its goal has changed.
void forgetBestCell(Member& member);

// A member that cannot reach its goal stops when it is stuck behind mates that have stopped already.
bool settlesShortOfGoal(Mover& mover);
// Once in every window: a member that has come no nearer asks whether it has reached its crowd.
bool settlesInWindow(Mover& mover);

// Notes the member's distance by the route, and whether that is a new best.
void measureProgress(Mover& mover);
// A member that is stuck beside its goal has arrived. One stuck further out tells its group.
bool settlesWhenStalled(Mover& mover);

// Keeps a tick that is spent on a manoeuvre or in a queue from counting as one without progress.
inline void excuseTick(Mover& mover) {
    mover.member.progressTick = std::min(mover.member.progressTick + 1, mover.now);
}

}  // namespace vh::sim::nav
