#pragma once

namespace vh::sim {
class World;
}

// The passes of the tick over units that the navigator knows but does not move just now.
namespace vh::sim::nav {

struct CommandKey;
struct Core;

// Looks at a thirtieth of all units: stamps those that stand still into the soft occupancy, and erases
// records that no longer hold.
void scanStill(World& world);
// Asks allied flyers that stand in the way of members to take off.
void liftFlyers(World& world);

// True when those who were sent there and have arrived or are on their way are so many that the last of them
// meet a wall of the first. A smaller crowd flows round itself.
bool isLargeCrowd(const Core& core, const CommandKey& key);

}  // namespace vh::sim::nav
