#pragma once

#include "data/maps/tnt.h"
#include "sim/planes/features.h"
#include "sim/setup/feature_defs.h"
#include "sim/setup/schemas.h"

#include <set>
#include <string>
#include <vector>

namespace vh::sim {

// The features of a map and of its schema in one numbering: the map's own names first.
struct PlacementPlan {
    std::vector<std::string> names;
    std::vector<RetailMapFeatureType> types;          // of each name
    std::vector<RetailSchemaFeature> schemaFeatures;  // those that have a definition
    std::vector<std::size_t> schemaSource;            // where each stands in the schema
    int known = 0;
};
PlacementPlan planPlacement(const tnt::Map& map, const std::vector<SchemaFeature>& schemaFeatures,
                            const FeatDefs& defs);

struct MapFeatureReport {
    int schemaCount = 0, known = 0, placed = 0, standing = 0;
    std::vector<std::string> notes;   // one for each that the map had no room for
    std::set<std::string> undefined;  // names that the map uses and no feature file knows
};

// Puts a map's features into a World whose terrain stands, and binds the corpses of unit types to theirs.
MapFeatureReport registerMapFeatures(World& world, const tnt::Map& map, const hpi::Vfs& data,
                                     const TypeRegistry* registry,
                                     const std::vector<SchemaFeature>& schemaFeatures);

// What will stand on a map when a match begins, for those who only look at it.
struct InstalledFeaturePlane {
    std::vector<std::uint16_t> plane;  // into `names` where a feature begins; the map's markers; else 0xFFFF
    std::vector<std::string> names;
};
InstalledFeaturePlane installedMapFeaturePlane(const tnt::Map& map, const hpi::Vfs& data,
                                               const std::vector<SchemaFeature>& schemaFeatures);

// Deposits close to each other make one spot, where their middle is.
std::vector<std::pair<float, float>> depositSpots(const std::vector<MapPoint>& centres);

}  // namespace vh::sim
