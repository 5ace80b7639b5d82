#pragma once

#include "ui/gfx/gpu.h"

namespace vh {

// Where the canvas of 960 by 540 lies in a window: as large as fits, and centred.
struct CanvasLayout {
    float scale = 1;
    float offsetX = 0, offsetY = 0;  // whole units of the canvas

    static CanvasLayout fitted(PixelSize window);

    CanvasPoint toCanvas(WindowPoint point) const {
        return {point.x / scale - offsetX, point.y / scale - offsetY};
    }
    Rect toWindow(const Rect& r) const {
        return {(r.x + offsetX) * scale, (r.y + offsetY) * scale, r.w * scale, r.h * scale};
    }
};

// Clears the window and paints the empty canvas in its frame.
void drawCanvasGround(Gpu& gpu, const CanvasLayout& layout);

// While this lives, the renderer draws in units of the canvas and only inside it.
class OnCanvas {
  public:
    OnCanvas(Gpu& gpu, const CanvasLayout& layout);

  private:
    RenderState before;
};

}  // namespace vh
