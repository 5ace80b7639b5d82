#pragma once

#include <cstdint>
#include <optional>

namespace vh::sim {
class World;
struct Unit;
}  // namespace vh::sim

// What the lower floors of the simulation ask of the group navigator. Without one, nothing is supported and
// nothing happens. Nobody has to report a change of orders: the navigator notices that by itself.
namespace vh::sim::nav {

// True when the navigator, and not the path service, carries out the unit's current order.
bool supports(const World& world, const Unit& unit);
// How far the unit still has to go, in map units. None while its way is not known.
std::optional<std::int32_t> wayLeft(const World& world, const Unit& unit);
// Ends the unit's leg. It keeps its anchor, and a follower goes on while it has the same target.
void cancel(World& world, std::int32_t id);
// Erases all that is known of a unit which is gone or has a new owner.
void forget(World& world, std::int32_t id);

}  // namespace vh::sim::nav
