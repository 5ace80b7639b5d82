#pragma once

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Counts the traffic that heads for each opening and works out its pressure. A large group that queues at a
// crowded opening sends some of its members another way, or gets a new field. Call it once in 30 ticks.
void openingScan(World& world);

}  // namespace vh::sim::nav
