/*
 * Fits the canvas into a window and switches the renderer to its units. The layout is computed
 * once from the window size, and both the ground and the drawing scope take their position from
 * it.
 */
#include "ui/widgets/canvas.h"

#include "ui/gfx/shapes.h"

#include <algorithm>

namespace vh {

CanvasLayout CanvasLayout::fitted(PixelSize window) {
    // At least 1, so that the scale, which the margins divide by, stays above zero.
    const float w = static_cast<float>(std::max(1, window.w)), h = static_cast<float>(std::max(1, window.h));
    const float scale = std::min(w / canvasWidth, h / canvasHeight);
    // Along the side that fits exactly, the division may come out a hair short.
    const auto margin = [&](float pixels, float units) {
        // A window of 1920 by 1200 gives scale 2 and an upper margin of (600 - 540) / 2 = 30
        // units.
        return std::max(0.0F, std::floor((pixels / scale - units) / 2));
    };
    return {scale, margin(w, canvasWidth), margin(h, canvasHeight)};
}

void drawCanvasGround(Gpu& gpu, const CanvasLayout& layout) {
    const Rect canvas = layout.toWindow({0, 0, canvasWidth, canvasHeight});
    gpu.clear({8, 9, 13, 255});
    fill(gpu, canvas, {16, 18, 26, 255});
    outline(gpu, canvas.inset(-2), {60, 66, 90, 255});
}

OnCanvas::OnCanvas(Gpu& gpu, const CanvasLayout& layout) : before(gpu) {
    // SDL multiplies the viewport by the scale, so it is given in canvas units and set after the
    // scale.
    const SDL_Rect viewport{int(layout.offsetX), int(layout.offsetY), int(canvasWidth), int(canvasHeight)};
    SDL_RenderSetScale(gpu.renderer(), layout.scale, layout.scale);
    SDL_RenderSetViewport(gpu.renderer(), &viewport);
}

}  // namespace vh
