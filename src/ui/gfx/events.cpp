/*
 * Reads keys, mouse and events from SDL and converts mouse positions from window points to
 * renderer pixels. Polled mouse events are rewritten in place, so they carry the same coordinates
 * that the pointer query gives; other events pass through unchanged.
 */
#include "ui/gfx/events.h"

#include "ui/gfx/gpu.h"

namespace vh {
namespace {

// On a dense display a window has more pixels than the system has points for it.
SDL_Point toPixels(const Gpu& gpu, int x, int y) {
    int width = 0, height = 0;
    if (SDL_Window* window = gpu.window()) SDL_GetWindowSize(window, &width, &height);
    if (width <= 0 || height <= 0) return {x, y};
    // This is the size of the current target, so the window must be the target when positions are
    // converted.
    const PixelSize output = gpu.outputSize();
    return {x * output.w / width, y * output.h / height};
}

}  // namespace

Held readHeld() {
    const SDL_Keymod keys = SDL_GetModState();
    const Uint32 buttons = SDL_GetMouseState(nullptr, nullptr);
    return {.shift = (keys & KMOD_SHIFT) != 0,
            .ctrl = (keys & KMOD_CTRL) != 0,
            .alt = (keys & KMOD_ALT) != 0,
            .left = (buttons & SDL_BUTTON_LMASK) != 0,
            .middle = (buttons & SDL_BUTTON_MMASK) != 0,
            .right = (buttons & SDL_BUTTON_RMASK) != 0};
}

WindowPoint readPointer(const Gpu& gpu) {
    int x = 0, y = 0;
    SDL_GetMouseState(&x, &y);
    const SDL_Point at = toPixels(gpu, x, y);
    return {static_cast<float>(at.x), static_cast<float>(at.y)};
}

bool pollEvent(const Gpu& gpu, SDL_Event& event) {
    if (!SDL_PollEvent(&event)) return false;
    if (event.type == SDL_MOUSEMOTION) {
        SDL_MouseMotionEvent& motion = event.motion;
        const SDL_Point now = toPixels(gpu, motion.x, motion.y);
        // Both ends are converted and then subtracted, so that steps add up to the positions. At
        // 1.5 pixels a point, a move from 1 to 2 goes from pixel 1 to 3, where scaling the step
        // alone would give 1.
        const SDL_Point before = toPixels(gpu, motion.x - motion.xrel, motion.y - motion.yrel);
        motion.x = now.x, motion.y = now.y;
        motion.xrel = now.x - before.x, motion.yrel = now.y - before.y;
    } else if (event.type == SDL_MOUSEBUTTONDOWN || event.type == SDL_MOUSEBUTTONUP) {
        const SDL_Point at = toPixels(gpu, event.button.x, event.button.y);
        event.button.x = at.x, event.button.y = at.y;
    }
    return true;
}

}  // namespace vh
