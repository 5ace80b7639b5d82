#pragma once

#include <cstdint>
#include <future>
#include <string>
#include <vector>

// What the view's features ask the World. The answers are plain copies, so that no art is loaded while the
// simulation waits.
namespace vh::client {

class WorldDoor;

// The features with which a match began: a number into `names` for each cell of the map.
struct FeaturePlane {
    std::vector<std::uint16_t> cells;
    std::vector<std::string> names;
};
FeaturePlane askFeaturePlane(const WorldDoor& door);

// One feature of the World.
struct FeatureSync {
    std::int32_t id = 0;
    std::int32_t typeIndex = -1;
    std::int32_t footprintX = 1, footprintZ = 1;
    std::int32_t burnStart = 0, fadeEnd = 0, deathTick = 0;
    bool drawn = true, burning = false, reclaimable = false, blocking = false;
    bool operator==(const FeatureSync&) const = default;
};
// All that there have ever been, each always in the same place. It does not wait for a tick that runs.
std::future<std::vector<FeatureSync>> askFeatures(const WorldDoor& door);

}  // namespace vh::client
