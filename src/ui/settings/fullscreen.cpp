#include "ui/settings/fullscreen.h"

#include "base/report.h"
#include "ui/settings/hotkeys.h"

#include <algorithm>

namespace vh {
namespace {

// SDL puts the pointer back at the same pixel of the window, which in a smaller one may lie at the edge, and
// then a match scrolls away. So it goes to the same part of the picture. One that was outside stays where it
// was, but SDL has to be told: it enters with the place that it had before the window grew.
class RestingPointer {
  public:
    explicit RestingPointer(SDL_Window* of) : window(of), inside(SDL_GetMouseFocus() == of) {
        inside ? SDL_GetMouseState(&x, &y) : SDL_GetGlobalMouseState(&x, &y);
        SDL_GetWindowSize(window, &width, &height);
    }
    ~RestingPointer() {
        if (inside) {
            int left = 0, top = 0, newWidth = 0, newHeight = 0;
            SDL_GetWindowPosition(window, &left, &top);
            SDL_GetWindowSize(window, &newWidth, &newHeight);
            x = left + x * newWidth / std::max(width, 1);
            y = top + y * newHeight / std::max(height, 1);
        }
        SDL_WarpMouseGlobal(x, y);
    }
    RestingPointer(const RestingPointer&) = delete;
    RestingPointer& operator=(const RestingPointer&) = delete;

  private:
    SDL_Window* window;
    bool inside;
    int x = 0, y = 0, width = 0, height = 0;
};

}  // namespace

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
    // This process has one window. After fullscreen SDL no longer knows that it was maximised, and may go on
    // for a moment to report the display's size as the window's.
    static struct {
        int width = 0, height = 0;
        bool maximised = false;
    } before;
    const RestingPointer pointer(window);
    const Uint32 flags = SDL_GetWindowFlags(window);
    if (on && !(flags & SDL_WINDOW_FULLSCREEN)) {
        SDL_GetWindowSize(window, &before.width, &before.height);
        before.maximised = (flags & SDL_WINDOW_MAXIMIZED) != 0;
    }
    if (SDL_SetWindowFullscreen(window, on ? SDL_WINDOW_FULLSCREEN_DESKTOP : 0) != 0)
        logLine("fullscreen: %s", SDL_GetError());
    if (on) return;
    if (before.maximised) return SDL_MaximizeWindow(window);

    SDL_Rect usable{};
    const bool known =
        SDL_GetDisplayUsableBounds(std::max(0, SDL_GetWindowDisplayIndex(window)), &usable) == 0 &&
        !SDL_RectEmpty(&usable);
    if (!known || (20 * before.width < 19 * usable.w && 20 * before.height < 19 * usable.h))
        return SDL_SetWindowSize(window, before.width, before.height);
    const int width = 3 * usable.w / 4, height = 3 * usable.h / 4;
    SDL_SetWindowSize(window, width, height);
    SDL_SetWindowPosition(window, usable.x + (usable.w - width) / 2, usable.y + (usable.h - height) / 2);
}

bool& dpiIgnoredAtStartup() {
    static bool ignored = false;
    return ignored;
}

}  // namespace vh
