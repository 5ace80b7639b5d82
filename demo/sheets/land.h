#pragma once

#include <filesystem>

namespace vh::demo {

// The palette, what grows, what burns and bursts, and each map as a player would see it.
void drawLandSheets(const std::filesystem::path& folder);

}  // namespace vh::demo
