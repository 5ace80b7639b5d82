#pragma once

#include "data/archives/mods.h"
#include "data/archives/vfs.h"
#include "sim/types/type_registry.h"

#include <filesystem>
#include <string>
#include <vector>

namespace vh::client {

// The data set that a view plays. All threads read it; it changes only at a match start and when the maps are
// listed anew, with every other reader stopped. The members keep their addresses.
struct GameData {
    hpi::Vfs vfs;
    sim::TypeRegistry registry;
    std::filesystem::path dataDir;  // Empty: there is no folder to take mods from.
    hpi::ModUse modUse;
    std::string mapPath;                         // The terrain file in `vfs`, or the id of a generated map.
    std::vector<std::string> cosmeticModsInUse;  // Those that are always on, for the briefing.
};

}  // namespace vh::client
