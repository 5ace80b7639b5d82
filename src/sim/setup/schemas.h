#pragma once

#include "sim/setup/match_config.h"

#include <string>
#include <utility>
#include <vector>

namespace vh::tdf {
struct Node;
}

// A map's scenario file describes several ways to play it, each for another number of players.
namespace vh::sim {

using MapPoint = std::pair<float, float>;  // x, z in map units

// Counts the seats up to the last one in use.
int otaPlayerCount(const std::vector<MatchSlot>& slots);

// The schema for so many players; below 0: the one with the most places. A schema index of 0 or more names
// it.
const tdf::Node* pickOtaSchema(const tdf::Node* globalHeader, int playerCount, int schemaIndex);

// Returns the start positions by their numbers; none when the map names none or its file is broken. The id of
// a generated map stands for its path.
std::vector<MapPoint> parseStartPositions(const hpi::Vfs& data, const std::string& mapPath, int playerCount,
                                          int schemaIndex);

// Which start position each slot gets; -1 for those without a player.
std::vector<int> startSpotsFor(const std::vector<MatchSlot>& slots, std::size_t positionCount,
                               StartMode mode);

// A feature that a schema adds to the map, in cells.
struct SchemaFeature {
    std::string name;  // as written; empty when its place makes no sense
    std::int32_t x = -1, z = -1;
};
std::vector<SchemaFeature> readSchemaFeatures(const tdf::Node* schema);
std::vector<SchemaFeature> readMapSchemaFeatures(const hpi::Vfs& data, const std::string& mapPath,
                                                 int playerCount, int schemaIndex);

}  // namespace vh::sim
