#pragma once

#include "sim/world/sight_state.h"

#include <memory>

namespace vh::hpi {
class Vfs;
}

namespace vh::sim {

// How units see, as the data set says: the discs of the circular rule, the rays of the true one. What it
// leaves out is made up for, so that nobody is ever blind.
std::shared_ptr<const RetailSightTables> loadSightTables(const hpi::Vfs& data);

}  // namespace vh::sim
