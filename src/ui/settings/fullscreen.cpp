#include "ui/settings/fullscreen.h"

#include "base/report.h"
#include "ui/settings/hotkeys.h"

#include <algorithm>

namespace vh {

bool toggleFullscreenKey(const SDL_Event& event, const ChordOverrides& overrides, bool& fullscreen) {
    if (event.type != SDL_KEYDOWN || event.key.repeat) return false;
    if (!fullscreenPress(overrides, event.key.keysym.sym, event.key.keysym.mod, SDL_IsTextInputActive()))
        return false;
    fullscreen = !fullscreen;
    SDL_Window* window = SDL_GetWindowFromID(event.key.windowID);
    if (!window) window = SDL_GetKeyboardFocus();
    if (window) applyFullscreen(window, fullscreen);
    return true;
}

void applyFullscreen(SDL_Window* window, bool on) {
    if (SDL_SetWindowFullscreen(window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0) != 0)
        logLine("fullscreen: %s", SDL_GetError());
    if (on) return;
    SDL_RestoreWindow(window);
    SDL_Rect usable{};
    if (SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &usable) != 0) return;
    int width = 0, height = 0;
    SDL_GetWindowSize(window, &width, &height);
    if (SDL_RectEmpty(&usable) || (20 * width < 19 * usable.w && 20 * height < 19 * usable.h)) return;
    width = 3 * usable.w / 4;
    height = 3 * usable.h / 4;
    SDL_SetWindowSize(window, width, height);
    SDL_SetWindowPosition(window, usable.x + (usable.w - width) / 2, usable.y + (usable.h - height) / 2);
}

bool& dpiIgnoredAtStartup() {
    static bool ignored = false;
    return ignored;
}

}  // namespace vh
