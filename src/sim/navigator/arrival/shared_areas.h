#pragma once

#include "sim/core/fixed.h"

#include <cstdint>

namespace vh::sim::nav {

struct Navigator;

// Merges a move with an earlier one of the same player to within a cell of the same spot, if units are still
// bound for that or stand there: it then takes over that command id and target. The result is recorded for
// later moves to join.
void sharedArea(Navigator& nav, std::int32_t player, std::uint32_t& commandId, Fixed& x, Fixed& z);

}  // namespace vh::sim::nav
