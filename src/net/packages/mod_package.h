#pragma once

#include "net/packages/package.h"

#include <filesystem>

// A game-mod package holds the names of the host's packs and all their files, which may be of any kind. Both
// functions throw a text for the player, and may run on any thread.
namespace vh::net::mods {

// The order of the names does not matter.
maps::PackagePtr build(const std::filesystem::path& dataFolder, std::vector<std::string> packs);

// Checks bytes from a stranger.
maps::PackagePtr decode(Bytes bytes, std::string_view expectedDigest);

}  // namespace vh::net::mods
