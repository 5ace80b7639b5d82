#pragma once

#include "sim/world/tick_output.h"
#include "sim/world/unit.h"

#include <array>
#include <cstdint>

// Where a barrel has to point. Angles are 16-bit; a positive pitch points up.
namespace vh::sim {

class World;
struct Weapon;

// A unit, or the point where there is none.
struct WeaponTarget {
    const Unit* unit = nullptr;
    Point3 point{};
};

struct AimAngles {
    std::int16_t yaw = 0, pitch = 0;
    bool valid = false;
};

namespace combat {

constexpr std::int32_t noPitch = -32768;  // no arc reaches the target

std::array<std::int32_t, 3> vhShotVelocity(std::uint16_t heading, std::uint16_t pitch, std::int32_t speed);
std::int32_t retailBallisticPitchFromVelocity(const std::array<std::int32_t, 3>& velocity);
std::int32_t retailBallisticPitch(float dx, float dy, float dz, float speed, float gravityFactor, bool high,
                                  std::int32_t gravity);
std::int32_t vhBallisticPitch(std::int32_t dx, std::int32_t dy, std::int32_t dz, std::int32_t speed,
                              float minBarrel, std::int32_t gravity);

AimAngles vhAimAngles(const World& world, const Unit& unit, const Weapon& weapon, const Point3& from,
                      const Point3& to, bool direct);

Point3 pointAimPoint(const World& world, RetailGroundPoint point);
Point3 vhLeadPoint(const World& world, const Unit& shooter, const Unit& target, const Weapon& weapon);
Point3 retailLeadPoint(const World& world, const Unit& shooter, const Unit& target, const Weapon* weapon);
Point3 vhTargetPoint(const World& world, const Unit& shooter, const WeaponTarget& target,
                     const Weapon& weapon);

}  // namespace combat
}  // namespace vh::sim
