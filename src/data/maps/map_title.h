#pragma once

#include "base/ascii.h"

#include <string>

namespace vh {

// A title may only change letter case and spaces: players must be able to tell each other which map they
// mean.
inline bool titleNamesMap(std::string title, std::string map) {
    std::erase(title, ' ');
    std::erase(map, ' ');
    return sameName(title, map);
}

}  // namespace vh
