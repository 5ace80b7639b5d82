#pragma once

#include "ui/gfx/points.h"

#include <SDL_events.h>

namespace vh {

class Gpu;

// The modifier keys and mouse buttons that are down. Loops read them and pass them on: a pushed event does
// not change what SDL reports, so code that asked SDL itself could not be tested.
struct Held {
    bool shift = false, ctrl = false, alt = false;
    bool left = false, middle = false, right = false;
};

Held readHeld();
// Returns where the pointer is now, in the renderer's coordinates.
WindowPoint readPointer(const Gpu& gpu);

// Takes the next event, with mouse positions in the renderer's coordinates. False when none is waiting.
bool pollEvent(const Gpu& gpu, SDL_Event& event);

}  // namespace vh
