#include "sim/combat/ranges.h"

#include "sim/combat/aiming.h"
#include "sim/core/cells.h"
#include "sim/planes/spatial.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <cstdlib>

namespace vh::sim::combat {
namespace {

constexpr std::int32_t pointBlank = 64;  // map units: nothing has room to stand in between

const Weapon& weaponOf(const Unit& unit, int slot) {
    return unit.type->weapons[static_cast<std::size_t>(slot)];
}

bool within(const Point3& from, const Point3& to, std::int64_t range) {
    return distanceSq(from[0], from[2], to[0], to[2]) <= range * range;
}

// A range of 0 is none at all for weapons that need no aiming.
bool arcReaches(const World& world, const Point3& from, const Point3& to, const Weapon& weapon) {
    if (weapon.launchKind != launch_kind::none)
        return within(from, to, weapon.range) && vhArcReaches(world, from, to, weapon);
    return (weapon.range == 0 || within(from, to, weapon.range)) &&
           retailBallisticPitch(world, from, to, weapon).has_value();
}

}  // namespace

bool fliesInArc(const Weapon& weapon) {
    return weapon.has(WeaponFlag::Ballistic) && weapon.guidanceKind == guidance_kind::none &&
           !weapon.has(WeaponFlag::BeamWeapon);
}

bool ballisticInRange(const World& world, const Point3& from, const Unit& target, const Weapon& weapon) {
    return arcReaches(world, from, placeOf(target), weapon);
}

bool slotInRange(const World& world, const Unit& shooter, const Unit& target, int slot) {
    const Weapon& weapon = weaponOf(shooter, slot);
    if (fliesInArc(weapon)) return ballisticInRange(world, placeOf(shooter), target, weapon);
    return within(placeOf(shooter), placeOf(target), weapon.range);
}

bool vhWeaponReach(const World& world, const Unit& shooter, const Unit& target, int slot) {
    const Weapon& weapon = weaponOf(shooter, slot);
    const Point3 from = placeOf(shooter), to = placeOf(target);
    if (!within(from, to, weapon.range)) return false;
    if (weapon.has(WeaponFlag::WaterWeapon))
        return swimsTo(world, target) && slotInRange(world, shooter, target, slot);
    if (isSubmerged(world, shooter) || isSubmerged(world, target)) return false;
    if (weapon.has(WeaponFlag::ToAirWeapon) && target.flightState != flight_state::airborne) return false;
    if (!weapon.has(WeaponFlag::Ballistic)) return true;
    return vhArcReaches(world, from, to, weapon) &&
           (weapon.launchKind != launch_kind::none || slotInRange(world, shooter, target, slot));
}

bool vhRangeGate(const World& world, const Unit& shooter, const Point3& point, const Weapon& weapon) {
    const Point3 from = placeOf(shooter);
    return within(from, point, weapon.range) &&
           (weapon.has(WeaponFlag::WaterWeapon) || !isSubmerged(world, shooter)) &&
           (!weapon.has(WeaponFlag::Ballistic) || vhArcReaches(world, from, point, weapon));
}

bool slotReachesPoint(const World& world, const Unit& shooter, const Point3& point, int slot) {
    const Weapon& weapon = weaponOf(shooter, slot);
    if (weapon.launchKind != launch_kind::none) return vhRangeGate(world, shooter, point, weapon);
    if (fliesInArc(weapon)) return arcReaches(world, placeOf(shooter), point, weapon);
    return weapon.range == 0 || within(placeOf(shooter), point, weapon.range);
}

bool firesOverWater(const UnitType& shooter, const UnitType& target) {
    return shooter.moveKind == MoveKind::Naval || target.moveKind == MoveKind::Naval;
}

bool combatLineOfSight(const World& world, const UnitType& type, Fixed x, Fixed z, const Unit& target) {
    const NavGrid& grid = firesOverWater(type, *target.type) ? world.terrain.seaNav : world.terrain.landNav;
    const auto radius = [](const UnitType& body) { return std::max(body.footprintX, body.footprintZ) / 2; };
    return grid.empty() || grid.obstacleLosBetween(x.toFloat(), z.toFloat(), target.x.toFloat(),
                                                   target.z.toFloat(), radius(type), radius(*target.type));
}

bool shotBlockedHere(const Unit& shooter, const Unit& target) {
    constexpr int shotsToBelieve = 3, sameSpot = 16;
    const UnitBlocked& memory = shooter.blocked;
    const auto isNear = [](Fixed now, std::int16_t then) {
        return std::abs(now.floorInt() - then) <= sameSpot;
    };
    return memory.noArcTargetId == target.id && memory.noArcCount >= shotsToBelieve &&
           isNear(target.x, memory.noArcTargetX) && isNear(target.z, memory.noArcTargetZ) &&
           isNear(shooter.x, memory.noArcShooterX) && isNear(shooter.z, memory.noArcShooterZ);
}

bool needsClearLine(const UnitType& shooter, const Weapon& weapon, const UnitType& target) {
    return weapon.range > pointBlank && !fliesInArc(weapon) && !weapon.has(WeaponFlag::NoExplode) &&
           !weapon.has(WeaponFlag::VLaunch) && !shooter.canFly && !target.canFly;
}

bool slotClearShot(const World& world, const Unit& shooter, const Unit& target, int slot) {
    return !shotBlockedHere(shooter, target) &&
           (!needsClearLine(*shooter.type, weaponOf(shooter, slot), *target.type) ||
            combatLineOfSight(world, *shooter.type, shooter.x, shooter.z, target));
}

bool isSubmerged(const World& world, const Unit& unit) {
    const std::int32_t sea = world.terrain.seaLevel;
    return sea > 0 && sea >= unit.type->modelTopUnits() + heightOf(unit).floorInt();
}

// Torpedoes stay in the water, and pass under what hovers above it.
bool swimsTo(const World& world, const Unit& target) {
    const std::int32_t sea = world.terrain.seaLevel, height = heightOf(target).floorInt();
    if (!target.type->floater && height > sea) return false;
    return !target.type->canHover || sea >= target.type->modelTopUnits() / 2 + height;
}

bool aimPointSubmerged(const World& world, const Weapon& weapon, const Unit& target) {
    const std::int32_t sea = world.terrain.seaLevel;
    if (weapon.has(WeaponFlag::WaterWeapon) || weapon.has(WeaponFlag::UnitsOnly) ||
        world.rules.noSeaLevelTrigger || target.type->canFly || target.groundHeight >= Fixed::fromInt(sea) ||
        world.terrain.heights.empty() || groundHeightAt(world.terrain, target.x, target.z) >= sea)
        return false;
    return sweetSpot(world, target.id)[1].floorInt() < sea;
}

bool safeNukeRule(const World& world, const Unit& shooter, const Weapon& weapon) {
    return weapon.has(WeaponFlag::CommandFire) && weapon.has(WeaponFlag::Stockpile) &&
           world.isPlayer(shooter.owner) &&
           world.roster.players[static_cast<std::size_t>(shooter.owner)].safeNukes;
}

bool nukeTargetSafe(const World& world, const Unit& shooter, const Unit& target, const Weapon& weapon) {
    const std::int32_t radius = weapon.areaOfEffect + 160;
    bool safe = true;
    spatial::forUnitsNear(world, target.x, target.z, radius, [&](std::size_t index) {
        const Unit& other = world.roster.units[index];
        const std::int64_t dx = other.x.floorInt() - target.x.floorInt(),
                           dz = other.z.floorInt() - target.z.floorInt();
        safe = !other.alive() || !world.allied(other.owner, shooter.owner) ||
               dx * dx + dz * dz > std::int64_t{radius} * radius;
        return safe;
    });
    return safe;
}

}  // namespace vh::sim::combat
