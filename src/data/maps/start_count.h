#pragma once

#include "base/ascii.h"
#include "data/text/tdf.h"

#include <algorithm>
#include <charconv>
#include <climits>
#include <string_view>

namespace vh::tnt {

// Returns how many start positions one schema of a scenario file has.
inline int startCount(const tdf::Node& schema) {
    const tdf::Node* const specials = schema.child("specials");
    if (!specials) return 0;
    return static_cast<int>(std::ranges::count_if(specials->orderedChildren(), [](const auto& special) {
        return lowered(special.second->valueOr("specialwhat", "")).starts_with("startpos");
    }));
}

// Returns the largest number in a text, 0 without any. Scenario files tell the players that a map is for as
// "4", "2-4" or "2, 3, 4".
inline int largestNumber(std::string_view text) {
    unsigned largest = 0;  // takes no dash for a sign
    for (const char *at = text.data(), *end = at + text.size(); at != end;) {
        unsigned number = 0;
        const auto [next, fault] = std::from_chars(at, end, number);
        if (fault == std::errc()) largest = std::max(largest, number);
        at = next == at ? at + 1 : next;
    }
    return static_cast<int>(std::min<unsigned>(largest, INT_MAX));
}

}  // namespace vh::tnt
