#include "tests/support/game/gl_window.h"

#include "data/art/png.h"

#include <SDL.h>
#include <cstdlib>
#include <stdexcept>

namespace vh::test {
namespace {

SDL_Window* openWindow(const char* renderer, PixelSize size) {
    SDL_setenv("SDL_VIDEODRIVER", "offscreen", 1);
    SDL_SetHint(SDL_HINT_RENDER_DRIVER, renderer);
    SDL_SetHint(SDL_HINT_RENDER_BATCHING, "1");
    if (!SDL_WasInit(SDL_INIT_VIDEO) && SDL_InitSubSystem(SDL_INIT_VIDEO) != 0)
        throw std::runtime_error(SDL_GetError());
    SDL_GL_ResetAttributes();
    SDL_Window* window = SDL_CreateWindow("test", 0, 0, size.w, size.h, SDL_WINDOW_OPENGL);
    if (!window) throw std::runtime_error(SDL_GetError());
    SDL_WarpMouseInWindow(window, size.w / 2, size.h / 2);  // Where it is put at first, it scrolls the map.
    return window;
}

}  // namespace

GlWindow::GlWindow(const char* renderer, PixelSize size)
    : window(openWindow(renderer, size), SDL_DestroyWindow),
      gpu(SDL_CreateRenderer(window.get(), -1, 0), clock) {
    if (std::string_view(gpu.driverName()) != renderer)
        throw std::runtime_error(std::string("no renderer ") + renderer);
}

Bytes GlWindow::pixels() {
    gpu.resetState();
    return readPixels(gpu);
}

void GlWindow::savePng(const std::string& file) {
    Bytes rgba = pixels();
    for (std::size_t alpha = 3; alpha < rgba.size(); alpha += 4) rgba[alpha] = 255;
    png::write(file, gpu.outputSize().w, gpu.outputSize().h, rgba);
}

std::size_t differingPixels(ByteView a, ByteView b, int tolerance) {
    if (a.size() != b.size() || a.empty()) return SIZE_MAX;
    std::size_t count = 0;
    const auto differs = [&](std::size_t i) { return std::abs(a[i] - b[i]) > tolerance; };
    for (std::size_t i = 0; i < a.size(); i += 4) count += differs(i) || differs(i + 1) || differs(i + 2);
    return count;
}

}  // namespace vh::test
