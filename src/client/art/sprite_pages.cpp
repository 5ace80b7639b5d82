#include "client/art/sprite_pages.h"

#include "ui/gfx/art.h"

#include <algorithm>
#include <array>

namespace vh::client {
namespace {

// Repeats the edges once all around, as the filter would at the edge of a texture.
Bytes withGutter(ByteView pixels, int width, int height) {
    Bytes framed;
    framed.reserve(std::size_t{4} * (width + 2) * (height + 2));
    for (int y = -1; y <= height; ++y) {
        const std::uint8_t* const row = &pixels[std::size_t{4} * width * std::clamp(y, 0, height - 1)];
        const std::uint8_t* const last = row + 4 * (width - 1);
        framed.insert(framed.end(), row, row + 4);
        framed.insert(framed.end(), row, last + 4);
        framed.insert(framed.end(), last, last + 4);
    }
    return framed;
}

}  // namespace

PagePicture SpritePages::add(int width, int height, ByteView pixels) {
    static constexpr std::array<std::uint8_t, 4> clearColour{};
    if (width == 0 || height == 0) return add(1, 1, clearColour);
    Shelf* const shelf = shelfFor(width + 2, height + 2);
    if (!shelf) return {};
    const SDL_Rect outer{shelf->next, shelf->top, width + 2, height + 2};
    shelf->next += outer.w;

    Bytes bled(pixels.begin(), pixels.end());
    bleedColours(bled, width);
    const Texture& page = pages[shelf->page];
    SDL_UpdateTexture(page.get(), &outer, withGutter(bled, width, height).data(), 4 * outer.w);
    const float across = float(page.width()), down = float(page.height());
    const SDL_Rect inner{outer.x + 1, outer.y + 1, width, height};
    return {page.get(),
            inner,
            {float(inner.x) / across, float(inner.y) / down, float(width) / across, float(height) / down}};
}

// A picture that is larger than a page gets one of its own size.
SpritePages::Shelf* SpritePages::shelfFor(int width, int height) {
    const auto shelf = std::ranges::find_if(shelves, [&](const Shelf& s) {
        return height <= s.height && s.height <= 2 * height && s.next + width <= pages[s.page].width();
    });
    if (shelf != shelves.end()) return &*shelf;
    if (pages.empty() || width > pages.back().width() || used + height > pages.back().height()) {
        Texture page = gpu.create(std::max(side, width), std::max(side, height));
        if (!page) return nullptr;
        SDL_SetTextureBlendMode(page.get(), SDL_BLENDMODE_BLEND);
        SDL_SetTextureScaleMode(page.get(), scaleMode);
        pages.push_back(std::move(page));
        used = 0;
    }
    shelves.push_back({pages.size() - 1, used, height, 0});
    used += height;
    return &shelves.back();
}

void SpritePages::setScaleMode(SDL_ScaleMode mode) {
    scaleMode = mode;
    for (const Texture& page : pages) SDL_SetTextureScaleMode(page.get(), mode);
}

}  // namespace vh::client
