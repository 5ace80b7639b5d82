#include "sim/combat/aiming.h"

#include "sim/core/trig.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>

namespace vh::sim::combat {
namespace {

constexpr int killsToLead = 6;

Point3 velocityOf(const Unit& unit) {
    if (unit.type->canFly)
        return {unit.flight.velocity.x, unit.flight.velocity.height, unit.flight.velocity.z};
    return vhShotVelocity(static_cast<Bam>(unit.heading + 0x8000), 0, unit.speed);
}

}  // namespace

Point3 vhLeadPoint(const World& world, const Unit& shooter, const Unit& target, const Weapon& weapon) {
    Point3 point = sweetSpot(world, target.id);
    if (target.type->maxVelocity.raw() < 1 || weapon.weaponVelocity.raw() < 1) return point;
    const double dx = (shooter.x - point[0]).raw(), dy = (heightOf(shooter) - point[1]).raw(),
                 dz = (shooter.z - point[2]).raw();
    // Four fifths of the flight: all of it would miss whoever slows down.
    const double flight = std::sqrt(dx * dx + dy * dy + dz * dz) / weapon.weaponVelocity.raw();
    const std::int64_t ticks = toInt32(flight * 0.8 * 65536);  // 16.16
    const Point3 velocity = velocityOf(target);
    for (std::size_t axis = 0; axis < 3; ++axis)
        point[axis] += Fixed::fromRaw(saturate32((velocity[axis].raw() * ticks) >> 16));
    return point;
}

Point3 pointAimPoint(const World& world, RetailGroundPoint point) {
    const Fixed x = Fixed::fromInt(point.x), z = Fixed::fromInt(point.z);
    const std::int32_t ground = groundHeightAt(world.terrain, x, z);
    return {x, Fixed::fromInt(std::max(ground, world.terrain.seaLevel)), z};
}

Point3 vhTargetPoint(const World& world, const Unit& shooter, const WeaponTarget& target,
                     const Weapon& weapon) {
    if (!target.unit) return target.point;
    if (shooter.hits.kills < killsToLead || weapon.has(WeaponFlag::Cruise))
        return sweetSpot(world, target.unit->id);
    return vhLeadPoint(world, shooter, *target.unit, weapon);
}

std::optional<AimAngles> vhAimAngles(const World& world, const Unit& unit, const Weapon& weapon,
                                     const Point3& from, const Point3& to, bool direct) {
    const ShotCourse course = straightCourse(from, to);
    AimAngles angles{.yaw = static_cast<std::int16_t>(course.heading - unit.heading - 0x8000),
                     .pitch = static_cast<std::int16_t>(course.pitch)};
    if (direct) return angles;
    if (!weapon.has(WeaponFlag::Ballistic)) {
        const bool straight = weapon.has(WeaponFlag::LineOfSight) || weapon.has(WeaponFlag::SelfProp);
        return straight ? std::optional(angles) : std::nullopt;
    }
    const auto pitch = vhBallisticPitch(world, from, to, weapon);
    if (!pitch) return {};
    angles.pitch = *pitch;
    return angles;
}

std::optional<WeaponAim> queryWeaponAim(const World& world, const Unit& shooter, const Unit& target,
                                        int slot) {
    const auto index = static_cast<std::size_t>(slot);
    if (!shooter.type || slot < 0 || index >= shooter.type->weapons.size() || !target.type ||
        !target.alive() || target.health <= Fixed())
        return {};
    const Weapon& weapon = shooter.type->weapons[index];
    const Point3 from = muzzlePoint(world, shooter.id, slot);
    const Point3 to = vhLeadPoint(world, shooter, target, weapon);
    const ShotCourse course = straightCourse(from, to);
    WeaponAim aim{.facing = static_cast<Bam>(course.heading + 0x8000),
                  .pitch = static_cast<std::int16_t>(course.pitch)};
    if (weapon.has(WeaponFlag::Ballistic)) {
        const auto pitch = weapon.launchKind != launch_kind::none
                               ? vhBallisticPitch(world, from, to, weapon)
                               : retailBallisticPitch(world, from, to, weapon);
        aim.pitch = pitch.value_or(0);
        aim.noArc = !pitch;
    }
    return aim;
}

}  // namespace vh::sim::combat
