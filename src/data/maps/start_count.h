#pragma once

#include "base/ascii.h"
#include "data/text/tdf.h"

#include <algorithm>

namespace vh::tnt {

// Returns how many start positions one schema of a scenario file has.
inline int startCount(const tdf::Node& schema) {
    const tdf::Node* const specials = schema.child("specials");
    if (!specials) return 0;
    return static_cast<int>(std::ranges::count_if(specials->orderedChildren(), [](const auto& special) {
        return lowered(special.second->valueOr("specialwhat", "")).starts_with("startpos");
    }));
}

}  // namespace vh::tnt
