#include "app/window.h"

#include "app/app_icon.h"
#include "app/start_failure.h"
#include "base/report.h"
#include "base/version.h"
#include "platform/this_process.h"
#include "ui/gfx/render_driver.h"
#include "ui/settings/fullscreen.h"
#include "ui/settings/settings_store.h"
#include "ui/text/runtime_settings.h"

#include <SDL.h>
#include <algorithm>
#include <cmath>

namespace vh::app {

namespace {

constexpr float usualDpi = 96;

std::string plainTitle() { return std::string("Varnholt ") + version; }

// 0 when the system does not tell.
float dpiOf(int display) {
    float dpi = 0;
    return SDL_GetDisplayDPI(display, &dpi, nullptr, nullptr) == 0 ? std::max(dpi, 0.0f) : 0;
}

void setIcon(SDL_Window* window) {
    constexpr int size = 64;
    Bytes pixels = appicon::render(size);
    SDL_Surface* const icon =
        SDL_CreateRGBSurfaceWithFormatFrom(pixels.data(), size, size, 32, size * 4, SDL_PIXELFORMAT_ABGR8888);
    if (icon) SDL_SetWindowIcon(window, icon);
    SDL_FreeSurface(icon);
}

// Full HD, or as much of it as the display has room for.
struct FirstSize {
    PixelSize pixels{1920, 1080};
    bool takesAllRoom = false;

    FirstSize() {
        SDL_Rect room{};
        if (SDL_GetDisplayUsableBounds(0, &room) != 0 || room.w <= 0 || room.h <= 0) return;
        pixels = {std::min(room.w, pixels.w), std::min(room.h, pixels.h)};
        takesAllRoom = pixels.w == room.w || pixels.h == room.h;
    }
};

SDL_Window* openWindow(const Settings& settings) {
    const PixelSize size = FirstSize().pixels;
    SDL_Window* const window = SDL_CreateWindow(plainTitle().c_str(), SDL_WINDOWPOS_CENTERED,
                                                SDL_WINDOWPOS_CENTERED, size.w, size.h, SDL_WINDOW_RESIZABLE);
    if (!window) throw StartFailure(std::string("window: ") + SDL_GetError());
    setIcon(window);
    if (settings.fullscreen) applyFullscreen(window, true);
    SDL_StopTextInput();  // Until a field asks for it.
    return window;
}

void resize(SDL_Window* window, PixelSize size) {
    SDL_SetWindowSize(window, size.w, size.h);
    SDL_SetWindowPosition(window, SDL_WINDOWPOS_CENTERED, SDL_WINDOWPOS_CENTERED);
}

// The desktop then fits the frame in too, which would otherwise push the lowest buttons off the screen.
// Before that the window gets the size that it is to have when the player restores it. SDL makes windows anew
// for their renderers and forgets that size, so the renderer comes first.
void maximise(SDL_Window* window, PixelSize whole) {
    const PixelSize restored{3 * whole.w / 4, 3 * whole.h / 4};
    resize(window, restored);
    SDL_MaximizeWindow(window);
    for (int wait = 0; wait < 20; ++wait) {
        SDL_PumpEvents();
        PixelSize now;
        SDL_GetWindowSize(window, &now.w, &now.h);
        if (now != restored) return;
        SDL_Delay(10);
    }
    resize(window, whole);  // There is no desktop.
}

SDL_Renderer* rendererFor(SDL_Window* window, const Settings& settings) {
    SDL_Renderer* const renderer = renderdriver::chooseRenderer(window, settings);
    if (!renderer) throw StartFailure("renderer: nothing can draw into the window -- exiting");
    return renderer;
}

}  // namespace

Sdl::Sdl(const Settings& settings) {
    SDL_SetMainReady();
    SDL_SetHint(SDL_HINT_RENDER_VSYNC, "1");
    SDL_SetHint(SDL_HINT_NO_SIGNAL_HANDLERS, "1");
    if (settings.ignoreDpiScaling) SDL_SetHint(SDL_HINT_WINDOWS_DPI_AWARENESS, "permonitorv2");
    dpiIgnoredAtStartup() = settings.ignoreDpiScaling;
    if (SDL_Init(SDL_INIT_VIDEO) != 0) throw StartFailure(std::string("SDL_Init failed: ") + SDL_GetError());

    // Without a display SDL takes a driver that draws into nothing, and does not say so.
    const std::string_view driver = SDL_GetCurrentVideoDriver();
    if ((driver == "offscreen" || driver == "dummy") && !platform::environmentValue("SDL_VIDEODRIVER")) {
        SDL_Quit();
        throw StartFailure("SDL_Init failed: no display");
    }
}

Sdl::~Sdl() { SDL_Quit(); }

void adjustToDisplayScale(SettingsStore& settings) {
    if (!dpiIgnoredAtStartup()) return;
    const float dpi = dpiOf(0), scale = dpi > 0 ? dpi / usualDpi : 1;
    logLine("dpi: ignoring Windows display scaling; primary display scale %.2f (%.0f dpi)", scale, dpi);
    if (!settings.firstStart() || std::abs(scale - 1) < 0.005f) return;
    Settings& value = settings.value;
    value.uiScale = std::clamp(value.uiScale * scale, 0.5f, 2.0f);
    value.cursorScale =
        std::clamp(static_cast<int>(static_cast<float>(value.cursorScale) * scale + 0.5f), 1, 8);
    settings.save();
}

Window::Window(const Settings& settings, const WallClock& clock)
    : handle(openWindow(settings), SDL_DestroyWindow), gpu(rendererFor(handle.get(), settings), clock) {
    if (const FirstSize first; first.takesAllRoom && !settings.fullscreen)
        maximise(handle.get(), first.pixels);
    applyRuntimeSettings(gpu, settings);
    PixelSize size;
    SDL_GetWindowSize(handle.get(), &size.w, &size.h);
    const float dpi = dpiOf(SDL_GetWindowDisplayIndex(handle.get()));
    logLine(
        "dpi: window %dx%d, renderer output %dx%d, display dpi %.0f (scale %.2f), "
        "ignoreDpiScaling=%d uiScale=%.2f cursorScale=%d",
        size.w, size.h, gpu.outputSize().w, gpu.outputSize().h, dpi, dpi / usualDpi,
        settings.ignoreDpiScaling, settings.uiScale, settings.cursorScale);
}

void Window::setMinimumSize(PixelSize pixels) {
    PixelSize size;
    SDL_GetWindowSize(handle.get(), &size.w, &size.h);
    const float density =
        std::max(static_cast<float>(gpu.outputSize().w) / static_cast<float>(std::max(size.w, 1)), 1.0f);
    // SDL refuses a minimum of 0, and enlarges the window by itself.
    const auto points = [density](int count) {
        return std::max(static_cast<int>(std::ceil(static_cast<float>(count) / density)), 1);
    };
    SDL_SetWindowMinimumSize(handle.get(), points(pixels.w), points(pixels.h));
}

void Window::countFrame(float dt) {
    ++frames;
    seconds += dt;
    if (seconds < 0.25f) return;
    const long rate = std::lround(static_cast<float>(frames) / seconds);
    SDL_SetWindowTitle(handle.get(), (plainTitle() + "  |  " + std::to_string(rate) + " fps").c_str());
    frames = 0;
    seconds = 0;
}

}  // namespace vh::app
