#include "tests/support/ui/surface.h"

#include "data/art/png.h"

#include <algorithm>
#include <gtest/gtest.h>
#include <iostream>

namespace vh::test {

Surface::Surface(int width, int height)
    : surface(SDL_CreateRGBSurfaceWithFormat(0, width, height, 32, SDL_PIXELFORMAT_ABGR8888),
              SDL_FreeSurface),
      gpu(SDL_CreateSoftwareRenderer(surface.get()), clock) {
    gpu.clear(opaqueBlack);
}

Surface::~Surface() {
    const testing::TestInfo* const test = testing::UnitTest::GetInstance()->current_test_info();
    if (!test || !testing::Test::HasFailure()) return;
    std::string name = std::string("vh-") + test->test_suite_name() + "." + test->name() + ".png";
    std::ranges::replace(name, '/', '-');
    const std::filesystem::path file = std::filesystem::temp_directory_path() / name;
    savePng(file);
    std::cerr << "the picture is in " << file << '\n';
}

SDL_Color Surface::pixel(int x, int y) {
    if (x < 0 || y < 0 || x >= surface->w || y >= surface->h) return {};
    SDL_RenderFlush(gpu.renderer());
    return static_cast<const SDL_Color*>(surface->pixels)[y * surface->w + x];
}

Bytes Surface::pixels() {
    SDL_RenderFlush(gpu.renderer());
    const auto* const first = static_cast<const std::uint8_t*>(surface->pixels);
    return {first, first + surface->pitch * surface->h};
}

int Surface::count(SDL_Color colour, const Rect& area) {
    int found = 0;
    for (int y = int(area.y); y < int(area.y) + int(area.h); ++y)
        for (int x = int(area.x); x < int(area.x) + int(area.w); ++x)
            found += withAlpha(pixel(x, y), colour.a) == colour;
    return found;
}

int Surface::countOther(SDL_Color colour, const Rect& area) {
    return int(area.w) * int(area.h) - count(colour, area);
}

void Surface::savePng(const std::filesystem::path& file) {
    Bytes rgba = pixels();
    for (std::size_t alpha = 3; alpha < rgba.size(); alpha += 4) rgba[alpha] = 255;
    png::write(file, surface->w, surface->h, rgba);
}

void Surface::show(const std::string& name) {
    if (const char* folder = std::getenv("VH_TEST_PICTURES"))
        savePng(std::filesystem::path(folder) / (name + ".png"));
}

SDL_Event keyDown(SDL_Keycode key, Uint16 mods) {
    SDL_Event event{};
    event.type = SDL_KEYDOWN;
    event.key.state = SDL_PRESSED;
    event.key.keysym.sym = key;
    event.key.keysym.mod = mods;
    return event;
}

SDL_Event keyUp(SDL_Keycode key, Uint16 mods) {
    SDL_Event event = keyDown(key, mods);
    event.type = SDL_KEYUP;
    event.key.state = SDL_RELEASED;
    return event;
}

SDL_Event typed(const char* text) {
    SDL_Event event{};
    event.type = SDL_TEXTINPUT;
    SDL_strlcpy(event.text.text, text, sizeof event.text.text);
    return event;
}

SDL_Event mouseMove(float x, float y) {
    SDL_Event event{};
    event.type = SDL_MOUSEMOTION;
    event.motion.x = int(x);
    event.motion.y = int(y);
    return event;
}

SDL_Event mouseDown(float x, float y, Uint8 button, Uint8 clicks) {
    SDL_Event event{};
    event.type = SDL_MOUSEBUTTONDOWN;
    event.button.state = SDL_PRESSED;
    event.button.button = button;
    event.button.clicks = clicks;
    event.button.x = int(x);
    event.button.y = int(y);
    return event;
}

SDL_Event mouseUp(float x, float y, Uint8 button, Uint8 clicks) {
    SDL_Event event = mouseDown(x, y, button, clicks);
    event.type = SDL_MOUSEBUTTONUP;
    event.button.state = SDL_RELEASED;
    return event;
}

SDL_Event wheel(int steps) {
    SDL_Event event{};
    event.type = SDL_MOUSEWHEEL;
    event.wheel.y = steps;
    event.wheel.preciseY = float(steps);
    return event;
}

}  // namespace vh::test
