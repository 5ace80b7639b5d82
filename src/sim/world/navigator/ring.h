#pragma once

#include <cstddef>
#include <cstdint>
#include <vector>

namespace vh::sim::nav {

// The kinds of place in a ring. A lower band is a better one.
namespace band {
constexpr std::uint8_t firing = 0;  // The target is in reach, and nothing stands in the line of fire.
constexpr std::uint8_t blind = 1;   // It is in reach, but something does.
// Rows of one footprint each beyond the reach, on the group's side, in which the others wait.
constexpr std::uint8_t firstOuter = 2, lastOuter = 7;
}  // namespace band

// The places round a target from which a group attacks it. The firing places are the seeds of the group's
// field, so that the attackers surround the target and do not queue up before it. Lengths are in whole map
// units.
struct Ring {
    static constexpr std::size_t maxPlaces = 256;

    bool built = false;         // An attempt was made. It failed if there are no firing places.
    bool assigned = false;      // The places have been shared out once; latecomers pick their own.
    bool rebuildTried = false;  // A group that got no ring has had its second attempt.

    std::int32_t reach = 0;  // The shortest among the members, from the target's middle to a place's.
    // The inner radius of the firing band when it was widened to hold everybody, else 0.
    std::int32_t innerOverride = 0;
    std::int64_t centreX = 0, centreZ = 0;
    std::int64_t frontX = 0, frontZ = 0;  // Points from the target to the group. It is never (0, 0).

    // One entry for each place, by band and within a band from behind the target once round it.
    std::int32_t firingCount = 0;
    std::vector<std::int32_t> cells;
    std::vector<std::uint8_t> bands;
    std::vector<std::int32_t> claimedBy;  // A unit id, or 0 for a free place.
    std::vector<std::uint8_t> blocked;    // 1 where the last scan found no way in. It is empty before that.

    bool clearLine = false;         // Firing places were chosen for their line of fire.
    bool clearLineDropped = false;  // No place had one, so they were chosen without.
    bool hasBlind = false;          // Not every place in reach can fire.
    // Some place is reached only by a long way round, so the order in which they fill up matters.
    bool deep = false;

    // The far end of every line of fire, as it was when the ring was built.
    bool waterGrid = false;
    std::int32_t targetHalf = 0;  // So many cells round the target's middle stop no shot at it.
    float targetX = 0, targetZ = 0;

    bool exists() const { return firingCount > 0; }
    // A member's `slot` can outlive the list that it counts in, so ask this before using it as an index.
    bool has(std::int32_t slot) const {
        return slot >= 0 && exists() && static_cast<std::size_t>(slot) < cells.size();
    }
    bool isBlocked(std::size_t place) const { return place < blocked.size() && blocked[place] != 0; }
};

}  // namespace vh::sim::nav
