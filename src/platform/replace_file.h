#pragma once

#include <filesystem>
#include <string_view>

namespace vh::platform {

// Puts `text` in place of the file, with the line ends of this system. Even after a power failure there is
// either the whole old file or the whole new one. Returns false when the old one still stands.
bool replaceTextFile(const std::filesystem::path& file, std::string_view text);

}  // namespace vh::platform
