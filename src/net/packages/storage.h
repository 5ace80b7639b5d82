#pragma once

#include "base/bytes.h"

#include <filesystem>

// Folders that strangers fill: what they hold, how much more fits, and how a file gets into them.
namespace vh {

constexpr std::uint64_t storageEntryLimit = 20000;

// The bytes of the files directly in the folder whose names begin with `prefix`. Throws when one of them is a
// link, or when the folder has more entries than the limit.
std::uint64_t storageUsage(const std::filesystem::path& folder, std::string_view prefix = {},
                           std::uint64_t entryLimit = storageEntryLimit);

// Throws "storage quota reached" when the needed bytes do not fit. A quota of 0 is no limit.
void storageRoom(std::uint64_t used, std::uint64_t needed, std::uint64_t quota);

enum class Written : std::uint8_t { Done, NotSaved, NotPublished };

// Writes the pieces as one file, which gets its name only once it is whole on the disk and replaces any file
// of that name. After a failure nothing is left behind.
Written writeAtomic(const std::filesystem::path& file, std::span<const ByteView> pieces);

// Removes what a `writeAtomic` that died more than an hour ago has left in the folder.
void removeStaleTemporaries(const std::filesystem::path& folder);

}  // namespace vh
