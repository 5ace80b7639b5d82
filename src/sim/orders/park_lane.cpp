#include "sim/orders/park_lane.h"

#include "sim/core/cells.h"
#include "sim/core/trig.h"
#include "sim/types/unit_type.h"
#include "sim/world/mission_state.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim {

bool rirozoParkInLane(const RetailParkState& park, const UnitType& factory, Fixed x, Fixed z,
                      const UnitType& type, std::int32_t margin) {
    constexpr std::int32_t narrowestHalf = 48;  // map units
    if (!park.ringSet || !park.rirozoPark) return false;
    const std::int64_t dx = std::int64_t{x.raw()} - centreOf(park.cellX, type.footprintX).raw(),
                       dz = std::int64_t{z.raw()} - centreOf(park.cellZ, type.footprintZ).raw();
    const std::int64_t aheadX = 8 * sinTable(park.laneHeading), aheadZ = 8 * cosTable(park.laneHeading);
    if ((dx * aheadX + dz * aheadZ) >> 16 <= 0) return false;
    const std::int64_t halfWidth =
        std::max(narrowestHalf, 8 * std::min(factory.footprintX, factory.footprintZ)) +
        8 * std::max(type.footprintX, type.footprintZ) + margin;
    return std::abs((dx * aheadZ - dz * aheadX) >> 16) < halfWidth << 16;
}

}  // namespace vh::sim
