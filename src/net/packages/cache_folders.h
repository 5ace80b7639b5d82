#pragma once

#include <string_view>

// Where verified packages are kept, below the folder of the player's files.
namespace vh::net {

constexpr std::string_view mapFolder = "MapCache", modFolder = "ModCache";

}  // namespace vh::net
