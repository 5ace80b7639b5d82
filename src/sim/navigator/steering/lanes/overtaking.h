#pragma once

#include "sim/navigator/steering/motion.h"

namespace vh::sim::nav {

constexpr bool isMuchSlower(std::int64_t speed, std::int64_t than) { return 4 * speed < 3 * than; }

// Plans a way past the single, much slower ally that drives ahead on this cell: a few cells to the side, and
// on until the member is clear of it. Returns true when the member's `steps` hold that way.
bool overtakeRoute(const Drive& drive, Cell blocked);

}  // namespace vh::sim::nav
