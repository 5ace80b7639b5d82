#pragma once

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Spends the tick's budget for fields: first on the tiles that straying members have asked for, then on the
// debt of the planes, then on starting and growing the groups' fields, the most urgent first.
void serveFields(World& world);

}  // namespace vh::sim::nav
