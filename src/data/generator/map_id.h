#pragma once

#include <string_view>

namespace vh::mapgen {

// Maps that are made and not stored are named by an id that holds all their settings.
inline bool isGeneratedMapId(std::string_view map) { return map.starts_with("~gen1~"); }

}  // namespace vh::mapgen
