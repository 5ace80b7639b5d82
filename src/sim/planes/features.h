#pragma once

#include "sim/world/terrain_state.h"

#include <optional>
#include <string>
#include <utility>
#include <vector>

// Trees, rocks, wrecks, vents: what stands on the map and is no unit.
namespace vh::sim {

class World;
struct UnitType;

// A feature that a map's scenario adds to those of its terrain.
struct RetailSchemaFeature {
    std::int32_t x = 0, z = 0;  // its first cell
    std::uint16_t type = 0;     // into the map's feature types
};
enum class DroppedFeature { OffMap, OnFeature, OnMarker };

namespace features {

// What the map's cells have to know of a type.
RetailMapFeatureType placementOf(const FeatType& type);

// Installs the features of a map. `cellTypes` has one code a cell. Returns how many of the scenario's stand;
// tells why the others do not, by their place in the list.
int setMapPlacementFeatures(World& world, const std::vector<std::uint16_t>& cellTypes,
                            std::vector<RetailMapFeatureType> types, std::vector<std::string> names,
                            const std::vector<RetailSchemaFeature>& schema,
                            std::vector<std::pair<std::size_t, DroppedFeature>>* dropped = nullptr);

// The part of it that asks for no more than the size of a terrain and its `mapFeatureTypes`.
int placeMapFeatures(Terrain& terrain, const std::vector<std::uint16_t>& cellTypes,
                     const std::vector<RetailSchemaFeature>& schema,
                     std::vector<std::pair<std::size_t, DroppedFeature>>* dropped = nullptr);

// Those of a map have their cells already; what comes later takes them, and clears away what may be cleared.
void addMapFeature(World& world, Feature feature);
bool addFeature(World& world, Feature feature);

// Turns a feature into what remains of it, or removes it (-1).
void swapFeature(World& world, Feature& feature, std::int32_t newType);
// Breaks the feature, which may take some ticks.
void destroyFeature(World& world, Feature& feature);
// Lets the feature fade for so many ticks, and then removes it.
void fadeFeature(World& world, Feature& feature, std::uint8_t ticks);

Feature* feature(World& world, std::int32_t id);
const Feature* feature(const World& world, std::int32_t id);

// The cells alone, for what has no record of its own. What they block is the caller's affair.
bool takeCells(World& world, const Feature& made);
void leaveCells(World& world, Cell anchor);
// Tells those who draw that a feature has changed.
void noteChange(World& world);

// Returns the type of the feature that covers the cell, or null when there is none.
const RetailMapFeatureType* typeAt(const Terrain& terrain, Cell cell);
std::optional<Cell> anchorAt(const Terrain& terrain, Cell cell);

bool geothermalAt(const Terrain& terrain, Cell cell);
std::vector<Cell> geothermalCells(const Terrain& terrain);

// Forgets the wreck that is anchored on the cell, whose feature is gone.
void forgetCorpseAt(World& world, Cell cell);

}  // namespace features
}  // namespace vh::sim
