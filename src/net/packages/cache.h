#pragma once

#include "base/stop_token.h"
#include "data/generator/map_id.h"
#include "net/packages/eviction.h"
#include "net/packages/package.h"

#include <filesystem>

// Verified packages on the disk, by digest, below a root that several programs may share. They are kept for
// replays, which name them: a save that would pass the limit first removes packages that no replay names, and
// throws when that is not enough.
//
// A load answers nothing when it has no sound file of that digest and of `expectedSize` (0 = any), and throws
// when the package is larger than `budget`.
namespace vh::net::maps {

// For each of the two caches and for the generated maps, unless the operator says otherwise.
constexpr std::uint64_t defaultQuota = 4096ull << 20;

// Generated maps are kept among the player's own, under names that begin with this mark.
constexpr std::string_view userMapFolder = "Maps", generatedMark = mapgen::savedMark;

// Writes the pieces, which have `size` bytes together, as one file. Throws when that fails.
void publishMapFile(const std::filesystem::path& file, std::span<const ByteView> pieces, std::uint64_t size);

// Writes a bundle, through which the map also appears in the list of maps.
void saveCache(const std::filesystem::path& root, const Package& package, const StorageLimit& limit = {});
PackagePtr loadCache(const std::filesystem::path& root, const std::string& digest,
                     std::uint64_t budget = maxPackageBytes, std::uint64_t expectedSize = 0,
                     const StopToken& stop = {});

// Clears both caches of what crashed writers have left. A program calls it once when it starts.
void sweepCaches(const std::filesystem::path& root);

}  // namespace vh::net::maps

namespace vh::net::mods {

void saveCache(const std::filesystem::path& root, const maps::Package& package,
               const StorageLimit& limit = {});
maps::PackagePtr loadCache(const std::filesystem::path& root, const std::string& digest,
                           std::uint64_t budget = maps::maxPackageBytes, std::uint64_t expectedSize = 0);

}  // namespace vh::net::mods
