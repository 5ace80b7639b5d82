#pragma once

#include "client/frame/world_point.h"
#include "sim/core/cells.h"

#include <vector>

namespace vh::sim {
struct UnitType;
}

// Where buildings come to stand on the grid of cells.
namespace vh::client {

constexpr int widestLineSpacing = 12;  // cells

// The cells that the type takes when it is placed at the point.
sim::CellRect siteOf(const sim::UnitType& type, WorldPoint at);
WorldPoint centreOf(const sim::CellRect& site);
inline WorldPoint snapPlacement(const sim::UnitType& type, WorldPoint at) {
    return centreOf(siteOf(type, at));
}

// The centres of a row of buildings with `spacing` free cells between them. The first stands at `from`, and
// none lies beyond `to`.
std::vector<WorldPoint> buildLinePositions(const sim::UnitType& type, int spacing, WorldPoint from,
                                           WorldPoint to);

}  // namespace vh::client
