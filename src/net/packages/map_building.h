#pragma once

#include "net/packages/package.h"

#include <filesystem>

namespace vh::hpi {
class Vfs;
}

// Makes map packages of what is on this machine. All functions throw a text for the player.
namespace vh::net::maps {

// The package of an installed map, by the name that players call it. It passes the checks of `decode`, so a
// map that could not be received is refused here.
PackagePtr build(const hpi::Vfs& data, const std::string& mapName);

// The same for a player who takes over a room: he may have its map only from an earlier match. Of several
// such maps of one name the latest counts.
PackagePtr buildForRoom(const hpi::Vfs& data, const std::string& mapName);

// The package of a map that the editor has saved for a test, marked so that its own scenario is played. What
// the snapshot lacks comes from `data`.
PackagePtr importSnapshot(const hpi::Vfs& data, const std::filesystem::path& file);

}  // namespace vh::net::maps
