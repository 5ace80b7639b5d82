#pragma once

#include "demo/art/palette.h"
#include "demo/sheets/board.h"
#include "demo/writers/model.h"

#include <cstdint>
#include <vector>

// Draws models as the game would show them, for pictures that have to be ready before there is a game:
// portraits, wrecks, contact sheets.
namespace vh::demo {

struct Pixel {
    std::uint8_t r = 0, g = 0, b = 0, a = 0;
};

struct Picture {
    int width = 0, height = 0;
    int originX = 0, originY = 0;  // where the model's own origin lies
    std::vector<Pixel> pixels;

    Picture() = default;
    Picture(int w, int h, Pixel fill = {})
        : width(w), height(h), pixels(static_cast<std::size_t>(w) * static_cast<std::size_t>(h), fill) {}
    Pixel& at(int x, int y) { return pixels[static_cast<std::size_t>(y) * width + x]; }
    const Pixel& at(int x, int y) const { return pixels[static_cast<std::size_t>(y) * width + x]; }
};

struct Look {
    double heading = 0;  // degrees; 0 looks down the picture, 90 to the right
    double scale = 1;    // pixels a map unit
    int seat = 0;        // whose colours it wears
    // In the field only buildings are lit; the paint of units that move brings its own light.
    bool lit = true;
    // The game has no depth buffer: it lays whole triangles over each other, the nearest last.
    bool layered = true;
    bool portrait = false;  // seen from the side more than from above, as in unit pictures
    double elevation = 0;   // if not 0, seen from so many degrees above the ground

    bool shadow = false;  // only the dark shape on the ground
};

Picture drawModel(const Piece& model, const Look& look);

// Lays the picture on a board with its origin at the given place.
void draw(Board& board, const Picture& picture, int x, int y);

void drawShadow(Board& board, const Piece& model, const Look& look, int x, int y);

// A unit on a panel in its side's colour, 96 x 96, for build menus.
Board drawPortrait(const Piece& model, Ramp panel);

}  // namespace vh::demo
