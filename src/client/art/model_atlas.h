#pragma once

#include "client/art/model_textures.h"

#include <functional>

namespace vh::client {

// All model textures on one layout, so that a whole unit is drawn from one texture. There is a page for each
// player colour; pages differ only where a texture has a frame for each colour. They are put together on the
// processor and are no render targets, so they outlive a loss of those.
class ModelAtlas {
  public:
    static constexpr int kWidth = 2048, kLargestSide = 512;

    // Gives the textures their rectangles. Those that are too large, or too many for the renderer, get none.
    ModelAtlas(Gpu& gpu, ModelTextures& textures);

    // Creates the page on first use. Returns null while the driver refuses it.
    SDL_Texture* atlasFor(std::size_t colour);
    // Repaints, on every page, the animated textures that have moved on to another frame.
    void repaintAnimations();
    void setScaleMode(SDL_ScaleMode mode);

    // Asks somebody else to free this many bytes of video memory. It may be empty.
    std::function<void(std::uint64_t bytes)> shedGpu;

  private:
    struct Page {
        Texture texture;
        std::vector<std::size_t> paintedFrames;  // parallel to `animated`
    };

    void create(Page& page, std::size_t colour);

    Gpu& gpu;
    std::vector<const ModelTexture*> placed, animated;
    int height = 4;
    std::array<Page, kColourCount> pages;
    SDL_ScaleMode scaleMode = SDL_ScaleModeNearest;
    Bytes block;
};

}  // namespace vh::client
