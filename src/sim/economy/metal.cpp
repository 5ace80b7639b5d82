/*
 * Keeps the metal of each map cell as one byte, in a plane that is made only when a deposit is
 * first stamped. Until then cellMetal answers with the default for any cell on the map.
 */
#include "sim/economy/metal.h"

#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim {

void stampFeatureMetal(Economy& economy, const CellRect& cells, std::int32_t metal, std::int32_t mapWidth,
                       std::int32_t mapHeight) {
    if (mapWidth <= 0 || mapHeight <= 0 || metal == 0) return;
    // A plane of another size is filled anew with the default, which drops the deposits stamped on
    // it before.
    if (economy.metalPlane.empty() || economy.metalPlaneWidth != mapWidth ||
        economy.metalPlaneHeight != mapHeight) {
        economy.metalPlaneWidth = mapWidth;
        economy.metalPlaneHeight = mapHeight;
        economy.metalPlane.assign(static_cast<std::size_t>(mapWidth) * static_cast<std::size_t>(mapHeight),
                                  economy.defaultMetal);
    }
    std::uint8_t* const plane = economy.metalPlane.edit();
    // A feature without a footprint still marks one cell. The value replaces what the cell had, so
    // of two overlapping deposits the later one counts.
    eachCell({cells.x, cells.z, std::max(cells.width, 1), std::max(cells.height, 1)}, mapWidth, mapHeight,
             [&](std::size_t cell) { plane[cell] = static_cast<std::uint8_t>(metal); });
}

std::uint8_t cellMetal(const World& world, Cell cell) {
    const NavGrid& map = world.terrain.landNav;
    if (!map.contains(cell)) return 0;
    const Economy& economy = world.economy;
    return economy.metalPlane.empty() ? economy.defaultMetal : economy.metalPlane[map.indexOf(cell)];
}

}  // namespace vh::sim
