#pragma once

#include "sim/setup/match_config.h"
#include "sim/setup/schemas.h"

#include <optional>
#include <vector>

namespace vh::sim {

class TypeRegistry;
class World;

// Gives every seat its place, its commander, its stores and, if the match says so, an army. `mapSpots` are
// the map's own places. Returns where the commanders stand, in order of the seats.
std::vector<MapPoint> placeStartForces(World& world, const TypeRegistry& registry, const MatchConfig& config,
                                       std::vector<MapPoint> mapSpots, std::vector<MapPoint>* spotsOut);

// Returns the mean position of the player's units, or nothing when he has none.
std::optional<MapPoint> centreOfUnits(const World& world, int player);

// Works out who can reach what, and the ground for their route searches, for every type that the units of the
// World can ever make: in the match each first question would cost a tick.
void prebuildReachability(World& world, const TypeRegistry& registry);

}  // namespace vh::sim
