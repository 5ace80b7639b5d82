#pragma once

#include "sim/setup/match_config.h"
#include "sim/setup/schemas.h"

#include <functional>
#include <string_view>
#include <vector>

namespace vh::sim {

class TypeRegistry;
class World;

// Makes a fresh World the World of a match before its first tick, the same on every peer: it reads the
// config, the data set and the registry that setupRegistry filled from that data set, and nothing else.
// Returns where the commanders stand, in order of the seats.
//
// Throws for whatever is wrong with the map, in words for the player; the World is then good for nothing.
// `phase` hears the name of each step as it begins.
std::vector<MapPoint> setupMatch(World& world, const TypeRegistry& registry, const MatchConfig& config,
                                 std::vector<MapPoint>* spotsOut = nullptr,
                                 const std::function<void(std::string_view)>& phase = {});

}  // namespace vh::sim
