#pragma once

#include "ui/gfx/gpu.h"

#include <vector>

namespace vh::client {

// A picture that may share its texture with others.
struct PagePicture {
    SDL_Texture* texture = nullptr;  // null: the driver refused it
    SDL_Rect texels{};
    Rect part;  // the same in texture coordinates
};

// Packs pictures into a few textures. Trees of many kinds that stand side by side are then drawn in one call,
// where each texture of its own would cost one. The software renderer gains nothing from that, and has to
// cut large triangles of large textures into pieces, so there each picture has its own.
class SpritePages {
  public:
    // A page of 1024 x 1024 texels takes 4 MiB.
    SpritePages(Gpu& target, PixelSize pageSize) : gpu(target), size(pageSize) {}

    // A picture without pixels becomes a single clear one.
    PagePicture add(int width, int height, ByteView pixels);
    void setScaleMode(SDL_ScaleMode mode);
    SDL_ScaleMode scaleMode() const { return filter; }

  private:
    struct Page {
        SDL_Texture* texture;
        int used = 0;  // rows
    };
    // A row of pictures that are no taller than it.
    struct Shelf {
        std::size_t page;
        int top, height, next = 0;  // `next` is the left edge of its free part
    };

    SDL_Texture* create(int width, int height);
    Shelf* shelfFor(int width, int height);

    Gpu& gpu;
    const PixelSize size;
    std::vector<Texture> textures;  // the pages, and those of a single picture
    std::vector<Page> pages;
    std::vector<Shelf> shelves;
    SDL_ScaleMode filter = SDL_ScaleModeNearest;
};

}  // namespace vh::client
