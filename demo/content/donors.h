#pragma once

#include "demo/land/plan.h"

// The maps that the map generator cuts up for Lush and for Water World. They can be played like any other.
namespace vh::demo {

Plan fernMeres();
Plan pearlBanks();

}  // namespace vh::demo
