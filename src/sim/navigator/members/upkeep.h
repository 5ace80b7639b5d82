#pragma once

namespace vh::sim {
class World;
}

// The passes of the tick over units that the navigator knows but does not move just now.
namespace vh::sim::nav {

// Looks at a thirtieth of all units: stamps those that stand still into the soft occupancy, and erases
// records that no longer hold.
void scanStill(World& world);
// Asks allied flyers that stand in the way of members to take off.
void liftFlyers(World& world);

}  // namespace vh::sim::nav
