#pragma once

#include "client/input/controller.h"

namespace vh::client {

// Motion, buttons and wheel, on the HUD, the minimap and the world. Other events are ignored.
void mouseInput(const Controller& c, const Moment& m, const SDL_Event& event, const Held& held);

}  // namespace vh::client
