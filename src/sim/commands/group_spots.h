#pragma once

#include "sim/core/fixed.h"

#include <cstdint>
#include <vector>

namespace vh::sim {

struct GroupSpotMember {
    Fixed x, z;
    std::int32_t footprintX = 1, footprintZ = 1;
    bool spread = false;        // gets a spot of its own
    bool rirozoGround = false;  // goes to the target itself, where the group navigator places it
};

struct GroupSpot {
    Fixed x, z;
    bool operator==(const GroupSpot&) const = default;
};

// Where each member of a group goes that is sent to one point. Those who stand together keep their places
// among each other; stragglers get the free ground nearest to the target. Every peer works the spots out for
// itself. A map size of 0 is no bound.
std::vector<GroupSpot> groupSpots(const std::vector<GroupSpotMember>& members, Fixed targetX, Fixed targetZ,
                                  std::int32_t mapWidth, std::int32_t mapHeight);

}  // namespace vh::sim
