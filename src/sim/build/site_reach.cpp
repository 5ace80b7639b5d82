#include "sim/build/build_orders.h"
#include "sim/build/workers.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/search/path_grid.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::build {

bool buildSiteReachable(const World& world, std::int32_t builderId, const UnitType& type, float x, float z) {
    const Unit* const builder = world.unit(builderId);
    if (!builder || !builder->alive() || !builder->type || builder->carrierId != 0 || builder->type->canFly ||
        isStructure(*builder->type))
        return true;
    const UnitType& walker = *builder->type;
    const NavGrid& grid = navFor(world.terrain, &walker);
    if (grid.empty()) return true;

    const std::int32_t size = std::clamp(std::max(walker.footprintX, walker.footprintZ), 1, 15);
    const auto middleAt = [size](Fixed atX, Fixed atZ) {
        return Cell{firstCell(atX, size) + size / 2, firstCell(atZ, size) + size / 2};
    };
    const CompGrid& regions = grid.components(size);
    const std::int32_t own = regions.componentNear(middleAt(builder->x, builder->z));
    if (own < 0) return true;

    const CellRect site = footprintOf(type, Fixed::fromFloat(x), Fixed::fromFloat(z));
    const Placed work{type, footprintCentre(site.x, type.footprintX),
                      footprintCentre(site.z, type.footprintZ)};
    const Cell middle = middleAt(work.x, work.z);
    if (regions.componentAt(middle) == own) return true;

    // The site lies elsewhere, on a rock or an island: a builder may reach it from its own shore.
    const std::int32_t reach =
        (std::max(walker.buildDistance, 0) +
         12 * (type.footprintX + type.footprintZ + walker.footprintX + walker.footprintZ)) /
            16 +
        2;
    const std::int32_t right = std::min(middle.x + reach, grid.width - 1),
                       bottom = std::min(middle.z + reach, grid.height - 1);
    for (std::int32_t row = std::max(middle.z - reach, 0); row <= bottom; ++row)
        for (std::int32_t column = std::max(middle.x - reach, 0); column <= right; ++column) {
            const std::int32_t half = size % 2 != 0 ? 8 : 0;
            if (regions.componentAt({column, row}) == own &&
                withinBuildDistance(
                    {walker, Fixed::fromInt(cellSize * column + half), Fixed::fromInt(cellSize * row + half)},
                    work))
                return true;
        }
    return false;
}

}  // namespace vh::sim::build
