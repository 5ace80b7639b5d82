#pragma once

#include "base/stop_token.h"
#include "data/generator/grid.h"
#include "data/generator/recipe.h"
#include "data/maps/tnt.h"

#include <cstdint>
#include <string>
#include <vector>

namespace vh::hpi {
class Vfs;
}

// The way in to the map generator. The same recipe and the same installed game give the same map on every
// machine, whatever mods are in use. Any thread may call these functions.
namespace vh::mapgen {

struct Result {
    tnt::Map map;              // It has no minimap.
    std::vector<Cell> starts;  // One for each player.
};

// Throws a text for the player when the game's data cannot make that world, and when it is told to stop.
Result generate(const Params& recipe, const hpi::Vfs& data, const StopToken& stop = {});

// Returns the terrain behind the name of a map: it generates that of an id, and reads any other from its
// path.
tnt::Map genOrLoad(const hpi::Vfs& data, const std::string& name);

// Returns the starts of the recipe's map without making it.
std::vector<Cell> startsOf(const Params& recipe);

bool worldAvailable(std::uint8_t world, const hpi::Vfs& data);
// Steps forwards or backwards, and round the end, to the next world that is available. Stays when there is
// none.
std::uint8_t nextAvailableWorld(std::uint8_t world, int direction, const hpi::Vfs& data);

// What players must have in common to make the same maps: the files that section worlds are made of, and one
// number for the maps that the other worlds are cut from.
std::vector<std::string> assetPaths(const hpi::Vfs& data);
std::uint64_t harvestManifest(const hpi::Vfs& data);

// Forgets the pieces and maps that are kept for the harvested worlds.
void clearHarvestCache();

}  // namespace vh::mapgen
