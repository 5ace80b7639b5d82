#include "sim/orders/pathfinding_mode.h"

#include "sim/orders/world_path_host.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"

#include <stdexcept>

namespace vh::sim {

void setPathfindingMode(World& world, PathfindingMode mode) {
    if (mode != PathfindingMode::Retail && mode != PathfindingMode::Rirozo) {
        throw std::invalid_argument("invalid pathfinding mode");
    }
    if (mode == world.rules.pathfindingMode) return;
    if (world.clock.tick != 0) throw std::logic_error("pathfinding mode is fixed for the match");
    WorldPathHost host(world);
    world.movement.pathService.clear(host);
    world.movement.convoys.clear();
    world.navigator.reset();
    world.rules.pathfindingMode = mode;
}

}  // namespace vh::sim
