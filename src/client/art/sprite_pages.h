#pragma once

#include "ui/gfx/gpu.h"

#include <vector>

namespace vh::client {

// A picture that shares its texture with others.
struct PagePicture {
    SDL_Texture* texture = nullptr;  // null: the driver refused it
    SDL_Rect texels{};
    Rect part;  // the same in texture coordinates
};

// Packs pictures into a few large textures. Trees of many kinds that stand side by side are then drawn in one
// call, where each texture of its own would cost one.
class SpritePages {
  public:
    static constexpr int side = 2048;

    explicit SpritePages(Gpu& target) : gpu(target) {}

    PagePicture add(int width, int height, ByteView pixels);
    void setScaleMode(SDL_ScaleMode mode);

  private:
    // A row of pictures that are at least half as tall.
    struct Shelf {
        std::size_t page;
        int top, height, next;  // `next` is the left edge of its free part
    };

    Shelf* shelfFor(int width, int height);

    Gpu& gpu;
    std::vector<Texture> pages;
    std::vector<Shelf> shelves;
    int used = 0;  // rows of the last page
    SDL_ScaleMode scaleMode = SDL_ScaleModeNearest;
};

}  // namespace vh::client
