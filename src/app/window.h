#pragma once

#include "ui/gfx/gpu.h"

#include <memory>
#include <string>

namespace vh {
struct Settings;
class SettingsStore;
}  // namespace vh

namespace vh::app {

// SDL with its video, for as long as this lives. Throws a StartFailure when there is no display.
class Sdl {
  public:
    explicit Sdl(const Settings& settings);
    ~Sdl();
    Sdl(const Sdl&) = delete;
    Sdl& operator=(const Sdl&) = delete;
};

// A player who starts the game for the first time on a dense display gets an interface of the usual size.
void adjustToDisplayScale(SettingsStore& settings);

// Waits until the player has closed it. SDL's video need not run.
void showErrorBox(const std::string& title, const std::string& text);

// The one window and its renderer. Throws a StartFailure when there is no renderer for it.
class Window {
    std::unique_ptr<SDL_Window, void (*)(SDL_Window*)> handle;

  public:
    Window(const Settings& settings, const WallClock& clock);

    Gpu gpu;

    // In the renderer's pixels; the window grows if it is smaller. Nothing for both gives it free.
    void setMinimumSize(PixelSize pixels);
    // Once a frame of a match: shows the frame rate in the title.
    void countFrame(float dt);

  private:
    int frames = 0;
    float seconds = 0;
};

}  // namespace vh::app
