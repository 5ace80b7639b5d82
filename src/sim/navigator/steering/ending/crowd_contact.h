#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// What stands round a member that is stuck near its goal.
struct CrowdContact {
    bool blocked = false;       // An idle unit that is not of its command stands between it and the goal.
    bool arrivedAhead = false;  // A mate that has arrived, or is about to, does.
    bool atGoal = false;        // Somebody stands on the command's target, and will stay.
    bool busy = false;          // A stranger or a unit at work is close by.
    std::uint32_t bestAhead = unreached;  // The highest route value among the arrived mates ahead.
};

// Looks at the bodies within two cells. `toTarget` is the member's distance from the command's target. Mates
// of a slower class than `rank` do not count, unless that is noRank.
CrowdContact crowdContact(const Mover& mover, const Field& field, std::int64_t toTarget, std::int32_t rank);

}  // namespace vh::sim::nav
