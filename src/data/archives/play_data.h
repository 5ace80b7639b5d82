#pragma once

#include "data/archives/gameplay_digest.h"
#include "data/archives/vfs.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

namespace vh::hpi {

// The data set of a match: the installation, the game mods in use, and those of the player's cosmetic packs
// that leave the match as it is for everybody else. Packs left out are added to `leftOut`, each with its
// reason.
Vfs mountPlayVfs(const std::filesystem::path& root, FileMap gameMods, std::vector<std::string> cosmeticPacks,
                 bool cosmeticsInUse, std::vector<std::string>* leftOut);

// Path of the map that players and rooms call by this name; empty when there is none. The id of a generated
// map stays as it is.
std::string findMap(const Vfs& data, const std::string& name);

// Returns the shown name and the path of each map, sorted. Maps of the same name are listed once.
std::vector<std::pair<std::string, std::string>> listMaps(const Vfs& data);

// Returns the same of the map for a player who has not chosen any: the first by name. A random map that was
// saved after a match is taken only when there is no other, and one without its .ota file, which has no start
// positions, after all others. Empty without maps.
std::pair<std::string, std::string> usualMap(const Vfs& data);

}  // namespace vh::hpi
