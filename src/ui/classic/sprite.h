#pragma once

#include "data/art/gaf.h"
#include "ui/classic/gui_layout.h"
#include "ui/gfx/gpu.h"

namespace vh {

// One picture of a classic screen. Its sizes are those of the art; with smooth art the texture is larger.
struct Sprite {
    Texture texture;  // empty for a picture without pixels
    int width = 0, height = 0;
    int xOffset = 0, yOffset = 0;

    Sprite() = default;
    Sprite(Gpu& gpu, const gaf::Frame& frame);
    Sprite(Gpu& gpu, const gaf::Image& image);

    explicit operator bool() const { return bool(texture); }

    // Draws it at its own size with its top left corner at (x, y).
    void draw(Gpu& gpu, const GuiLayout& layout, float x, float y, SDL_Color tint = pureWhite) const;
    void stretch(Gpu& gpu, const GuiLayout& layout, const Rect& area, SDL_Color tint = pureWhite) const;
    // Draws `part` of the art over `area`.
    void drawPart(Gpu& gpu, const GuiLayout& layout, const SDL_Rect& part, const Rect& area) const;
};

}  // namespace vh
