#include "ui/gfx/shapes.h"

#include "ui/gfx/gpu.h"

#include <algorithm>
#include <cmath>

namespace vh {
namespace {

void fillAll(Gpu& gpu, std::span<const SDL_FRect> areas, SDL_Color colour) {
    SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_BLEND);
    SDL_SetRenderDrawColor(gpu.renderer(), colour.r, colour.g, colour.b, colour.a);
    SDL_RenderFillRectsF(gpu.renderer(), areas.data(), static_cast<int>(areas.size()));
}

void setTint(SDL_Texture* texture, SDL_Color tint) {
    SDL_SetTextureColorMod(texture, tint.r, tint.g, tint.b);
    SDL_SetTextureAlphaMod(texture, tint.a);
}

}  // namespace

void drawTriangles(Gpu& gpu, std::span<const SDL_Vertex> list, SDL_Texture* texture) {
    if (list.empty()) return;
    SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_BLEND);
    SDL_RenderGeometry(gpu.renderer(), texture, list.data(), static_cast<int>(list.size()), nullptr, 0);
}

void fill(Gpu& gpu, const Rect& area, SDL_Color colour) {
    const SDL_FRect whole = area;
    if (!area.empty()) fillAll(gpu, {&whole, 1}, colour);
}

void outline(Gpu& gpu, const Rect& area, SDL_Color colour, float thickness) {
    // In whole pixels, or one side of the frame would come out thicker than another.
    float scale = 1;
    SDL_RenderGetScale(gpu.renderer(), &scale, nullptr);
    thickness = std::max(1.0F, std::round(thickness * scale)) / scale;
    const Rect inner = area.inset(thickness);
    if (inner.empty()) return fill(gpu, area, colour);
    const SDL_FRect sides[] = {{area.x, area.y, area.w, thickness},
                               {area.x, inner.bottom(), area.w, thickness},
                               {area.x, inner.y, thickness, inner.h},
                               {inner.right(), inner.y, thickness, inner.h}};
    fillAll(gpu, sides, colour);
}

void drawTexture(Gpu& gpu, SDL_Texture* texture, const Rect& area, SDL_Color tint) {
    if (!texture) return;
    if (tint != pureWhite) setTint(texture, tint);
    SDL_RenderCopyF(gpu.renderer(), texture, nullptr, &area);
    if (tint != pureWhite) setTint(texture, pureWhite);
}

}  // namespace vh
