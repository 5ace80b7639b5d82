#include "base/detmath.h"
#include "sim/combat/aiming.h"
#include "sim/core/trig.h"
#include "sim/types/weapon.h"
#include "sim/world/world.h"

#include <algorithm>
#include <cmath>

// How shots fly: courses, velocities, and the pitch that makes a shell come down where it should.
namespace vh::sim::combat {
namespace {

constexpr double bamsPerRadian = 10430.378350470453;
constexpr double steepest = 0.7853981633974475;  // an eighth of a turn

Fixed scaled(std::int32_t tableValue, Fixed length) {
    return Fixed::fromRaw(saturate32((std::int64_t{length.raw()} * tableValue + 4096) >> 13));
}

// Whether the gun may be raised to the angle with this tangent. An arc tangent costs as much as the rest of
// the arc, and is only needed within a hair's breadth of a limit: it lies between t - t^3 / 3 and t.
bool mayRaise(const Weapon& weapon, double tangent) {
    constexpr double doubt = 1e-9;
    const double least = weapon.minBarrelAngle;
    if (tangent > 1 + doubt || tangent < least - doubt) return false;
    if (tangent < 1 - doubt && tangent - tangent * tangent * tangent / 3 > least + doubt) return true;
    const double pitch = detmath::atan(tangent);
    return pitch > least && pitch <= steepest;
}

// The tangent of the pitch that brings a shell to its target.
std::optional<double> arcTangent(const World& world, const Point3& from, const Point3& to,
                                 const Weapon& weapon) {
    const double dx = (from[0] - to[0]).raw(), dy = (from[1] - to[1]).raw(), dz = (from[2] - to[2]).raw();
    const double speed = weapon.weaponVelocity.raw(), gravity = world.rules.gravityPerTick;
    const double levelSq = dx * dx + dz * dz, lengthSq = levelSq + dy * dy;

    // Both arcs, as the squares of their level speeds.
    const double power = gravity * dy + speed * speed;
    const double root = levelSq * std::sqrt(power * power - gravity * gravity * lengthSq);
    const double flat = (levelSq * power + root) / (2 * lengthSq);
    const double high = (levelSq * power - root) / (2 * lengthSq);

    // Worked out from a cosine, which has no sign, so no gun points down: shells for a target close below fly
    // over it, and the unit looks for another place.
    for (const double levelSpeedSq : {flat, high}) {
        if (!(levelSpeedSq > 0)) return {};
        const double cosine = std::min(std::sqrt(levelSpeedSq) / speed, 1.0);
        const double tangent = std::sqrt((1.0 - cosine) * (1.0 + cosine)) / cosine;
        if (mayRaise(weapon, tangent)) return tangent;
    }
    return {};
}

}  // namespace

std::int64_t levelDistance(const Point3& from, const Point3& to) {
    const std::int64_t dx = (to[0] - from[0]).raw(), dz = (to[2] - from[2]).raw();
    return static_cast<std::int64_t>(
        isqrt64(static_cast<std::uint64_t>(dx * dx) + static_cast<std::uint64_t>(dz * dz)));
}

ShotCourse straightCourse(const Point3& from, const Point3& to) {
    return {.heading = retailDirection((from[0] - to[0]).raw(), (from[2] - to[2]).raw()),
            .pitch = retailDirection((to[1] - from[1]).raw(), levelDistance(from, to))};
}

Point3 vhShotVelocity(Bam heading, Bam pitch, Fixed speed) {
    const Fixed level = scaled(cosTable(pitch), speed);
    return {-scaled(sinTable(heading), level), scaled(sinTable(pitch), speed),
            -scaled(cosTable(heading), level)};
}

std::int16_t retailBallisticPitchFromVelocity(const Point3& velocity) {
    const double x = velocity[0].raw(), y = velocity[1].raw(), z = velocity[2].raw();
    const double level = std::sqrt(x * x + z * z);
    if (level == 0) return static_cast<std::int16_t>(y > 0 ? 0x4000 : y < 0 ? -0x4000 : 0);
    return static_cast<std::int16_t>(toInt32(detmath::atan(y / level) * bamsPerRadian));
}

std::optional<std::int16_t> vhBallisticPitch(const World& world, const Point3& from, const Point3& to,
                                             const Weapon& weapon) {
    const std::optional<double> tangent = arcTangent(world, from, to, weapon);
    if (!tangent) return {};
    return static_cast<std::int16_t>(toInt32(detmath::atan(*tangent) * bamsPerRadian));
}

bool vhArcReaches(const World& world, const Point3& from, const Point3& to, const Weapon& weapon) {
    return arcTangent(world, from, to, weapon).has_value();
}

std::optional<std::int16_t> retailBallisticPitch(const World& world, const Point3& from, const Point3& to,
                                                 const Weapon& weapon) {
    const double dx = (to[0] - from[0]).raw(), dy = (to[1] - from[1]).raw(), dz = (to[2] - from[2]).raw();
    const double level = std::sqrt(dx * dx + dz * dz);
    if (level == 0) return {};
    const double speed = weapon.weaponVelocity.raw();
    const double reach = speed * speed / (world.rules.gravityPerTick * level);
    const double rest = reach * reach - 2 * dy * reach / level - 1;
    if (!(rest >= 0)) return {};
    return static_cast<std::int16_t>(toInt32(detmath::atan(reach - std::sqrt(rest)) * bamsPerRadian));
}

}  // namespace vh::sim::combat
