#include "sim/economy/metal.h"

#include "sim/economy/economy_state.h"

#include <algorithm>

namespace vh::sim {

void stampFeatureMetal(Economy& economy, const CellRect& cells, std::int32_t metal, std::int32_t mapWidth,
                       std::int32_t mapHeight) {
    if (mapWidth <= 0 || mapHeight <= 0 || metal == 0) return;
    if (economy.metalPlane.empty() || economy.metalPlaneWidth != mapWidth ||
        economy.metalPlaneHeight != mapHeight) {
        economy.metalPlaneWidth = mapWidth;
        economy.metalPlaneHeight = mapHeight;
        economy.metalPlane.assign(static_cast<std::size_t>(mapWidth) * static_cast<std::size_t>(mapHeight),
                                  economy.defaultMetal);
    }
    eachCell({cells.x, cells.z, std::max(cells.width, 1), std::max(cells.height, 1)}, mapWidth, mapHeight,
             [&](std::size_t cell) { economy.metalPlane[cell] = static_cast<std::uint8_t>(metal); });
}

std::uint8_t cellMetal(const Economy& economy, Cell cell) {
    const bool onPlane =
        cell.x >= 0 && cell.z >= 0 && cell.x < economy.metalPlaneWidth && cell.z < economy.metalPlaneHeight;
    if (economy.metalPlane.empty()) return economy.defaultMetal;
    return onPlane ? economy.metalPlane[static_cast<std::size_t>(cell.z * economy.metalPlaneWidth + cell.x)]
                   : 0;
}

}  // namespace vh::sim
