#pragma once

#include "sim/navigator/steering/motion.h"

namespace vh::sim::nav {

// Makes a stride that is known to be free, or one that swerves from a cell which a mate has reserved.
void commit(const Drive& drive, Vec stride, Course course);

}  // namespace vh::sim::nav
