#pragma once

namespace vh::sim {

class World;
struct MeteorConfig;

namespace weather {

void tickWind(World& world);

void setMeteorStorm(World& world, const MeteorConfig& config);
void startMeteorStorm(World& world);  // somewhere on the map, at once
void tickMeteorStorm(World& world);

}  // namespace weather
}  // namespace vh::sim
