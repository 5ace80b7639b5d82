#pragma once

#include "base/bytes.h"

#include <filesystem>

namespace vh {

// The whole file. Throws "cannot open <path>", also when the disk gives fewer bytes than the file has: half a
// file must never pass for a whole one.
Bytes readFile(const std::filesystem::path& file);

// For messages: the same text on every system.
std::string utf8(const std::filesystem::path& path);

}  // namespace vh
