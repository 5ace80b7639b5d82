#pragma once

#include <filesystem>
#include <string_view>

namespace vh::hpi {

enum class Links { Follow, Refuse };

// The folder of that name in any letter case, as other systems would find it. An empty path when there is
// none.
std::filesystem::path subfolderNamed(const std::filesystem::path& parent, std::string_view name,
                                     Links links = Links::Follow);

}  // namespace vh::hpi
