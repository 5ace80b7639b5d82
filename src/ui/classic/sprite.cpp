/*
 * Uploads decoded pictures as textures and draws them at places given in layout units. Each
 * drawing path maps its area to the window and rounds the edges before SDL sees it.
 */
#include "ui/classic/sprite.h"

#include "ui/gfx/art.h"
#include "ui/gfx/shapes.h"

namespace vh {
namespace {

// Edges go to whole pixels, so that pictures which touch in the layout leave no seam at an odd scale.
Rect snapped(const Rect& r) {
    const float left = std::round(r.x), top = std::round(r.y);
    // The width comes from the rounded edges: x 0.4 and width 10.2 give 0 to 11, and a neighbour
    // at 10.6 starts at 11 too.
    return {left, top, std::round(r.right()) - left, std::round(r.bottom()) - top};
}

}  // namespace

Sprite::Sprite(Gpu& gpu, const gaf::Frame& frame)
    : texture(art::makeTexture(gpu, frame.pixels, frame.width, frame.height)),
      width(frame.width),
      height(frame.height),
      xOffset(frame.xOffset),
      yOffset(frame.yOffset) {}

Sprite::Sprite(Gpu& gpu, const gaf::Image& image)
    : texture(art::makeTexture(gpu, image.pixels, image.width, image.height)),
      width(image.width),
      height(image.height) {}

void Sprite::draw(Gpu& gpu, const GuiLayout& layout, float x, float y, SDL_Color tint) const {
    stretch(gpu, layout, Rect(x, y, width, height), tint);
}

void Sprite::stretch(Gpu& gpu, const GuiLayout& layout, const Rect& area, SDL_Color tint) const {
    drawTexture(gpu, texture.get(), snapped(layout.toWindow(area)), tint);
}

void Sprite::drawPart(Gpu& gpu, const GuiLayout& layout, const SDL_Rect& part, const Rect& area) const {
    if (!texture || SDL_RectEmpty(&part)) return;
    // A picture 100 wide with a texture 200 wide gives 2, so a part at x 10 is read from texel 20.
    const int factor = texture.width() / width;
    const SDL_Rect texels{part.x * factor, part.y * factor, part.w * factor, part.h * factor};
    const Rect target = snapped(layout.toWindow(area));
    SDL_RenderCopyF(gpu.renderer(), texture.get(), &texels, &target);
}

}  // namespace vh
