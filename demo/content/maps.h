#pragma once

#include "demo/land/plan.h"

#include <vector>

namespace vh::demo {

std::vector<Plan> maps();

}  // namespace vh::demo
