#pragma once

#include <cstdint>
#include <filesystem>

namespace vh::platform {

enum class Protection : std::uint8_t { Done, UserUnknown, Refused };

// Closes an existing folder to everybody but the user of this process, whatever the folder above it allows.
// On Linux a folder of another user is refused, even to root: its owner could open it again.
Protection protectFolder(const std::filesystem::path& folder);

}  // namespace vh::platform
