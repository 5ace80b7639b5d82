#pragma once

#include "sim/world/projectile.h"

#include <cstdint>
#include <map>
#include <vector>

namespace vh::sim {

struct CorpseFootprint {
    std::int32_t cellX = 0, cellZ = 0;  // its first cell
    std::int32_t featureType = 0;
    std::int32_t damage = 0;  // taken so far
};

// The wreck of what died over water, on its way down. Where the water is deepest it fades before it is there.
struct CorpseSink {
    Fixed height, speed;  // upwards, a tick
    bool sinking = false;
    float fade = 1.0f, fadeStep = 0;
    bool settled = false;
};

struct Combat {
    std::vector<Projectile> projectiles;  // in the order in which they were fired
    std::uint32_t shotSerial = 0;         // of the last one
    std::vector<WeaponBurst> weaponBursts;
    std::vector<DeathBlast> deathBlasts;  // for the end of the tick

    std::map<std::int32_t, CorpseFootprint> corpses;    // by unit id
    std::map<std::int32_t, std::int32_t> corpseByCell;  // cell index to unit id
    std::map<std::int32_t, CorpseSink> corpseSinks;
};

}  // namespace vh::sim
