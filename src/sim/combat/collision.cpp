#include "sim/combat/collision.h"

#include "sim/combat/shots.h"
#include "sim/core/prefetch.h"
#include "sim/planes/bodies.h"
#include "sim/planes/features.h"
#include "sim/types/unit_type.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::combat {
namespace {

Fixed topOf(const Unit& unit) { return heightOf(unit) + Fixed::fromRaw(unit.type->modelTop); }

// A target as broad as it is long hides the ground under it. Of others a corner may lie behind a rock.
bool besideTarget(const Unit& target, Fixed x, Fixed z) {
    const std::int32_t sideX = target.type->footprintX, sideZ = target.type->footprintZ;
    if (sideX == sideZ) return false;
    const auto apart = [](Fixed a, Fixed b) { return std::abs((a - b).floorInt()); };
    const std::int32_t radius = 8 * std::max(sideX, sideZ) + 8;
    return distanceSq(x, z, target.x, target.z) > std::int64_t{radius} * radius ||
           apart(x, target.x) > 8 * sideX + 8 || apart(z, target.z) > 8 * sideZ + 8;
}

// All but units.
Contact obstacleAt(const World& world, const Point3& at, Fixed& climb, const Weapon& weapon) {
    const Terrain& terrain = world.terrain;
    const Cell cell = cellAt(at[0], at[2]);
    if (!terrain.landNav.contains(cell)) return Contact::MapEdge;
    if (weapon.has(WeaponFlag::UnitsOnly)) return Contact::Nothing;

    const std::int32_t height = at[1].floorInt();
    const std::int32_t ground = terrain.cellHeights[terrain.landNav.indexOf(cell)].lowest;
    const RetailMapFeatureType* const feature = features::typeAt(terrain, cell);
    if (feature && height < ground + feature->height) return Contact::Hit;
    if (height >= ground) {
        const bool stopsAtWater = !weapon.has(WeaponFlag::WaterWeapon) && !world.rules.noSeaLevelTrigger;
        return stopsAtWater && height < terrain.seaLevel ? Contact::Hit : Contact::Nothing;
    }
    if (!weapon.has(WeaponFlag::GroundBounce)) return Contact::Hit;
    climb = Fixed::fromRaw(-(climb.raw() >> 2));
    return Contact::Nothing;
}

}  // namespace

const Unit* flyerAt(const World& world, Cell cell) {
    const RetailAirOccupancy& air = world.movement.airCells;
    if (cell.x < 0 || cell.z < 0 || cell.x >= air.width || cell.z >= air.height) return nullptr;
    const Unit* const flyer = world.unit(air.cells[static_cast<std::size_t>(cell.z * air.width + cell.x)]);
    return flyer && flyer->type && flyer->alive() && flyer->carrierId == 0 ? flyer : nullptr;
}

Collision collisionAt(const World& world, const Point3& at, Fixed& climb, const Weapon& weapon,
                      std::int32_t ownerPlayer) {
    const Cell cell = cellAt(at[0], at[2]);
    if (!world.terrain.landNav.contains(cell)) return {Contact::MapEdge};

    const Unit* const body = SearchBodyRect(world, {cell.x, cell.z, 1, 1}).at(cell);
    if (body && body->owner != ownerPlayer && at[1] < topOf(*body)) return {Contact::Hit, body->id};

    const Unit* const flyer = flyerAt(world, cell);
    if (flyer && flyer->owner != ownerPlayer && at[1] >= flyer->flightHeight && at[1] <= topOf(*flyer))
        return {Contact::Hit, flyer->id};
    return {obstacleAt(world, at, climb, weapon)};
}

void prefetchCollision(const World& world, Fixed x, Fixed z) {
    const Terrain& terrain = world.terrain;
    const Cell cell = cellAt(x, z);
    if (!terrain.landNav.contains(cell)) return;
    const auto index = static_cast<std::size_t>(terrain.landNav.indexOf(cell));
    const auto send = [&](const auto& plane) {
        if (index < plane.size()) prefetch(plane.data() + index);
    };
    send(terrain.cellHeights);
    send(terrain.mapFeatureCells);
    send(world.movement.groundCells);
    send(world.movement.airCells.cells);
}

bool chordClear(const World& world, const Point3& from, const Point3& to, const Weapon& weapon,
                std::int64_t nearStart, std::int64_t nearEnd, const Unit& target) {
    constexpr std::int64_t step = 4;  // map units
    if (weapon.has(WeaponFlag::UnitsOnly)) return true;
    std::array<std::int64_t, 3> way{};
    for (std::size_t axis = 0; axis < 3; ++axis) way[axis] = std::int64_t{to[axis].raw()} - from[axis].raw();

    const std::int64_t samples = std::max(std::abs(way[0]) >> 16, std::abs(way[2]) >> 16) / step;
    for (std::int64_t i = 1; i <= samples; ++i) {
        Point3 at = from;
        for (std::size_t axis = 0; axis < 3; ++axis)
            at[axis] += Fixed::fromRaw(saturate32(way[axis] * i / (samples + 1)));
        if (distanceSq(at[0], at[2], from[0], from[2]) <= nearStart * nearStart) continue;
        const bool nearTarget = distanceSq(at[0], at[2], to[0], to[2]) <= nearEnd * nearEnd;
        if (nearTarget && !besideTarget(target, at[0], at[2])) continue;
        Fixed climb;
        if (obstacleAt(world, at, climb, weapon) != Contact::Nothing) return false;
    }
    return true;
}

}  // namespace vh::sim::combat
