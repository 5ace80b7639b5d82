#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <cstdint>
#include <optional>

// Where a barrel has to point. A positive pitch points up.
namespace vh::sim {

class World;
struct Weapon;

// A weapon aims at `unit`, or at `point` when `unit` is null.
struct WeaponTarget {
    const Unit* unit = nullptr;
    Point3 point{};
};

namespace combat {

// Returns the distance in 1/65536 map units, leaving heights aside.
std::int64_t levelDistance(const Point3& from, const Point3& to);

// The way of a shot through the air. Its heading looks back: from the target to the gun.
struct ShotCourse {
    Bam heading = 0, pitch = 0;
};
ShotCourse straightCourse(const Point3& from, const Point3& to);
Point3 vhShotVelocity(Bam heading, Bam pitch, Fixed speed);
std::int16_t retailBallisticPitchFromVelocity(const Point3& velocity);

// The pitch at which a shell comes down on its target, none when no arc reaches it. The first is for weapons
// that have a launch kind, the second for those without.
std::optional<std::int16_t> vhBallisticPitch(const World& world, const Point3& from, const Point3& to,
                                             const Weapon& weapon);
// True when some pitch that the barrel can take brings a shell to the point.
bool vhArcReaches(const World& world, const Point3& from, const Point3& to, const Weapon& weapon);
std::optional<std::int16_t> retailBallisticPitch(const World& world, const Point3& from, const Point3& to,
                                                 const Weapon& weapon);

Point3 pointAimPoint(const World& world, RetailGroundPoint point);

// Where a moving target will be when the shot arrives.
Point3 vhLeadPoint(const World& world, const Unit& shooter, const Unit& target, const Weapon& weapon);
// Returns the point to aim at. A shooter with at least six kills aims ahead of a moving unit, unless the
// weapon is a cruise weapon.
Point3 vhTargetPoint(const World& world, const Unit& shooter, const WeaponTarget& target,
                     const Weapon& weapon);

// What a gun's own script is asked for: the yaw counts from where the body points.
struct AimAngles {
    std::int16_t yaw = 0, pitch = 0;
};
// None for a weapon without a line to its target, be it straight or an arc. `direct`: straight in any case.
std::optional<AimAngles> vhAimAngles(const World& world, const Unit& unit, const Weapon& weapon,
                                     const Point3& from, const Point3& to, bool direct);

// The heading and pitch that a weapon slot needs to hit a living target. `noArc` is set when no ballistic arc
// reaches the target.
struct WeaponAim {
    Bam facing = 0;  // the heading at which the unit looks at it
    std::int16_t pitch = 0;
    bool noArc = false;
};
std::optional<WeaponAim> queryWeaponAim(const World& world, const Unit& shooter, const Unit& target,
                                        int slot);

}  // namespace combat
}  // namespace vh::sim
