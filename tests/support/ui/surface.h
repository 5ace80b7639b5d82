#pragma once

#include "tests/support/hand_clock.h"
#include "ui/gfx/gpu.h"

#include <SDL_events.h>
#include <filesystem>
#include <ostream>

namespace vh::test {

// A picture in memory with SDL's software renderer on it. It needs no window and no SDL_Init, and starts
// black. When its test has failed, it leaves the picture in the temporary folder and prints the path.
class Surface {
    std::unique_ptr<SDL_Surface, void (*)(SDL_Surface*)> surface;

  public:
    explicit Surface(int width = 960, int height = 540);
    ~Surface();

    HandClock clock;
    Gpu gpu;

    PixelSize size() const { return {surface->w, surface->h}; }
    SDL_Color pixel(int x, int y);
    Bytes pixels();
    // Count the pixels of `area` that have, or do not have, the red, green and blue of `colour`.
    int count(SDL_Color colour, const Rect& area);
    int countOther(SDL_Color colour, const Rect& area);
    int count(SDL_Color colour) { return count(colour, Rect(0, 0, surface->w, surface->h)); }
    void savePng(const std::filesystem::path& file);
    // Saves the picture for a person to look at, if the variable VH_TEST_PICTURES names a folder.
    void show(const std::string& name);
};

constexpr SDL_Color opaqueBlack{0, 0, 0, 255};

// Events as SDL would deliver them.
SDL_Event keyDown(SDL_Keycode key, Uint16 mods = 0);
SDL_Event keyUp(SDL_Keycode key, Uint16 mods = 0);
SDL_Event typed(const char* text);
SDL_Event mouseMove(float x, float y);
SDL_Event mouseDown(float x, float y, Uint8 button = SDL_BUTTON_LEFT, Uint8 clicks = 1);
SDL_Event mouseUp(float x, float y, Uint8 button = SDL_BUTTON_LEFT, Uint8 clicks = 1);
SDL_Event wheel(int steps);

}  // namespace vh::test

inline void PrintTo(const SDL_Color& c, std::ostream* out) {
    *out << '(' << +c.r << ", " << +c.g << ", " << +c.b << ", " << +c.a << ')';
}
