#pragma once

#include "ui/widgets/hot_list.h"

#include <functional>
#include <string_view>

namespace vh {
class Gpu;
}

namespace vh::menu {

constexpr SDL_Color well{16, 18, 26, 255}, edgeColour{90, 100, 130, 255}, litEdge{180, 200, 240, 255};
constexpr SDL_Color panelEdge{120, 130, 160, 255}, labelColour{228, 232, 242, 255}, faint{150, 155, 175, 255};

// The measures of a titled panel at scale 1.
constexpr float panelPad = 34, titleBlock = 44.4F;

// Draws one frame of a page in window pixels, and notes what can be clicked in it.
struct Pen {
    Gpu& gpu;
    HotList& hots;
    PixelSize window;
    WindowPoint pointer;

    // Returns the scale for a panel of this size. It grows with large windows and shrinks to fit small ones.
    float scaleFor(float width, float height) const;
    // Has `draw` draw with a pen whose unit is `scale` pixels. What it makes clickable lands here in pixels.
    void scaled(float scale, const std::function<void(Pen&)>& draw);
    // Darkens all that was drawn so far, and returns a rectangle in the middle of the window.
    Rect dimAround(float width, float height, Uint8 alpha);
    // Draws a titled panel around content of this size in pixels, and returns where the content goes.
    Rect panel(std::string_view title, float width, float height, float scale);
    // Draws the box that tells why a game did not start.
    void notice(std::string_view text);

    void box(const Rect& area, SDL_Color inside, SDL_Color edge);
    // Draws a button without a label. It lights up under the pointer.
    void button(const Rect& area, std::function<void()> click);
    void label(std::string_view text, const Rect& area, float size, SDL_Color colour = labelColour);
};

}  // namespace vh::menu
