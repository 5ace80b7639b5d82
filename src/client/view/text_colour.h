#pragma once

#include <SDL_pixels.h>

namespace vh::client {

// The colour of a player for letters on a dark ground, on which some of the colours cannot be read.
inline SDL_Color textColour(SDL_Color player) {
    const auto lighter = [](Uint8 channel) { return static_cast<Uint8>((channel + 255) / 2); };
    return {lighter(player.r), lighter(player.g), lighter(player.b), 255};
}

}  // namespace vh::client
