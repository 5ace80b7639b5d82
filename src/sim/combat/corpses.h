#pragma once

#include "sim/core/cells.h"
#include "sim/world/terrain_state.h"
#include "sim/world/unit.h"

#include <cstdint>

// Wrecks, and map features that burn.
namespace vh::sim {

class World;

namespace corpses {

// A wreck has no feature record: it lies on the map by its cells, and belongs to the record of its unit.
std::int32_t corpseTypeOf(const World& world, const UnitType& type);  // -1: it leaves none
bool placeCorpse(World& world, Unit& unit, std::int32_t featureType);
void updateCorpseWindow(const World& world, Unit& unit);  // until when it lies there
void fadeCorpse(World& world, Unit& unit);                // somebody has taken what it was worth
void retireCorpse(World& world, Unit& unit);
void tickSinks(World& world);

void igniteFeature(World& world, Feature& feature);
void tickFeatures(World& world);  // burning, dying, fading

}  // namespace corpses
}  // namespace vh::sim
