#pragma once

#include "client/panels/panel_links.h"
#include "ui/gfx/points.h"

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

// Draws what there is to say over a loading screen: whom the match waits for, and what has failed.
void drawLoadingTexts(const PanelLinks& links, const Moment& m);

// Draws all that is said over the world about the state of the match: its clock, trouble with the network,
// the notice, the pause, the result, and that one only watches. Returns the part of the window with
// the result or, before it, with what holds the match up.
Rect drawStatusTexts(const PanelLinks& links, const Moment& m);

// Over the loading screen of a host who has asked to leave it: what that does to his guests.
void drawLeaveWarning(const PanelLinks& links, const Moment& m);

}  // namespace vh::client
