#pragma once

#include "base/bytes.h"

#include <filesystem>

namespace vh {

// The whole file. Throws "cannot open <path>", also when the disk gives fewer bytes than the file has: half a
// file must never pass for a whole one.
Bytes readFile(const std::filesystem::path& file);

// Returns the path as UTF-8 with forward slashes, so that a message reads the same on every system.
std::string utf8(const std::filesystem::path& path);

}  // namespace vh
