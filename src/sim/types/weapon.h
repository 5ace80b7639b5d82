#pragma once

#include "sim/core/fixed.h"

#include <array>
#include <cstdint>
#include <map>
#include <memory>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vh::tdf {
struct Node;
}

namespace vh::sim {

struct UnitType;

// Bits of Weapon::flags.
enum class WeaponFlag : std::uint8_t {
    LineOfSight,
    Ballistic,
    ShellWeapon,
    BeamWeapon,
    VLaunch,
    Meteor,
    NoRadar,
    Paralyzer,
    Dropped,
    StartSmoke,
    EndSmoke,
    SoundTrigger,
    Guidance,
    Tracks,
    UnitsOnly,
    GroundBounce,
    WaterWeapon,
    ToAirWeapon,
    SmokeTrail,
    Turret,
    SelfProp,
    Propeller,
    NoExplode,
    BurnBlow,
    TwoPhase,
    Cruise,
    CommandFire,
    NoAutoRange,
    Stockpile,
    Targetable,
    Interceptor
};

// Values of Weapon::launchKind: how a shot leaves. A weapon of kind `none` needs no aiming.
namespace launch_kind {
constexpr std::uint8_t none = 0, turret = 1, upwards = 2, straight = 3, dropped = 4;
}
// Values of Weapon::guidanceKind: what a shot does by itself.
namespace guidance_kind {
constexpr std::uint8_t none = 0, steers = 1, falls = 2;
}

// Circles of sprites that widen round a hit, one after the other.
struct BlastRings {
    std::int32_t count = 0;
    std::array<std::string, 3> effects;  // the animation of each
    float interval = 0, duration = 0;    // seconds between two, and until one is at its widest
    std::int32_t sprites = 0;            // on a circle
};

// How the client draws a shot and its hit. No key of a weapon file sets any of it.
struct WeaponLook {
    std::int32_t effectStyle = 0;
    std::int32_t beamKind = 0;
    std::array<std::uint8_t, 3> beamColor{255, 255, 255}, beamColor2{0, 0, 255};
    std::int32_t glow = 0;
    std::string sprite;
    BlastRings rings;
    bool leavesFlame = false;
};

struct Weapon {
    std::string key;          // lower-case name of its section
    std::uint16_t index = 0;  // position in key order: enters digests, where no address may
    std::string name;         // shown to players
    std::uint8_t slot = 0;    // in a unit type's copy: the number of the key it came from
    std::int32_t id = -1;
    std::uint32_t flags = 0;

    std::int32_t range = 32767;  // map units
    float velocityPerSecond = 0;
    Fixed weaponVelocity, startVelocity;  // a tick
    Fixed weaponAcceleration;             // a tick, each tick
    std::int32_t turnRate = 0;            // 16-bit angle a tick
    float minBarrelAngle = 0;             // radians
    std::uint16_t areaOfEffect = 0;       // a diameter
    float edgeEffectiveness = 0;
    std::int32_t coverage = 0;
    std::int32_t accuracy = 0, tolerance = 0, pitchTolerance = 0;  // 16-bit angles

    float reloadSeconds = 0;
    std::uint16_t reloadTicks = 0;
    std::uint16_t burst = 0, sprayAngle = 0;
    std::uint16_t burstRate = 0, weaponTimer = 0, flightTime = 0, randomDecay = 0;  // ticks

    std::uint8_t fireStarter = 0, renderType = 0, color = 0, color2 = 0;
    float energyPerShot = 0, metalPerShot = 0;
    std::int32_t shakeMagnitude = 0;
    float shakeDuration = 0;
    std::string model, soundStart, soundHit;
    std::string explosionGaf, explosionArt, waterExplosionGaf, waterExplosionArt, lavaExplosionGaf,
        lavaExplosionArt;

    std::int32_t defaultDamage = 0;
    std::vector<std::pair<std::string, std::int32_t>> damages;  // against a type or a category
    std::shared_ptr<const std::vector<std::int32_t>>
        damageRow;  // the same by UnitType::index; null without list

    std::uint8_t launchKind = launch_kind::none;
    std::uint8_t guidanceKind = guidance_kind::none;
    std::uint32_t substeps = 1;
    std::array<std::int32_t, 3> spin{};
    WeaponLook look;

    bool has(WeaponFlag flag) const { return (flags >> static_cast<unsigned>(flag) & 1) != 0; }
    float damageVs(const UnitType& target) const;
};

Weapon readWeapon(const tdf::Node& section, std::string_view sectionName);

// All weapons of a data set. They never move: shots, orders and unit types keep pointers to them.
class VhWeaponTable {
  public:
    std::size_t size() const { return weapons.size(); }
    // Finds a weapon by its key in any letter case. Returns null for an unknown key.
    const Weapon* resolve(std::string_view name) const;
    const std::map<std::string, Weapon>& all() const { return weapons; }

  private:
    friend class TypeRegistry;
    std::map<std::string, Weapon> weapons;  // by key
};

}  // namespace vh::sim
