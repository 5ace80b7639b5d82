/*
 * Keeps the wind and the meteor storms of a world going, with their state in world.weather and
 * times as absolute ticks of world.clock. tickWind draws new wind when its time has come and
 * otherwise leaves it alone. setMeteorStorm lays down the schedule, tickMeteorStorm opens a storm
 * through startMeteorStorm when it is due, and dropMeteor then adds one projectile per gap until
 * the storm ends. Places and winds come from world.gameRand, so the order of the draws decides the
 * outcome.
 */
#include "sim/planes/weather.h"

#include "sim/core/trig.h"
#include "sim/planes/terrain.h"
#include "sim/types/weapon.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::weather {

void tickWind(World& world) {
    Wind& wind = world.weather.wind;
    const std::uint32_t now = world.clock.tick;
    if (now < wind.nextTick) return;
    // The + 1 lets maxSpeed itself be drawn.
    wind.speed = wind.minSpeed + world.gameRand(wind.maxSpeed - wind.minSpeed + 1);
    wind.direction = world.gameRand(65536);
    wind.nextTick = now + 300 + static_cast<std::uint32_t>(world.gameRand(600));
    const auto along = [&](std::int32_t share) {
        // Adding 4096, half of 8192, before the shift rounds to the nearest whole: share 4096 at
        // speed 5 gives 24576 >> 13 = 3, not 2. The product is taken in 64 bits so that it cannot
        // overflow.
        return static_cast<std::int32_t>((std::int64_t{share} * wind.speed + 4096) >> 13);
    };
    wind.x = along(sinTable(static_cast<Bam>(wind.direction)));
    wind.z = along(cosTable(static_cast<Bam>(wind.direction)));
    // Goes up with each draw, so a change shows even if the new wind equals the old.
    ++wind.serial;
}

void setMeteorStorm(World& world, const MeteorConfig& config) {
    constexpr double second = ticksPerSecond;
    // A negative time counts as 0.
    const auto ticks = [](float seconds) { return std::max(toInt32(second * seconds), 0); };
    world.weather.meteor = config;
    // What does not fall would hang in the sky for the rest of the match.
    if (config.weapon && config.weapon->weaponVelocity <= Fixed()) world.weather.meteor.weapon = nullptr;
    // Density is in meteors per second. One of twice ticksPerSecond would ask for half a tick, so
    // the gap is held at 1 or more. Members not named here return to their defaults, which drops
    // what an earlier storm left.
    world.weather.storm = {.gap = std::max(toInt32(second / config.density), 1),
                           .duration = ticks(config.duration),
                           .interval = ticks(config.interval),
                           .scheduled = config.enabled};
    // Must follow the assignment above, which would overwrite nextStorm and supplies the interval.
    world.weather.storm.nextStorm =
        world.clock.tick + static_cast<std::uint32_t>(world.weather.storm.interval);
}

// Leaves things as they are without a weapon. Called during a storm, it moves the centre and
// counts the duration anew. The first meteor is due in the same tick.
void startMeteorStorm(World& world) {
    if (!world.weather.meteor.weapon) return;
    MeteorStorm& storm = world.weather.storm;
    storm.centreX = world.gameRand(cellSize * world.terrain.mapWidth);
    storm.centreZ = world.gameRand(cellSize * world.terrain.mapHeight);
    storm.nextShot = world.clock.tick;
    storm.stormEnd = world.clock.tick + static_cast<std::uint32_t>(storm.duration);
    storm.running = true;
}

namespace {

// Needs a weapon to be set, since it is dereferenced unchecked; startMeteorStorm sets no storm
// running without one.
void dropMeteor(World& world) {
    constexpr std::int32_t fallHeight = 512;
    const Weapon& weapon = *world.weather.meteor.weapon;
    // Keeps the bound of the draw below at 1 or more, whatever the radius in the configuration.
    const std::int32_t radius = std::clamp(world.weather.meteor.radius, 0, cellSize * maxMapCells);
    // Draws within a square, then pulls the point back onto the map: centre 30 and aside -80 give
    // -50, which becomes 0.
    const auto place = [&](std::int32_t centre, std::int32_t cells) {
        const std::int32_t aside = world.gameRand(2 * radius + 1) - radius;
        return Fixed::fromInt(std::clamp(centre + aside, 0, cellSize * cells - 1));
    };
    Projectile meteor;
    meteor.x = place(world.weather.storm.centreX, world.terrain.mapWidth);
    meteor.z = place(world.weather.storm.centreZ, world.terrain.mapHeight);
    meteor.y = Fixed::fromInt(groundHeightAt(world.terrain, meteor.x, meteor.z) + fallHeight);
    meteor.vy = -weapon.weaponVelocity;
    meteor.launchX = meteor.flatX = meteor.aimX = meteor.x;
    meteor.launchY = meteor.y;
    meteor.launchZ = meteor.flatZ = meteor.aimZ = meteor.z;
    meteor.birthTick = world.clock.tick + 1;
    meteor.ownerPlayer = -1;
    meteor.life = neverTick;
    meteor.weapon = &weapon;
    meteor.vhMeteor = true;
    meteor.effectStyle = weapon.look.effectStyle;
    meteor.serial = ++world.combat.shotSerial;
    world.combat.projectiles.push_back(meteor);
}

}  // namespace

// The end is tested before the shot, so a storm of duration 0 starts and stops in one call without
// a meteor. At most one meteor falls per call.
void tickMeteorStorm(World& world) {
    MeteorStorm& storm = world.weather.storm;
    const std::uint32_t now = world.clock.tick;
    if (!storm.running && storm.scheduled && now >= storm.nextStorm) startMeteorStorm(world);
    if (!storm.running) return;
    if (now >= storm.stormEnd) {
        storm.running = false;
        // The interval runs from the end of a storm, not from its start.
        storm.nextStorm = now + static_cast<std::uint32_t>(storm.interval);
    } else if (now >= storm.nextShot) {
        dropMeteor(world);
        storm.nextShot = now + static_cast<std::uint32_t>(storm.gap);
    }
}

}  // namespace vh::sim::weather
