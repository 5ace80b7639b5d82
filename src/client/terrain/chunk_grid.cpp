/*
 * Converts between map pixels, screen pixels and grid squares for a `MapWindow`.
 */
#include "client/terrain/chunk_grid.h"

#include "base/numbers.h"

#include <cmath>

namespace vh::terrain {

float MapWindow::screenX(int mapX) const { return std::round((float(mapX) - x) * zoom); }

float MapWindow::screenY(int mapZ) const { return std::round((float(mapZ) - z) * zoom); }

GridRange MapWindow::touched(int side, const GridRange& all) const {
    const auto square = [side](float at, int first, int last) {
        // Clamping puts a window beyond the map onto its nearest squares, so `all` must not be
        // empty.
        return std::clamp(toInt32(std::floor(at / float(side))), first, last);
    };
    return {square(x, all.left, all.right), square(z, all.top, all.bottom),
            square(x + mapWidth(), all.left, all.right), square(z + mapHeight(), all.top, all.bottom)};
}

}  // namespace vh::terrain
