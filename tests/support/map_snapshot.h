#pragma once

#include "data/archives/vfs.h"

#include <filesystem>

namespace vh::test {

// Saves the smallest map of `data` as the editor would for a test: as "Trial", with an AI profile of its own,
// and with one file that the map does not need. Returns the path of the snapshot.
std::filesystem::path writeMapSnapshot(const hpi::Vfs& data, const std::filesystem::path& folder);

}  // namespace vh::test
