#pragma once

#include "sim/navigator/steering/mover.h"

namespace vh::sim::nav {

// Whether the places of mates who are still on their way are free to take. Those look for others then.
enum class Claims : std::uint8_t { Hold, GiveWay };

constexpr std::uint8_t maxRechooses = 3;  // How often a member may ask for another place.

// Gives a member that is stuck in the crowd at its goal the deepest free place that it can still walk to.
// Returns false, and changes nothing, when there is none deeper than where it stands.
bool rechoose(Mover& mover, const Field& field, Claims claims);

}  // namespace vh::sim::nav
