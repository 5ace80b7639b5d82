#pragma once

#include <cstdint>
#include <filesystem>
#include <string>

namespace vh::hpi {
class Vfs;
}

namespace vh::net::maps {

// Keeps a generated map in `root`/Maps as the editor would have saved it, so that it appears in the list of
// maps and can be edited. Returns the file, which is left alone when it is there already. Returns an empty
// path for the name of any other map. Throws when the map cannot be made or stored; a quota of 0 is no limit.
std::filesystem::path saveGenerated(const std::filesystem::path& root, const hpi::Vfs& data,
                                    const std::string& mapId, std::uint64_t quota);

}  // namespace vh::net::maps
