#include "sim/planes/reachable.h"

#include "sim/planes/nav_classes.h"
#include "sim/types/unit_type.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {

Reachable::Reachable(const World& world, const Unit& unit)
    : size(std::clamp(std::max(unit.type->footprintX, unit.type->footprintZ), 1, 15)),
      grid(navFor(world.terrain, unit.type)) {
    if (grid.empty()) return;
    regions = &grid.components(size);
    // It may still stand where nobody can: within its factory.
    const Cell middle{firstCell(unit.x, size) + size / 2, firstCell(unit.z, size) + size / 2};
    for (std::int32_t ring = 0; ring <= 2 && region < 0; ++ring)
        for (std::int32_t z = middle.z - ring; z <= middle.z + ring && region < 0; ++z)
            for (std::int32_t x = middle.x - ring; x <= middle.x + ring && region < 0; ++x)
                region = regionAt({x, z});
}

std::int32_t Reachable::regionAt(Cell middle) const {
    return grid.contains(middle) ? regions->componentAt(middle) : -1;
}

}  // namespace vh::sim
