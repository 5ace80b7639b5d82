#pragma once

#include "sim/core/cells.h"
#include "sim/planes/terrain_state.h"
#include "sim/world/unit.h"

#include <cstdint>

// Wrecks, and map features that burn.
namespace vh::sim {

class World;

namespace corpses {

bool placeCorpse(World& world, Unit& unit, std::int32_t featureType);
void updateCorpseWindow(World& world, Unit& unit);
bool waterGrave(const World& world, const Unit& unit);
void retireCorpse(World& world, Unit& unit);
void forgetCorpseAt(World& world, Cell cell);  // its feature is gone
void tickSinks(World& world);

void igniteFeature(World& world, Feature& feature);
void tickFeatures(World& world);  // burning, dying, fading

}  // namespace corpses
}  // namespace vh::sim
