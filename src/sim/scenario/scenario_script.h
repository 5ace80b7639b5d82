#pragma once

#include "sim/world/scenario_state.h"

#include <cstdint>

namespace vh::crt {
struct Scenario;
}

// The script that runs the rules of a map's own scenario: once at the start, then once a second.
namespace vh::sim {

class TypeRegistry;

namespace scenario {

// Makes the script for a World that has its map and its players. `seatMask` has a bit for each seat in use.
ScenarioScript scriptFor(const World& world, const crt::Scenario& file, const TypeRegistry& registry,
                         std::uint32_t seatMask);
// Gives the script to the World and evaluates its rules for the first time.
void setScenario(World& world, ScenarioScript script);

// Counts a loss for the owner, and a kill for the killer if that is another player.
void objectDied(ScenarioScript& script, const UnitType& type, int owner, int killer);
// Advances the scenario by one tick, and evaluates its rules every 30 ticks.
void stepScenario(World& world);

}  // namespace scenario
}  // namespace vh::sim
