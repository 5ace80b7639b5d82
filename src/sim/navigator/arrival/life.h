#pragma once

#include "sim/navigator/arrival/places.h"

#include <algorithm>
#include <compare>
#include <optional>

namespace vh::sim::nav {

// The values of `liveTick` and `standTick` that a unit hands on to those who wait for it.
struct Life {
    Tick live = 0, stand = 0;

    auto operator<=>(const Life&) const = default;
};

// Returns nothing for a member that will not move on by itself. A follower does not give up, so one that is
// stuck or stands guard must not count as alive: all who wait for it would do so for ever.
inline std::optional<Life> lifeOf(const Member& member, Tick now) {
    const bool isAtPost = member.missionKind == MissionKind::Guard && member.state == MemberState::Engaged;
    if (member.state == MemberState::Done || member.state == MemberState::Trapped || isAtPost)
        return std::nullopt;
    const bool hasOwnClock = member.state == MemberState::Held ||
                             (member.state == MemberState::Moving && policy(member.missionKind).completes);
    if (!hasOwnClock) return Life{now, now};
    return Life{std::max(1U, std::min(member.liveTick, now)), std::min(member.standTick + 1, now)};
}

}  // namespace vh::sim::nav
