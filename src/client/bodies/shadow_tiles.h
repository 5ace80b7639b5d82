#pragma once

#include "client/bodies/frame_time.h"
#include "client/bodies/shadow_allocator.h"
#include "client/bodies/unit_geom.h"
#include "client/work/retained.h"

namespace vh::client {

// All that decides the pixels of a tile. The place on the screen does not, but for its part of a pixel.
struct ShadowTileStamp {
    std::uint64_t shape = 0;  // 0: the tile holds nothing
    float scaleX = 0, scaleY = 0;
    float originX = 0, originY = 0;  // of the shadow's points, from the corner of the tile's picture

    bool operator==(const ShadowTileStamp&) const = default;
};

// One shadow that is seen in this frame. Its tile is a pixel larger on every side, and that border stays
// clear.
struct ShadowTileRequest {
    UnitGeom* geom;
    SDL_Rect pixels;  // on the renderer's output
    ShadowTileStamp stamp;
};

// Finds a tile for every shadow and keeps the pages that they lie on. A tile stays where it is while it fits,
// because one that moves has to be drawn again. Pages grow and shrink with the need.
class ShadowTiles {
  public:
    static constexpr std::size_t basePages = 4, mostPages = 16;

    struct Tile {
        ShadowTileStamp content;
        FrameTime lastUsed;
    };

    explicit ShadowTiles(Gpu& target) : gpu(target) {}

    // Frees what has been idle for long, and more when memory is short.
    void beginFrame(std::uint64_t nowMs);
    // Sets `shadowTile` of every request's body. Returns null, or why that was not possible.
    const char* place(std::span<const ShadowTileRequest> requests, PixelSize largestPage);
    void reset();
    void trim(render::RetainedLists& retained) { retained.trim(homeless); }
    void setScaleMode(SDL_ScaleMode mode);

    const render::ShadowAtlasAllocator& layout() const { return allocator; }
    Tile& tile(render::RenderHandle handle) { return tiles[handle.index]; }
    SDL_Texture* texture(std::size_t page) const { return pages[page].texture.get(); }
    PixelSize pageSize() const { return size; }

  private:
    using Requests = std::span<const ShadowTileRequest>;
    using Rule = render::ShadowAtlasAllocator::Rule;

    enum class Heights { Exact, InClasses };

    struct Page {
        Texture texture;
        FrameTime lastUsed;
    };

    void fitPageSize(Requests requests, PixelSize largest);
    void resize(PixelSize newSize);
    bool addPage();
    void retireLastPage();
    std::size_t pageLimit();

    std::size_t keepFittingTiles(Requests requests);
    bool isWasteful(std::int64_t neededArea) const;
    bool placeHomeless(Requests requests);
    bool repack(Requests requests, Heights heights);
    void emptyLastPage(Requests requests);
    bool assign(const ShadowTileRequest& request, int height, Rule rule, std::size_t pageLimit = SIZE_MAX);
    void releaseTiles(auto&& shouldGo);
    void sortHomeless(Requests requests);
    int heightClass(const ShadowTileRequest& request) const;

    Gpu& gpu;
    render::ShadowAtlasAllocator allocator;
    std::vector<Tile> tiles;  // by the index of their handles
    std::vector<Page> pages;
    std::vector<Texture> spares;  // retired pages of the present size
    PixelSize size;
    SDL_ScaleMode scaleMode = SDL_ScaleModeNearest;
    std::vector<std::uint64_t> homeless;  // requests without a tile: their sizes above their indices
    FrameTime now, lastWellSized, lastWellFilled, pressureEnds;
    std::uint64_t lastForcedRepack = 0;
    bool budgetRefused = false;
};

}  // namespace vh::client
