#pragma once

#include "sim/world/unit.h"

#include <cstdint>
#include <string>
#include <vector>

// What may be built, by whom and where, and the orders to do it.
namespace vh::sim {

class World;

namespace build {

void setBuildRestrictions(World& world, std::vector<std::string> names, bool on);
bool buildAllowed(const World& world, const UnitType* type);
bool canProduce(const World& world, const Unit& factory, const UnitType& type, bool allowImmobile);
bool canHelpBuild(const Unit& builder, const Unit& target);
bool canPlaceProduction(World& world, std::int32_t factoryId, const UnitType& type, float x, float z);
bool buildSiteReachable(const World& world, std::int32_t builderId, const UnitType& type, float x, float z);

void queueBuild(World& world, std::int32_t builderId, const UnitType* type, float x, float z, bool append);
bool popBuildOrder(World& world, Unit& unit);
void cancelBuilds(World& world, std::int32_t id);

}  // namespace build
}  // namespace vh::sim
