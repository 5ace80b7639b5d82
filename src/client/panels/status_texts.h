#pragma once

#include "client/panels/panel_links.h"

#include <SDL_pixels.h>
#include <optional>
#include <string>

namespace vh::client {

struct Moment;

// The band across the view that says how the match has ended.
struct ResultBanner {
    std::string title;
    SDL_Color colour;
    const char* subtitle;
};

// Empty while the match is undecided.
std::optional<ResultBanner> resultBanner(const PanelLinks& links, const Moment& m);

// Draws whom the match waits for, and for how many seconds more. Under a loading screen that is all there is
// to say.
void drawWaits(const PanelLinks& links, const Moment& m, int width);

// Draws all that is said over the world about the state of the match: its clock, trouble with the network,
// the notice, the pause, the result, and that one only watches.
void drawStatusTexts(const PanelLinks& links, const Moment& m);

}  // namespace vh::client
