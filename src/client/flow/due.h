#pragma once

#include <optional>

namespace vh::client {

// What a step of the match flow leaves for the road that called it.
struct Due {
    bool start = false;                  // The server has begun a match: set it up.
    bool resetDisplay = false;           // The World has jumped: all that is only for the eye begins anew.
    std::optional<float> cosmetic = {};  // The picture has moved on by this many seconds of game time.
    bool silenced = false;               // It runs too fast to be heard.
};

}  // namespace vh::client
