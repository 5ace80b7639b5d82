#pragma once

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Erases the members whose orders have ended, and ends the orders of those that get nowhere. Members whose
// goal has been built over register again. This is why every order ends, and why nobody has to tell the
// navigator about a change of orders.
void prune(World& world);

}  // namespace vh::sim::nav
