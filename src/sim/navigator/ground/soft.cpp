#include "sim/navigator/ground/soft.h"

namespace vh::sim::nav {

bool SoftView::anyCellBlocks(Cell corner) const {
    const Box cells = boxOf({corner.x, corner.z, footprintX, footprintZ}).clipped(width, height);
    for (std::int32_t z = cells.minZ; z <= cells.maxZ; ++z)
        for (std::int32_t x = cells.minX; x <= cells.maxX; ++x)
            if (isInTheWay(*world, indexOf({x, z}, width), key)) return true;
    return false;
}

}  // namespace vh::sim::nav
