#pragma once

#include "app/launch.h"

#include <string>

namespace vh {
class SettingsStore;
}
namespace vh::hpi {
class Vfs;
}

// What the map editor asks for when it starts the game. Both throw a StartFailure.
namespace vh::app {

// Puts the snapshot into the user's map cache and into `data`. Returns the launch that plays it.
Launch prepareTestMap(hpi::Vfs& data, const std::string& snapshot);

// Makes that pack the only one that is ticked in the single-player room, for this run.
void selectGameMod(const std::string& pack, bool withTestMap, const std::string& dataDir,
                   SettingsStore& settings);

}  // namespace vh::app
