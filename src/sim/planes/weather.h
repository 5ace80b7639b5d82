#pragma once

namespace vh::sim {

class World;
struct MeteorConfig;

namespace weather {

void tickWind(World& world);

void setMeteorStorm(World& world, const MeteorConfig& config);
// Starts a storm at once, at a random place on the map.
void startMeteorStorm(World& world);
void tickMeteorStorm(World& world);

}  // namespace weather
}  // namespace vh::sim
