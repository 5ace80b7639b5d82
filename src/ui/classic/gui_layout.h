#pragma once

#include "ui/gfx/points.h"

#include <algorithm>

namespace vh {

constexpr int guiWidth = 640, guiHeight = 480;

// Where the space of a classic screen lies in the window.
struct GuiLayout {
    float scale = 1;  // window pixels for one of its own
    float x = 0, y = 0;

    // Returns the largest layout that fits into the window, centred.
    static GuiLayout fitted(PixelSize window) {
        const float w = static_cast<float>(window.w), h = static_cast<float>(window.h);
        const float scale = std::min(w / guiWidth, h / guiHeight);
        return {scale, (w - guiWidth * scale) / 2, (h - guiHeight * scale) / 2};
    }

    Rect toWindow(const Rect& r) const {
        return {r.x * scale + x, r.y * scale + y, r.w * scale, r.h * scale};
    }
    SDL_FPoint toGui(float windowX, float windowY) const {
        return {(windowX - x) / scale, (windowY - y) / scale};
    }
};

}  // namespace vh
