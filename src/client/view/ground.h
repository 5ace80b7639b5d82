#pragma once

#include "client/view/camera.h"

#include <cstdint>
#include <vector>

namespace vh::sim {
struct UnitType;
}
namespace vh::tnt {
struct Map;
}

namespace vh::client {

// The heights of the map, for drawing and picking. It never changes after it is made, so any thread may ask.
// Heights are whole numbers from 0 to 255; a lift is a height's way up the picture, in world units.
class Ground {
  public:
    Ground() = default;  // Level and endless.
    Ground(std::vector<std::uint8_t> cellHeights, int cellsWide, int cellsHigh, int sea);
    explicit Ground(const tnt::Map& map);

    int width() const { return columns; }  // In cells of 16 world units.
    int height() const { return rows; }
    int seaLevel() const { return sea; }
    const std::vector<std::uint8_t>& heights() const { return plane; }

    // As the simulation finds it. A point off the map has the height of the nearest edge.
    float heightAbove(WorldPoint point) const;
    float terrainLift(WorldPoint point) const;
    float mostLift() const {
        return static_cast<float>(highest + 1) * heightRise;
    }  // Of any ground or water.
    // The height of the point's cell, which is how the fog takes it.
    int cellHeight(WorldPoint point) const;
    bool isWater(WorldPoint point) const;  // False off the map.

    // The highest ground or water for 128 units around: aircraft are drawn above this, not above every bump.
    float flyerGround(WorldPoint point) const;
    // How much lower than on the ground a ship or hovercraft is drawn: negative over deep water.
    float waterSink(const sim::UnitType* type, WorldPoint point) const;

    // The ground, or the water, that is drawn at a point of the picture; of several, the one in front.
    WorldPoint groundAt(WorldPoint ofPicture) const;
    WorldPoint pickWorld(const Camera& camera, ViewPoint point) const { return groundAt(camera.flat(point)); }

    // The view's y of the top of a wall that stands before the point; noWall when there is none.
    static constexpr float noWall = 1e9f;
    float wallOcclusionY(const Camera& camera, WorldPoint point) const;

  private:
    int at(int column, int row) const { return plane[static_cast<std::size_t>(row * columns + column)]; }
    void buildFlyerGround();

    std::vector<std::uint8_t> plane;
    int columns = 0, rows = 0, sea = 0, highest = -1;
    std::vector<std::uint8_t> flyerPlane;
    int flyerColumns = 0, flyerRows = 0;
};

}  // namespace vh::client
