#pragma once

namespace vh::sim {
class World;
}

namespace vh::sim::nav {

// Asks for a new field for each moving group whose next 48 cells are blocked by units that have come to rest
// since it got its field. Call it in the last tick of a second, after the block events have been made.
void replanForBlocks(World& world);

}  // namespace vh::sim::nav
