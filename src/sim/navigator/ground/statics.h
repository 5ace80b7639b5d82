#pragma once

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Finds the structures and features that have changed since the last call, mends the planes around them, and
// tells the groups whose fields they touch.
void syncStatic(World& world);

}  // namespace vh::sim::nav
