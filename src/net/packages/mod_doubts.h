#pragma once

#include "data/archives/vfs.h"

#include <filesystem>
#include <memory>
#include <string>
#include <vector>

namespace vh::net::mods {

// What in a host's packs does nothing, in words for him: an archive that was not copied to its end, a pack
// whose files all lie where the game never looks, and a unit whose wreck nobody has described. `files` are
// those of all the packs.
std::vector<std::string> doubtsAbout(const std::filesystem::path& dataFolder,
                                     const std::vector<std::string>& packs,
                                     std::shared_ptr<const hpi::FileMap> files);

}  // namespace vh::net::mods
