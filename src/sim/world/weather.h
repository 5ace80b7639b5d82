#pragma once

namespace vh::sim {

class World;

namespace weather {

void tickWind(World& world);

}  // namespace weather
}  // namespace vh::sim
