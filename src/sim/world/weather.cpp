#include "sim/world/weather.h"

#include "sim/core/trig.h"
#include "sim/world/world.h"

namespace vh::sim::weather {

void tickWind(World& world) {
    Wind& wind = world.weather.wind;
    const std::uint32_t now = world.clock.tick;
    if (now < wind.nextTick) return;
    wind.speed = wind.minSpeed + world.gameRand(wind.maxSpeed - wind.minSpeed + 1);
    wind.direction = world.gameRand(65536);
    wind.nextTick = now + 300 + static_cast<std::uint32_t>(world.gameRand(600));
    const auto along = [&](std::int32_t share) {
        return static_cast<std::int32_t>((std::int64_t{share} * wind.speed + 4096) >> 13);
    };
    wind.x = along(sinTable(static_cast<Bam>(wind.direction)));
    wind.z = along(cosTable(static_cast<Bam>(wind.direction)));
    ++wind.serial;
}

}  // namespace vh::sim::weather
