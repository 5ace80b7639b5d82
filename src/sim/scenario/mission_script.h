#pragma once

#include "sim/world/scenario_state.h"

#include <vector>

namespace vh::tdf {
struct Node;
}

// How a campaign mission is won and lost. Its conditions are evaluated once a second, and what they decide
// takes effect five seconds later, so that the player sees the last explosion.
namespace vh::sim {

class TypeRegistry;

namespace scenario {

// Reads the conditions from the header of a mission's file. A mission that names no way to win is won by
// destroying everything, and one that names no way to lose is lost with the last unit.
std::vector<MissionCondition> parseConditions(const tdf::Node& header, const TypeRegistry& registry);

// Both need a World that has a mission. A unit is lost to its owner when it has died or changed hands.
void missionLoss(World& world, const UnitType& type, int owner);
void stepMission(World& world);

}  // namespace scenario
}  // namespace vh::sim
