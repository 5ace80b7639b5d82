#pragma once

#include "base/stop_token.h"
#include "data/archives/vfs.h"

#include <set>

// Which files belong to a map. Building a package asks the installation and takes what is named; decoding one
// asks the package itself and refuses whatever is not named. All paths are name keys.
namespace vh::net::maps {

using PathSet = std::set<std::string>;

// The files that may lie beside the map under its name.
PathSet companionPaths(const std::string& mapPath);

// The default profile and the one that the map's scenario file names, whether they exist or not.
PathSet aiProfilePaths(const hpi::FileMap& files, const std::string& mapPath);

// The files that define the map's features and all that those turn into, and such art of theirs as exists.
// Throws tdf::ParseLimitError when the definitions are too many to read, or when it is stopped.
PathSet featureResources(std::span<const std::string> featureNames, const std::string& mapPath,
                         const hpi::Vfs& data, const StopToken& stop);

}  // namespace vh::net::maps
