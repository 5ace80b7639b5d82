#pragma once

#include "sim/core/fixed.h"

#include <cstdint>

namespace vh::sim {

struct Weapon;

// A shot in flight. The first of the six rule flags that is set moves it.
struct Projectile {
    Fixed x, y, z, vx, vy, vz;  // y is height
    std::int16_t roll = 0, heading = 0, pitch = 0;
    std::uint32_t birthTick = 0;  // first tick on which it moves
    std::uint32_t endTick = 0;    // of propulsion, beam or fuse
    std::uint32_t substeps = 0;
    std::int32_t slot = 0;
    bool guided = false, ballistic = false;
    bool vhSelfProp = false, vhBallistic = false, vhMeteor = false, vhLineOfSight = false;
    std::int32_t emitTick = 0;
    bool phaseTwo = false;
    Bam steerHeading = 0, steerPitch = 0;
    Fixed speed;
    Fixed aimX, aimY, aimZ;  // flown at while there is no live target
    Fixed launchX, launchY, launchZ;
    Fixed flatX, flatZ, flatVX, flatVZ;  // on the ground plane
    std::int32_t targetId = 0;
    std::int32_t ownerPlayer = 0;  // its units are never hit
    std::int32_t life = 0;         // below 1 the pass removes it
    std::int32_t age = 0;
    std::int32_t flightTicks = 0;
    bool done = false;
    std::int32_t shooterId = 0;
    const Weapon* weapon = nullptr;  // null: inert
    std::int32_t effectStyle = 0;
    std::uint32_t serial = 0;       // unique in the match
    std::uint32_t chaseSerial = 0;  // of the shot that an interceptor chases
};

// The shots of a burst that are still to come.
struct WeaponBurst {
    std::int32_t unitId = 0, slot = 0, targetId = 0;
    Fixed targetX, targetY, targetZ;
    std::uint16_t shotsLeft = 0;
    std::uint16_t interval = 1;
    std::uint32_t nextTick = 0;
    bool repeatsShot = false;  // copies `shot` instead of firing anew
    std::int32_t launchPiece = 0;
    Projectile shot;
};

// An explosion that waits for the end of the tick, where all of them are applied together.
struct DeathBlast {
    const Weapon* weapon = nullptr;
    Fixed x, y, z;
    std::int32_t owner = 0, shooterId = 0, sourceUnit = 0;
};

}  // namespace vh::sim
