#include "client/view/ground.h"

#include "data/maps/tnt.h"
#include "sim/core/cells.h"
#include "sim/planes/terrain_height.h"
#include "sim/types/unit_type.h"

#include <algorithm>
#include <cmath>

namespace vh::client {

namespace {

constexpr int cellUnits = 16;
constexpr int flyerCells = 8;  // Cells along a block of the flyer ground.
constexpr int wallHeight = 24, wallScanRows = 12;

// The whole part, from 0 to `most`. Not a number gives 0.
int wholeWithin(float value, int most) {
    return value > 0 ? static_cast<int>(std::min(value, static_cast<float>(most))) : 0;
}

}  // namespace

Ground::Ground(std::vector<std::uint8_t> cellHeights, int cellsWide, int cellsHigh, int seaHeight) {
    if (cellsWide < 2 || cellsHigh < 2 || std::ssize(cellHeights) != std::ptrdiff_t{cellsWide} * cellsHigh)
        return;
    plane = std::move(cellHeights);
    columns = cellsWide, rows = cellsHigh, sea = seaHeight;
    highest = std::max<int>(*std::ranges::max_element(plane), sea);
    buildFlyerGround();
}

Ground::Ground(const tnt::Map& map) : Ground(map.heights, map.width, map.height, map.seaLevel) {}

void Ground::buildFlyerGround() {
    flyerColumns = (columns + flyerCells - 1) / flyerCells;
    flyerRows = (rows + flyerCells - 1) / flyerCells;
    std::vector<std::uint8_t> own(static_cast<std::size_t>(flyerColumns * flyerRows),
                                  static_cast<std::uint8_t>(std::clamp(sea, 0, 255)));
    for (int row = 0; row < rows; ++row)
        for (int column = 0; column < columns; ++column) {
            std::uint8_t& top =
                own[static_cast<std::size_t>(row / flyerCells * flyerColumns + column / flyerCells)];
            top = std::max(top, static_cast<std::uint8_t>(at(column, row)));
        }
    flyerPlane = own;
    for (int row = 0; row < flyerRows; ++row)
        for (int column = 0; column < flyerColumns; ++column) {
            std::uint8_t& top = flyerPlane[static_cast<std::size_t>(row * flyerColumns + column)];
            sim::eachCell({column - 1, row - 1, 3, 3}, flyerColumns, flyerRows,
                          [&](std::size_t near) { top = std::max(top, own[near]); });
        }
}

float Ground::heightAbove(WorldPoint point) const {
    if (plane.empty()) return 0;
    // The last row and column have no corners beyond them.
    const auto x = sim::Fixed::fromInt(wholeWithin(point.x, (columns - 1) * cellUnits - 1));
    const auto z = sim::Fixed::fromInt(wholeWithin(point.z, (rows - 1) * cellUnits - 1));
    return static_cast<float>(sim::retailTerrainHeight(
        x, z, columns, rows, [this](int column, int row) { return at(column, row); }));
}

float Ground::terrainLift(WorldPoint point) const { return std::floor(heightAbove(point) * heightRise); }

int Ground::cellHeight(WorldPoint point) const {
    if (plane.empty()) return 0;
    return at(wholeWithin(point.x / cellUnits, columns - 1), wholeWithin(point.z / cellUnits, rows - 1));
}

bool Ground::isWater(WorldPoint point) const {
    const bool onMap = point.x >= 0 && point.z >= 0 && point.x < static_cast<float>(columns * cellUnits) &&
                       point.z < static_cast<float>(rows * cellUnits);
    return onMap && cellHeight(point) < sea;
}

float Ground::flyerGround(WorldPoint point) const {
    if (flyerPlane.empty()) return 0;
    constexpr float block = flyerCells * cellUnits;
    return flyerPlane[static_cast<std::size_t>(wholeWithin(point.z / block, flyerRows - 1) * flyerColumns +
                                               wholeWithin(point.x / block, flyerColumns - 1))];
}

float Ground::waterSink(const sim::UnitType* type, WorldPoint point) const {
    if (!type || !(type->floater || type->canHover) || plane.empty()) return 0;
    const float ground = heightAbove(point);
    const auto afloat = static_cast<float>(sea - (type->waterline & 0xFF));
    const float level = type->floater ? afloat : std::max(afloat, ground);
    return std::floor(ground * heightRise) - std::floor(level * heightRise);
}

// What is drawn here is as high as it lies further south. Walks south until nothing can be that high.
WorldPoint Ground::groundAt(WorldPoint ofPicture) const {
    if (plane.empty()) return ofPicture;
    const auto surfaceAbove = [&](int height) {
        const auto level = static_cast<float>(height);
        const float surface = heightAbove({ofPicture.x, ofPicture.z + heightRise * level});
        return std::max(static_cast<float>(sea), surface) - level;
    };
    float found = 0, before = surfaceAbove(0);
    for (int height = 1; height <= highest + 1; ++height) {
        const float now = surfaceAbove(height);
        if (before > 0 && now <= 0) found = static_cast<float>(height - 1) + before / (before - now);
        before = now;
    }
    return {std::clamp(ofPicture.x, 0.0f, static_cast<float>(columns * cellUnits - 1)),
            std::clamp(ofPicture.z + heightRise * found, 0.0f, static_cast<float>(rows * cellUnits - 1))};
}

float Ground::wallOcclusionY(const Camera& camera, WorldPoint point) const {
    if (plane.empty()) return noWall;
    const int column = wholeWithin(point.x / cellUnits, columns - 1);
    const int own = wholeWithin(point.z / cellUnits, rows - 1);
    float top = noWall;
    for (int row = own + 1; row <= own + wallScanRows && row < rows; ++row) {
        if (at(column, row) <= at(column, own) + wallHeight) continue;
        const WorldPoint foot{point.x, static_cast<float>(row * cellUnits)};
        top = std::min(top, camera.project(foot, static_cast<float>(at(column, row)) * heightRise).y);
    }
    return top;
}

}  // namespace vh::client
