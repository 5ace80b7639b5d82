#pragma once

#include "data/scenarios/crt.h"
#include "sim/setup/match_config.h"
#include "sim/setup/schemas.h"

#include <optional>
#include <stdexcept>
#include <string>
#include <vector>

// The steps of a match's set-up that play the map's own scenario, in their order. They throw in words for the
// player.
namespace vh::sim {

class TypeRegistry;
class World;

struct ScenarioTypeMissing : std::runtime_error {
    explicit ScenarioTypeMissing(const std::string& name)
        : std::runtime_error("Scenario unit type is missing: " + name), typeName(name) {}
    std::string typeName;
};
// Returns what a server tells the host whose start it refuses.
std::string scenarioTypeMissingText(const ScenarioTypeMissing& fault);

// Returns the map's scenario if this match plays it, and has then checked it and applied its Use Only list
// and its settings for types. Call it once the World has its map and its players.
std::optional<crt::Scenario> loadMapScenario(World& world, const TypeRegistry& registry,
                                             const MatchConfig& config);

// Placed units stand in for commanders. Returns where each seat begins: amid its units, or else at its place
// among `mapSpots`.
std::vector<MapPoint> placeScenarioUnits(World& world, const TypeRegistry& registry,
                                         const MatchConfig& config, const crt::Scenario& file,
                                         const std::vector<MapPoint>& mapSpots);

void startMapScenario(World& world, const TypeRegistry& registry, const MatchConfig& config,
                      const crt::Scenario& file);

}  // namespace vh::sim
