#pragma once

#include "tests/support/hand_clock.h"
#include "ui/gfx/gpu.h"

#include <memory>
#include <string>

namespace vh::test {

// A window that nobody sees, with a renderer of Mesa's: "opengl", or "opengles2", which is accelerated too
// but takes no GL call of ours. It throws when the renderer cannot be had. Only one may live at a time.
class GlWindow {
    std::unique_ptr<SDL_Window, void (*)(SDL_Window*)> window;

  public:
    explicit GlWindow(const char* renderer = "opengl", PixelSize size = {640, 480});

    HandClock clock;
    Gpu gpu;

    Bytes pixels();
    void savePng(const std::string& file);
};

// The number of pixels whose red, green or blue differ by more than `tolerance`.
std::size_t differingPixels(ByteView a, ByteView b, int tolerance = 0);

}  // namespace vh::test
