#include "sim/navigator/ground/soft.h"

namespace vh::sim::nav {

namespace {

bool isInTheWay(const World& world, CellIndex cell, std::uint64_t key) {
    const Soft& soft = world.navigator->soft;
    switch (soft.softKind[at(cell)]) {
        case SoftKind::Free:
            return false;
        case SoftKind::Keyed:
            return soft.shownAt(cell).key != key;
        case SoftKind::Liftable: {
            const Unit* const flyer = world.unit(soft.softOwner[at(cell)]);
            return !flyer || !world.allied(flyer->owner, playerOfSoftKey(key));
        }
        default:
            return true;
    }
}

}  // namespace

bool SoftView::anyCellBlocks(Cell corner) const {
    const Box cells = boxOf({corner.x, corner.z, footprintX, footprintZ}).clipped(width, height);
    for (std::int32_t z = cells.minZ; z <= cells.maxZ; ++z)
        for (std::int32_t x = cells.minX; x <= cells.maxX; ++x)
            if (isInTheWay(*world, indexOf({x, z}, width), key)) return true;
    return false;
}

}  // namespace vh::sim::nav
