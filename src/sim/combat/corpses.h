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
// Returns the feature type of the wreck, or -1 when the type leaves none.
std::int32_t corpseTypeOf(const World& world, const UnitType& type);
bool placeCorpse(World& world, Unit& unit, std::int32_t featureType);
// Works out until when the unit's wreck lies there.
void updateCorpseWindow(const World& world, Unit& unit);
// Lets a wreck that has been reclaimed fade away.
void fadeCorpse(World& world, Unit& unit);
void retireCorpse(World& world, Unit& unit);
void tickSinks(World& world);

void igniteFeature(World& world, Feature& feature);
// Advances the features that burn, break or fade.
void tickFeatures(World& world);

}  // namespace corpses
}  // namespace vh::sim
