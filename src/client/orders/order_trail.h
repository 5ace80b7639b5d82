#pragma once

#include "client/frame/unit_record.h"
#include "sim/core/cells.h"

#include <cstdint>
#include <span>
#include <vector>

// The line through a unit's orders. Inside an area that is to be cleared it leads from object to object, as
// the builder will go.
namespace vh::client {

struct OrderTrailTarget {
    std::int32_t id = 0;        // A feature id, or minus a unit id. With 0 it is no target.
    std::int32_t x = 0, z = 0;  // 16.16 world units.
    sim::CellRect cells;
};

// Changes with every change of the orders that are shown.
std::uint64_t orderTrailSignature(std::span<const RenderOrder> orders);

// Fills `out` with the orders that are shown, for a unit at (x, z). Each area is replaced by segments that
// visit its targets, always the nearest next; no target is visited twice.
void expandOrderTrail(std::span<const RenderOrder> orders, sim::Fixed x, sim::Fixed z,
                      std::span<const OrderTrailTarget> targets, std::vector<RenderOrder>& out);

}  // namespace vh::client
