#pragma once

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Looks at every attack ring once a second: which places can still be reached, who should take over from a
// member that is stuck, and who needs another place. Call it in every tick.
void ringScan(World& world);

}  // namespace vh::sim::nav
