#pragma once

#include <vector>

namespace vh::tdf {
struct Node;
}

namespace vh {

// Returns the sections of the units that a schema of a mission's scenario places, as they stand in the file.
std::vector<const tdf::Node*> missionUnits(const tdf::Node& schema);

// The file does not say who plays which side, so each plays the one that most of his units are named after.
// Players count from 0. One without units plays the side `otherwise`, or the last that there is.
int sideInMission(const std::vector<const tdf::Node*>& units, int player, int otherwise);

}  // namespace vh
