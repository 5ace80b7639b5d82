#pragma once

#include "demo/land/plan.h"

#include <vector>

namespace vh::demo {

// How much each cell belongs to a wood; the same for every seat.
std::vector<double> woodsOf(const Plan& plan, const MapFile& map);

// Puts ore, vents and whatever grows on the map, with room for bases and for wheels.
void plant(const Plan& plan, MapFile& map, const std::vector<double>& woods,
           const std::vector<double>& tracks);

}  // namespace vh::demo
