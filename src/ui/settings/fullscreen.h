#pragma once

#include "ui/settings/settings.h"

#include <SDL.h>

namespace vh {

// Flips `fullscreen` and the window when the event is the fullscreen key, and says whether it was. The caller
// saves the setting.
bool toggleFullscreenKey(const SDL_Event& event, const ChordOverrides& overrides, bool& fullscreen);

// Leaving fullscreen gives the window what it had before: its size, or that it was maximised. One that filled
// the display by its own size is shrunk, so that the change shows.
void applyFullscreen(SDL_Window* window, bool on);

// Whether this process has told the system that it scales itself. The setting takes effect only at a start.
bool& dpiIgnoredAtStartup();

}  // namespace vh
