#pragma once

#include <SDL_render.h>

namespace vh {
class Gpu;
}

namespace vh::client {

struct Moment;
struct UnitR;

// What its owner's dance does to a unit.
struct EmoteMotion {
    bool any = false;
    float turn = 0;  // radians
    float hop = 0;   // up the screen, in pixels at zoom 1
    SDL_Color tint{};
    float tintStrength = 0;
};

EmoteMotion emoteMotion(const Moment& m, const UnitR& unit);

// Draws the pool of light under a unit that dances, and nothing for any other.
void drawEmoteDisc(Gpu& gpu, const Moment& m, const UnitR& unit, SDL_FPoint centre);

}  // namespace vh::client
