#pragma once

#include "sim/navigator/steering/motion.h"

namespace vh::sim::nav {

// Takes over when a wall or a body is in the way of the stride. The member first tries to keep moving: by a
// swap, through a free cell beside, along the wall, past a slow unit. Failing that it is held, and the longer
// it is, the more it asks of others.
void driveBlocked(const Drive& drive, Vec stride);

}  // namespace vh::sim::nav
