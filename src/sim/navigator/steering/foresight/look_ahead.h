#pragma once

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Once a second, finds for every large group the crowds that it would run into within 15 seconds, and has its
// field built round them. A sweep over many groups takes several ticks. Call it in every tick.
void awareScan(World& world);

}  // namespace vh::sim::nav
