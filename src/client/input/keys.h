#pragma once

#include "client/input/controller.h"

namespace vh::client {

// A key that no screen, panel or chat line has taken: orders, selections, squads, speed and the camera.
// Escape leaves a match that `isOver`.
void keyInput(const Controller& c, const Moment& m, const SDL_Event& event, bool isOver);

}  // namespace vh::client
