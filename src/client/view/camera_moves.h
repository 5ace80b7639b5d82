#pragma once

#include "client/view/control.h"
#include "client/view/moment.h"

union SDL_Event;

// How the player moves the camera. `camera` is the one that the Moment shows.
namespace vh::client {

void trackMouse(Pointer& pointer, const Layout& layout, WindowPoint at);

// Makes the player's commander, or else its first unit, the place at which the match is first shown.
void startAtCommander(Camera& camera, Control& control, const Frame& frame, int player);

// Nothing happens when the frame has no such unit.
void centerOn(Camera& camera, const Moment& m, std::int32_t unit);
// False, and nothing happens, when no selected unit lives.
bool centerOnSelection(Camera& camera, const Moment& m, const Control& control);

// The wheel zooms about the pointer, plus and minus about the middle, and the arrow keys scroll. Returns
// whether the event was one of these.
bool cameraInput(Camera& camera, const Moment& m, const Pointer& pointer, const SDL_Event& event);

// Once a frame, before the match steps: scrolls at the window's edge, follows the selection, and draws the
// map up to the lower edge when no panel hides the strip past its end any more.
void cameraFrame(Camera& camera, const Moment& m, const Pointer& pointer, const Control& control, float dt);

// Once a frame, before it is drawn: goes to the start of the match, and keeps zoom and place within bounds.
void prepareCamera(Camera& camera, const Moment& m);

}  // namespace vh::client
