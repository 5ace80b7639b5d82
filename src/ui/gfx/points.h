#pragma once

#include <SDL_pixels.h>
#include <SDL_rect.h>

namespace vh {

// Three spaces of the screen. They do not convert by themselves, because mixing them up is right only for one
// window size or one side of the panel.

// Pixels from the top left corner of the window.
struct WindowPoint {
    float x = 0, y = 0;
    bool operator==(const WindowPoint&) const = default;
};

// Pixels from the top left corner of the world view.
struct ViewPoint {
    float x = 0, y = 0;
    bool operator==(const ViewPoint&) const = default;
};

// A place on the canvas of 960 by 540 that menus and the lobby are laid out on.
struct CanvasPoint {
    float x = 0, y = 0;
    bool operator==(const CanvasPoint&) const = default;
};

constexpr float canvasWidth = 960, canvasHeight = 540;

// A size in whole pixels.
struct PixelSize {
    int w = 0, h = 0;
    bool operator==(const PixelSize&) const = default;
};

struct Rect : SDL_FRect {
    constexpr Rect() : SDL_FRect{0, 0, 0, 0} {}
    constexpr Rect(float left, float top, float width, float height) : SDL_FRect{left, top, width, height} {}
    constexpr Rect(const SDL_FRect& other) : SDL_FRect(other) {}

    constexpr float right() const { return x + w; }
    constexpr float bottom() const { return y + h; }
    constexpr bool empty() const { return w <= 0 || h <= 0; }
    // Returns the rectangle with every edge moved inwards; a negative amount grows it.
    constexpr Rect inset(float by) const { return {x + by, y + by, w - 2 * by, h - 2 * by}; }

    // The right and the lower edge are outside, so that neighbours never share a point.
    constexpr bool holds(float px, float py) const {
        return px >= x && px < right() && py >= y && py < bottom();
    }
    constexpr bool holds(const auto& point) const { return holds(point.x, point.y); }
    // All four edges are inside.
    constexpr bool touches(float px, float py) const {
        return px >= x && px <= right() && py >= y && py <= bottom();
    }
    constexpr bool touches(const auto& point) const { return touches(point.x, point.y); }

    constexpr bool operator==(const Rect& o) const { return x == o.x && y == o.y && w == o.w && h == o.h; }
};

constexpr SDL_Color pureWhite{255, 255, 255, 255};

constexpr SDL_Color withAlpha(SDL_Color colour, Uint8 alpha) { return {colour.r, colour.g, colour.b, alpha}; }

}  // namespace vh

constexpr bool operator==(const SDL_Color& a, const SDL_Color& b) {
    return a.r == b.r && a.g == b.g && a.b == b.b && a.a == b.a;
}
