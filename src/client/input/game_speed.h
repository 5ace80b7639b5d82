#pragma once

#include "client/input/controller.h"

#include <string>

namespace vh::client {

// Plus, minus and Pause. A local World follows at once; in a room the server decides. Returns whether the key
// is one of them.
bool speedKey(const Controller& c, const SDL_KeyboardEvent& event);

// `step` counts tenths above normal speed.
std::string speedNotice(int step);

}  // namespace vh::client
