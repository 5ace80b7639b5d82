/*
 * Snaps buildings to the grid of cells and lays out rows of them, working in whole cells and
 * turning only the finished sites back into world points.
 */
#include "client/orders/build_line.h"

#include "sim/types/unit_type.h"

#include <cmath>
#include <cstdlib>

namespace vh::client {

sim::CellRect siteOf(const sim::UnitType& type, WorldPoint at) {
    return sim::footprintAt(sim::Fixed::fromFloat(at.x), sim::Fixed::fromFloat(at.z), type.footprintX,
                            type.footprintZ);
}

WorldPoint centreOf(const sim::CellRect& site) {
    return {sim::centreOf(site.x, site.width).toFloat(), sim::centreOf(site.z, site.height).toFloat()};
}

std::vector<WorldPoint> buildLinePositions(const sim::UnitType& type, int spacing, WorldPoint from,
                                           WorldPoint to) {
    const sim::CellRect first = siteOf(type, from), last = siteOf(type, to);
    const int stepX = first.width + spacing, stepZ = first.height + spacing;
    const float dx = to.x - from.x, dz = to.z - from.z;
    // Compares the steps that fit along either axis, multiplied out to avoid dividing. For 100 by
    // 80 with steps of 4 and 2, 200 is less than 320, so the row follows z.
    const bool alongX = std::abs(dx) * static_cast<float>(stepZ) >= std::abs(dz) * static_cast<float>(stepX);
    const int length = alongX ? last.x - first.x : last.z - first.z, step = alongX ? stepX : stepZ;

    std::vector<WorldPoint> points{centreOf(first)};
    for (int distance = step; distance <= std::abs(length); distance += step) {
        const int along = length < 0 ? -distance : distance;
        // The other axis follows the slope: with dx 100 and dz 50, 8 cells along give 4 across.
        // The divisor is not zero, since the loop needs a length of at least one step.
        const auto across = static_cast<int>(
            std::lround(static_cast<float>(along) * (alongX ? dz : dx) / (alongX ? dx : dz)));
        points.push_back(centreOf({first.x + (alongX ? along : across), first.z + (alongX ? across : along),
                                   first.width, first.height}));
    }
    return points;
}

}  // namespace vh::client
