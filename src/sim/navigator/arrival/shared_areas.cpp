/*
 * Keeps at most one recorded move for each player and cell, and lets a new move adopt the nearest
 * one that is still in use. Records out of use are erased when a search meets them.
 */
#include "sim/navigator/arrival/shared_areas.h"

#include "sim/navigator/rings/geometry.h"
#include "sim/world/navigator/navigator_state.h"

#include <algorithm>
#include <cstdlib>
#include <optional>

namespace vh::sim::nav {

namespace {

constexpr std::int64_t mergeDistance = Fixed::fromInt(cellSize).raw();

bool isInUse(const Core& core, std::int32_t player, const SharedArea& area) {
    return core.anchorCounts.contains({player, area.x, area.z}) ||
           core.points.find({player, area.commandId, area.x, area.z});
}

}  // namespace

void sharedArea(Navigator& nav, std::int32_t player, std::uint32_t& commandId, Fixed& x, Fixed& z) {
    auto& areas = nav.arrival.sharedAreas;
    const auto apart = [](Fixed a, Fixed b) { return std::abs(std::int64_t{a.raw()} - b.raw()); };
    std::optional<SharedArea> nearest;
    std::int64_t least = mergeDistance;
    forCells(boxAround(cellAt(x, z), 1), [&](Cell cell) {
        const auto found = areas.find({player, cell.x, cell.z});
        if (found == areas.end() || found->second.commandId == commandId) return;
        const SharedArea area = found->second;
        if (!isInUse(nav.core, player, area)) {
            areas.erase(found);
            return;
        }
        const std::int64_t distance = std::max(apart(x, area.x), apart(z, area.z));
        // A distance of exactly one cell still merges. At equal distance the higher command id
        // wins, so of 7 and 9 it is 9, whichever cell is visited first.
        if (distance > least || (nearest && distance == least && area.commandId <= nearest->commandId))
            return;
        nearest = area;
        least = distance;
    });
    if (nearest) {
        commandId = nearest->commandId;
        x = nearest->x;
        z = nearest->z;
    }
    // The cell is worked out again because a merge may have moved the target into a neighbouring
    // one.
    const Cell cell = cellAt(x, z);
    areas[{player, cell.x, cell.z}] = {commandId, x, z};
}

}  // namespace vh::sim::nav
