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

// The two arcs on which a shell comes to its target. The squares of their level speeds are
// (middle + spread) / divisor for the flat one and (middle - spread) / divisor for the high one.
struct Arcs {
    double middle, spread, divisor;
};

std::optional<Arcs> arcsBetween(const World& world, const Point3& from, const Point3& to,
                                const Weapon& weapon) {
    const double dx = (from[0] - to[0]).raw(), dy = (from[1] - to[1]).raw(), dz = (from[2] - to[2]).raw();
    const double speed = weapon.weaponVelocity.raw(), gravity = world.rules.gravityPerTick;
    const double levelSq = dx * dx + dz * dz, lengthSq = levelSq + dy * dy;
    const double power = gravity * dy + speed * speed;
    const double rest = power * power - gravity * gravity * lengthSq;
    if (rest < 0) return {};
    return Arcs{levelSq * power, levelSq * std::sqrt(rest), 2 * lengthSq};
}

// Whether the flat arc lies well within the limits of the gun, as it does for nearly every target in range.
// Tells it without a division or a further root; an angle is never less than its sine.
bool plainlyServes(const Arcs& arcs, const Weapon& weapon) {
    constexpr double margin = 1e-4;
    const double speed = weapon.weaponVelocity.raw(), least = weapon.minBarrelAngle + margin;
    const double whole = arcs.divisor * speed * speed,
                 level = arcs.middle + arcs.spread;  // level / whole: cosine squared
    return speed > 0 && level > whole * (0.5 + margin) && (least < 0 || level < whole * (1 - least * least));
}

// The tangent of the pitch that brings a shell to its target.
std::optional<double> arcTangent(const Arcs& arcs, const Weapon& weapon) {
    const double speed = weapon.weaponVelocity.raw();
    const double flat = (arcs.middle + arcs.spread) / arcs.divisor,
                 high = (arcs.middle - arcs.spread) / arcs.divisor;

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
    const std::optional<Arcs> arcs = arcsBetween(world, from, to, weapon);
    const std::optional<double> tangent = arcs ? arcTangent(*arcs, weapon) : std::nullopt;
    if (!tangent) return {};
    return static_cast<std::int16_t>(toInt32(detmath::atan(*tangent) * bamsPerRadian));
}

bool vhArcReaches(const World& world, const Point3& from, const Point3& to, const Weapon& weapon) {
    const std::optional<Arcs> arcs = arcsBetween(world, from, to, weapon);
    return arcs && (plainlyServes(*arcs, weapon) || arcTangent(*arcs, weapon));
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
