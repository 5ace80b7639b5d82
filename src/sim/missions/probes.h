#pragma once

namespace vh::sim {

class World;
struct Unit;

namespace missions {

// For a unit on a route of the path service in a match with the group navigator: looks round it to choose its
// lead and its speed, and drops the legs that it no longer needs.
void probeAhead(World& world, Unit& unit);

}  // namespace missions
}  // namespace vh::sim
