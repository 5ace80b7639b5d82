#pragma once

#include "ui/gfx/points.h"

#include <SDL_render.h>
#include <cmath>
#include <span>
#include <vector>

namespace vh {

class Gpu;

// Triangles, three vertices each. Many shapes go into one list and to the renderer in one call.
using Vertices = std::vector<SDL_Vertex>;

// Appends the two triangles between four corners, with texture coordinates from (0, 0) at `a` to (1, 1) at
// `c`.
inline void pushCorners(Vertices& list, SDL_FPoint a, SDL_FPoint b, SDL_FPoint c, SDL_FPoint d,
                        SDL_Color colour) {
    const SDL_Vertex first{a, colour, {0, 0}}, third{c, colour, {1, 1}};
    list.insert(list.end(), {first, {b, colour, {1, 0}}, third, first, third, {d, colour, {0, 1}}});
}

// Appends the rectangle between two opposite corners.
inline void pushBox(Vertices& list, float x0, float y0, float x1, float y1, SDL_Color colour) {
    pushCorners(list, {x0, y0}, {x1, y0}, {x1, y1}, {x0, y1}, colour);
}

inline void pushQuad(Vertices& list, float x, float y, float w, float h, SDL_Color colour) {
    pushBox(list, x, y, x + w, y + h, colour);
}

// Appends a band of the whole `width` with square ends, or nothing for a segment without a direction.
inline void pushSeg(Vertices& list, float x0, float y0, float x1, float y1, float width, SDL_Color colour) {
    const float dx = x1 - x0, dy = y1 - y0, length = std::sqrt(dx * dx + dy * dy);
    if (length < 0.001F) return;
    const float half = width * 0.5F / length, nx = -dy * half, ny = dx * half;
    pushCorners(list, {x0 + nx, y0 + ny}, {x1 + nx, y1 + ny}, {x1 - nx, y1 - ny}, {x0 - nx, y0 - ny}, colour);
}

// These blend by the alpha of the colour, and leave the renderer's blend mode so.
void drawTriangles(Gpu& gpu, std::span<const SDL_Vertex> list, SDL_Texture* texture = nullptr);
void fill(Gpu& gpu, const Rect& area, SDL_Color colour);
// The line lies inside the rectangle.
void outline(Gpu& gpu, const Rect& area, SDL_Color colour, float thickness = 1);

// Stretches a whole texture over `area`. A null texture draws nothing.
void drawTexture(Gpu& gpu, SDL_Texture* texture, const Rect& area, SDL_Color tint = pureWhite);

}  // namespace vh
