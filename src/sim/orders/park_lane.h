#pragma once

#include "sim/core/fixed.h"

#include <cstdint>

namespace vh::sim {

struct RetailParkState;
struct UnitType;

// True when a body of `type` at (x, z) stands in the lane through which a factory's units leave, widened by
// `margin` map units. The lane begins at the middle of the park ring and has no end.
bool rirozoParkInLane(const RetailParkState& park, const UnitType& factory, Fixed x, Fixed z,
                      const UnitType& type, std::int32_t margin);

}  // namespace vh::sim
