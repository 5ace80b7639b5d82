#pragma once

#include "client/art/mesh.h"
#include "client/art/model_textures.h"

#include <functional>

namespace vh::client {

// The textures of all loaded models on one layout, so that a whole unit is drawn from one texture. A data set
// may hold thousands that no model of the match names; those take no room. There is a page for each player
// colour; pages differ only where a texture has a frame for each colour. They are put together on the
// processor and are no render targets, so they outlive a loss of those.
class ModelAtlas {
  public:
    static constexpr int sheetWidth = 2048, largestSide = 512;

    ModelAtlas(Gpu& gpu, ModelTextures& textures);

    // Has the model's textures placed at the next `placeWanted`. Until then they are drawn by themselves.
    void want(const Mesh& mesh);
    // Once a frame, before anything is built with the pages. Those that are too large for the layout, or too
    // many for the renderer, get no place.
    void placeWanted();

    // Creates the page on first use. Returns null while the driver refuses it.
    SDL_Texture* atlasFor(std::size_t colour);
    // Repaints, on every page, the animated textures that have moved on to another frame.
    void repaintAnimations();
    void setScaleMode(SDL_ScaleMode mode);
    // Grows whenever the layout does, which is seldom. Pages and coordinates from before are then worthless.
    std::uint64_t generation() const { return growths; }

    // Asks somebody else to free this many bytes of video memory. It may be empty.
    std::function<void(std::uint64_t bytes)> shedGpu;

  private:
    struct Page {
        Texture texture;
        std::vector<std::size_t> paintedFrames;  // parallel to `animated`
    };
    // A row of textures that are at least half as tall.
    struct Shelf {
        int top, height, next;  // `next` is the left edge of its free part
    };

    std::optional<SDL_Rect> place(const ModelTexture& texture);
    void grow();
    void create(Page& page, std::size_t colour);
    void repaint(const Page& page, std::size_t colour, const ModelTexture& texture);

    Gpu& gpu;
    ModelTextures& textures;
    std::vector<ModelTexture*> wanted, placed, animated;
    std::vector<Shelf> shelves;
    int used = gap, height = lowest;
    std::array<Page, colourCount> pages;
    SDL_ScaleMode scaleMode = SDL_ScaleModeNearest;
    Bytes block;
    std::uint64_t growths = 0;

    // Between two textures and to the edges of the page. Each texture's gutter takes one pixel of it.
    static constexpr int gap = 2;
    static constexpr int lowest = 256;
};

}  // namespace vh::client
