/*
 * Shows an error to the player, even where SDL's own message box fails. `showErrorBox` tries that
 * box first, then starts video and lets `showUntilDismissed` open a small window that `drawBox`
 * repaints. It returns without a word if no window can be had, so callers need to log the error
 * themselves.
 */
#include "app/window.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "ui/gfx/shapes.h"
#include "ui/text/text.h"

#include <SDL.h>
#include <string_view>

namespace vh::app {

namespace {

constexpr float textSize = 2, margin = 30, lineStep = 26, hintRoom = 50;
constexpr int width = 700;

// Any key or mouse button counts, wherever the pointer is.
bool isDismissal(const SDL_Event& event) {
    return event.type == SDL_QUIT || event.type == SDL_KEYDOWN || event.type == SDL_MOUSEBUTTONDOWN ||
           (event.type == SDL_WINDOWEVENT && event.window.event == SDL_WINDOWEVENT_CLOSE);
}

void drawBox(Gpu& gpu, const std::vector<std::string>& lines) {
    const auto height = static_cast<float>(gpu.outputSize().h);
    gpu.clear({28, 30, 40, 255});
    float y = margin;
    for (const std::string& line : lines) {
        uiText(gpu, line, margin, y, textSize, {228, 232, 242, 255});
        y += lineStep;
    }
    uiText(gpu, "CLICK TO CLOSE", margin, height - hintRoom, textSize, {235, 225, 180, 255});
    SDL_RenderPresent(gpu.renderer());
}

void showUntilDismissed(const std::string& title, const std::string& text) {
    const std::vector<std::string> lines = uiTextWrap(text, textSize, width - 2 * margin);
    // The window fits its text: three lines need 60 + 78 + 50 = 188, with the hint at 138, below
    // the last line at 82.
    const int height = static_cast<int>(2 * margin + lineStep * static_cast<float>(lines.size()) + hintRoom);
    const std::unique_ptr<SDL_Window, void (*)(SDL_Window*)> window(
        SDL_CreateWindow(title.c_str(), SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED, width, height, 0),
        SDL_DestroyWindow);
    if (!window) return;
    SDL_Renderer* const renderer = SDL_CreateRenderer(window.get(), -1, SDL_RENDERER_SOFTWARE);
    if (!renderer) return;
    const SteadyClock clock;
    Gpu gpu(renderer, clock);
    // Waits 100 ms at most, so a quit request that brings no event is still noticed, and the text
    // is painted again each round.
    while (!platform::quitRequested()) {
        drawBox(gpu, lines);
        SDL_Event event;
        if (SDL_WaitEventTimeout(&event, 100) && isDismissal(event)) return;
    }
}

}  // namespace

// On Linux SDL leaves its box to zenity, which a bare desktop lacks. We then draw one ourselves.
void showErrorBox(const std::string& title, const std::string& text) {
    if (SDL_ShowSimpleMessageBox(SDL_MESSAGEBOX_ERROR, title.c_str(), text.c_str(), nullptr) == 0) return;
    // SDL counts these calls, so the matching one at the end leaves video running for whoever had
    // started it before.
    if (SDL_InitSubSystem(SDL_INIT_VIDEO) != 0) return;
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    // The two drivers named here show nothing on a screen, and a box that nobody can see would
    // wait for its dismissal without end.
    if (driver != "offscreen" && driver != "dummy") showUntilDismissed(title, text);  // Somebody is there.
    SDL_QuitSubSystem(SDL_INIT_VIDEO);
}

}  // namespace vh::app
