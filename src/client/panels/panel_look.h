#pragma once

#include "ui/gfx/shapes.h"

// The plates and buttons that the panels are made of.
namespace vh::client::panel_look {

constexpr SDL_Color ink{228, 232, 242, 255}, heading{235, 225, 180, 255};
constexpr SDL_Color buttonFace{60, 66, 86, 255}, buttonEdge{90, 100, 130, 255};
constexpr WindowPoint nowhere{-1, -1};  // A pointer that lights nothing.

inline void drawPlate(Gpu& gpu, const Rect& rect) {
    fill(gpu, rect, {26, 28, 36, 240});
    outline(gpu, rect, {120, 130, 160, 255});
}

// The button is lit while the pointer touches it.
inline void drawButton(Gpu& gpu, const Rect& rect, WindowPoint pointer) {
    const bool lit = rect.touches(pointer);
    fill(gpu, rect, lit ? SDL_Color{90, 110, 150, 255} : buttonFace);
    outline(gpu, rect, lit ? SDL_Color{180, 200, 240, 255} : buttonEdge);
}

}  // namespace vh::client::panel_look
