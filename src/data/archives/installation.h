#pragma once

#include "data/archives/vfs.h"

#include <filesystem>
#include <string>
#include <vector>

namespace vh::hpi {

// The data set of a game folder: its archives, music and maps, then the files of the named mod packs. Also
// makes the sides of the bare game those of the process: a mod can add no side, because the server that seats
// the players would not know it.
Vfs mountRetailRoot(const std::filesystem::path& root, const std::vector<std::string>& gameMods,
                    const std::vector<std::string>& cosmeticMods);

// Whether the folder holds a game that can be played; if not, `reason` says why.
bool validInstall(const std::filesystem::path& root, std::string* reason = nullptr);

// Sixteen digits that tell one set of archives from another by their names and sizes.
std::string rootManifest(const std::filesystem::path& root);

// Below it lie the user's own maps (Maps) and the downloaded ones (MapCache). Empty until it is set.
void setUserMapRoot(const std::filesystem::path& folder);
std::filesystem::path userMapRoot();

}  // namespace vh::hpi
