#include "sim/planes/terrain.h"

#include <algorithm>
#include <stdexcept>
#include <string>

namespace vh::sim {

namespace {

constexpr NavLimits landLimits{30, 30, 20, -10000};
constexpr NavLimits seaLimits{255, 255, 10000, 13};
constexpr NavLimits hoverLimits{30, 255, 10000, -10000};

// For each corner, what `combine` makes of its column's range, that of the column before and the one after. A
// column's range covers the rows from `above` the corner to one below. Beyond the border the last row and
// column go on for ever.
template <class T, class Combine>
SharedArray<T> overCorners(std::span<const std::uint8_t> heights, std::int32_t width, std::size_t above,
                           Combine combine) {
    SharedArray<T> plane(heights.size(), T{});
    T* out = plane.edit();
    const auto columns = static_cast<std::size_t>(width);
    const std::size_t rows = columns ? heights.size() / columns : 0;
    std::vector<HeightRange> ranges(columns);
    for (std::size_t z = 0; z < rows; ++z) {
        const std::uint8_t* const here = &heights[z * columns];
        const std::uint8_t* const north = &heights[(z >= above ? z - above : 0) * columns];
        const std::uint8_t* const south = &heights[std::min(z + 1, rows - 1) * columns];
        for (std::size_t x = 0; x < columns; ++x) {
            ranges[x] = HeightRange::of(north[x]) | HeightRange::of(here[x]) | HeightRange::of(south[x]);
        }
        for (std::size_t x = 0; x < columns; ++x) {
            *out++ = combine(ranges[x ? x - 1 : 0], ranges[x], ranges[std::min(x + 1, columns - 1)]);
        }
    }
    return plane;
}

SharedArray<HeightRange> cellHeightsOf(std::span<const std::uint8_t> heights, std::int32_t width) {
    return overCorners<HeightRange>(
        heights, width, 0, [](HeightRange, HeightRange here, HeightRange east) { return here | east; });
}

SharedArray<std::uint8_t> slopesOf(std::span<const std::uint8_t> heights, std::int32_t width) {
    return overCorners<std::uint8_t>(heights, width, 1,
                                     [](HeightRange west, HeightRange here, HeightRange east) {
                                         const HeightRange all = west | here | east;
                                         return static_cast<std::uint8_t>(all.highest - all.lowest);
                                     });
}

SharedArray<std::uint8_t> depthsOf(std::span<const std::uint8_t> heights, std::int32_t seaLevel) {
    SharedArray<std::uint8_t> plane(heights);
    std::transform(heights.begin(), heights.end(), plane.edit(), [seaLevel](std::uint8_t ground) {
        return static_cast<std::uint8_t>(std::clamp<std::int64_t>(std::int64_t{seaLevel} - ground, 0, 255));
    });
    return plane;
}

// A block and its neighbours: a flyer climbs before a hill, not into it.
SharedArray<std::uint8_t> flightHeightsOf(std::span<const std::uint8_t> heights, std::int32_t width,
                                          std::int32_t height, std::int32_t seaLevel) {
    const std::int32_t columns = (width + 7) / 8, rows = (height + 7) / 8;
    SharedArray<std::uint8_t> blocks;
    blocks.assign(static_cast<std::size_t>(columns) * static_cast<std::size_t>(rows),
                  static_cast<std::uint8_t>(std::clamp(seaLevel, 0, 255)));
    std::uint8_t* block = blocks.edit();
    for (std::int32_t row = 0; row < rows; ++row)
        for (std::int32_t column = 0; column < columns; ++column, ++block)
            eachCell({8 * column - 8, 8 * row - 8, 25, 25}, width, height,
                     [&](std::size_t cell) { *block = std::max(*block, heights[cell]); });
    return blocks;
}

}  // namespace

void setTerrain(Terrain& terrain, std::span<const std::uint8_t> heights, std::int32_t width,
                std::int32_t height, std::int32_t seaLevel, std::span<const std::uint16_t> featureCodes) {
    if (width < 0 || height < 0 || width > maxMapCells || height > maxMapCells) {
        throw std::runtime_error("the map has " + std::to_string(width) + " x " + std::to_string(height) +
                                 " cells; a match can use at most " + std::to_string(maxMapCells) +
                                 " on a side");
    }
    const std::size_t cells = static_cast<std::size_t>(width) * static_cast<std::size_t>(height);
    if (heights.size() != cells) throw std::runtime_error("the map has not one height for each cell");

    terrain.mapFeatureCells.clear();
    terrain.mapFeatureTypes.clear();
    terrain.mapFeatureNames.clear();
    terrain.mapFeaturePlane.clear();
    ++terrain.blockingRevision;

    // Heights are bytes: such a sea covers all of them or none, and sums with it stay small.
    seaLevel = std::clamp(seaLevel, -32768, 32767);
    terrain.mapWidth = width;
    terrain.mapHeight = height;
    terrain.seaLevel = seaLevel;
    terrain.heights = SharedArray<std::uint8_t>(heights);
    terrain.cellHeights = cellHeightsOf(heights, width);
    terrain.sightHeights = sightHeightsOf(heights, width, height, seaLevel);
    terrain.slopePlane = slopesOf(heights, width);
    terrain.depthPlane = depthsOf(heights, seaLevel);
    terrain.flightHeights = flightHeightsOf(heights, width, height, seaLevel);

    terrain.roadCells.clear();
    terrain.blockOverlay.assign(cells, 0);
    if (featureCodes.size() == cells) {
        if (std::find(featureCodes.begin(), featureCodes.end(), cell_code::road) != featureCodes.end()) {
            terrain.roadCells.assign(cells, 0);
        }
        std::uint8_t* const roads = terrain.roadCells.edit();
        for (std::size_t i = 0; i < cells; ++i) {
            if (featureCodes[i] == cell_code::road) roads[i] = 1;
            if (featureCodes[i] == cell_code::blocker) terrain.blockOverlay[i] = 1;
        }
    }

    const auto gridOf = [&](const SharedArray<HeightRange>& ranges, const NavLimits& limits) {
        return NavGrid({ranges.begin(), ranges.size()}, width, height, seaLevel, limits);
    };
    terrain.landNav = gridOf(terrain.cellHeights, landLimits);
    terrain.seaNav = gridOf(terrain.cellHeights, seaLimits);
    terrain.hoverNav = gridOf(terrain.cellHeights, hoverLimits);
    const HeightRange sea = HeightRange::of(static_cast<std::uint8_t>(std::clamp(seaLevel, 0, 255)));
    SharedArray<HeightRange> surface = terrain.cellHeights;
    std::transform(surface.begin(), surface.end(), surface.edit(), [sea](HeightRange cell) {
        return HeightRange{std::max(cell.lowest, sea.lowest), std::max(cell.highest, sea.highest)};
    });
    terrain.surfaceNav = gridOf(surface, hoverLimits);

    terrain.classNavs.clear();
    terrain.navClassKeys.clear();
    terrain.navClassOfType.clear();
    terrain.navClassesReady = false;
    terrain.searchPlanes.clear();
    terrain.activeSearchPlane = -1;
    terrain.bindGrids();
}

std::int32_t groundHeightAt(const Terrain& terrain, Fixed x, Fixed z) {
    const std::uint8_t* const heights = terrain.heights.data();
    return retailTerrainHeight(x, z, terrain.mapWidth, terrain.mapHeight,
                               [&](std::int32_t cellX, std::int32_t cellZ) {
                                   return std::int32_t{heights[cellZ * terrain.mapWidth + cellX]};
                               });
}

}  // namespace vh::sim
