#pragma once

#include "sim/core/cells.h"
#include "sim/world/unit.h"

#include <array>
#include <cstdint>
#include <optional>
#include <span>

// Asks idle units to make room: yieldsToSite() in planes/build_site.h tells which of them do.
namespace vh::sim {

class World;

// A point on the map, in whole map units.
struct MapPoint {
    std::int32_t x = 0, z = 0;
    constexpr bool operator==(const MapPoint&) const = default;
};
struct MapRect {  // without the right and lower edge
    std::int32_t x0 = 0, x1 = 0, z0 = 0, z1 = 0;
};
constexpr bool overlap(const MapRect& a, const MapRect& b) {
    return a.x0 < b.x1 && b.x0 < a.x1 && a.z0 < b.z1 && b.z0 < a.z1;
}
constexpr MapRect groundOf(const CellRect& cells) {
    return {cellSize * cells.x, cellSize * (cells.x + cells.width), cellSize * cells.z,
            cellSize * (cells.z + cells.height)};
}

namespace build {

// Where a unit may go that has to leave a rectangle.
struct OutsideQuery {
    MapRect rect;
    MapPoint near;
    std::array<bool, 4> avoid{};          // left, right, top, bottom: sides that are the last resort
    std::span<const CellRect> claimed{};  // places that others were sent to
};
std::optional<MapPoint> pointOutside(const World& world, const Unit& unit, const OutsideQuery& query);

CellRect bodyAt(const Unit& unit, MapPoint point);
// Whether the unit can get to the point, and nobody else stands there or was sent there.
bool isFreeSpot(const World& world, const Unit& unit, MapPoint spot, std::span<const CellRect> claimed);

// Sends the unit to the point. A guard comes back to its ward afterwards.
void stepAside(World& world, Unit& unit, MapPoint to);

// The builder's idle friends leave the site of a building that is to stand at this point. Returns whether any
// of them is on his way: from the middle of an army that takes long.
bool clearBuildSite(World& world, const Unit& builder, const UnitType* type, Fixed x, Fixed z);

// Each time may cost many searches, so of the builders that wait for one site only a few ask. Returns the
// order of the one that will wait longest, or null when this builder has to ask as well.
const Order* askedByOthers(const World& world, const Unit& builder, const Order& order);

// Whether the player owns everybody who stands on the site.
bool isOwnCrowd(const World& world, int player, const CellRect& site);

// The builder itself has to get off the site: the best cell round it is cleared of those who stand there.
void clearSiteExit(World& world, const Unit& unit, const RetailRectGoal& goal);

}  // namespace build
}  // namespace vh::sim
