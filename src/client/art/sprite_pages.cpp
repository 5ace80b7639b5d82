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
    if (!shelf) {
        SDL_Texture* const own = create(width, height);
        if (own) premulUpload(own, pixels, width);
        return {own, {0, 0, width, height}, {0, 0, 1, 1}};
    }

    const SDL_Rect outer{shelf->next, shelf->top, width + 2, height + 2};
    shelf->next += outer.w;
    Bytes bled(pixels.begin(), pixels.end());
    bleedColours(bled, width);
    SDL_Texture* const page = pages[shelf->page].texture;
    SDL_UpdateTexture(page, &outer, withGutter(bled, width, height).data(), 4 * outer.w);
    const float across = size.w, down = size.h;
    const SDL_Rect inner{outer.x + 1, outer.y + 1, width, height};
    return {page, inner, {inner.x / across, inner.y / down, width / across, height / down}};
}

// Null for a picture that gets a texture of its own.
SpritePages::Shelf* SpritePages::shelfFor(int width, int height) {
    // A few large pictures would fill a page with holes.
    if (!gpu.accelerated() || width > size.w / 2 || height > size.h / 2) return nullptr;
    const auto shelfUpTo = [&](int tallest) -> Shelf* {
        const auto found = std::ranges::find_if(shelves, [&](const Shelf& shelf) {
            return height <= shelf.height && shelf.height <= tallest && shelf.next + width <= size.w;
        });
        return found == shelves.end() ? nullptr : &*found;
    };
    if (Shelf* const snug = shelfUpTo(height + height / 4)) return snug;

    auto page = std::ranges::find_if(pages, [&](const Page& p) { return p.used + height <= size.h; });
    if (page == pages.end()) {
        if (Shelf* const wasteful = shelfUpTo(size.h)) return wasteful;
        if (gpu.budget.heldOff()) return nullptr;
        SDL_Texture* const texture = create(size.w, size.h);
        if (!texture) {
            gpu.budget.noteFail();
            return nullptr;
        }
        page = pages.insert(pages.end(), {texture});
    }
    shelves.push_back({static_cast<std::size_t>(page - pages.begin()), page->used, height});
    page->used += height;
    return &shelves.back();
}

SDL_Texture* SpritePages::create(int width, int height) {
    Texture texture = gpu.create(width, height);
    if (!texture) return nullptr;
    SDL_SetTextureBlendMode(texture.get(), SDL_BLENDMODE_BLEND);
    SDL_SetTextureScaleMode(texture.get(), filter);
    return textures.emplace_back(std::move(texture)).get();
}

void SpritePages::setScaleMode(SDL_ScaleMode mode) {
    filter = mode;
    for (const Texture& texture : textures) SDL_SetTextureScaleMode(texture.get(), mode);
}

}  // namespace vh::client
