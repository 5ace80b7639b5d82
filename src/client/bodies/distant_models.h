#pragma once

#include "client/bodies/geometry_pool.h"
#include "client/work/raw_list.h"
#include "client/work/work_plan.h"
#include "ui/gfx/gpu.h"

#include <bitset>

namespace vh::client {

class GeometryBuilder;
class PaletteSheets;
struct BuildContext;

// Up to four render targets, cut into square tiles of one size. A slot is a page's number times the most
// tiles of a page, plus the tile's.
class DistantPages {
  public:
    static constexpr int side = 2048, mostPages = 4, smallestTile = 32;

    DistantPages() = default;
    // Small tiles let thousands of units lie on one page, which is then drawn without changing the texture.
    explicit DistantPages(int sideOfTile) : tileSide(sideOfTile) {}

    // Returns the lowest free slot, or -1 when there is none and no page can be had.
    int takeSlot(Gpu& gpu);
    void releaseSlot(int slot);
    void releaseEmptyPages();
    // The last page, if it is nearly empty and the others have room for its tiles; else -1.
    int sparsePage() const;

    int sideOfTile() const { return tileSide; }
    static int pageOf(int slot) { return slot / mostTiles; }
    SDL_Texture* textureOf(int slot) const { return pages[pageOf(slot)].texture.get(); }
    SDL_Rect tileOf(int slot) const {
        const int across = side / tileSide, tile = slot % mostTiles;
        return {tile % across * tileSide, tile / across * tileSide, tileSide, tileSide};
    }
    // The renderer cannot blend premultiplied colours, so there will never be a page.
    bool unsupported() const { return blendRefused; }

  private:
    static constexpr int mostTiles = side / smallestTile * (side / smallestTile);

    struct Page {
        Texture texture;
        std::bitset<mostTiles> used;
        int count = 0;
        int firstFree = 0;  // no tile before it is free
    };

    bool create(Gpu& gpu, Page& page);
    int tilesOfPage() const { return side / tileSide * (side / tileSide); }

    std::array<Page, mostPages> pages;
    int tileSide = smallestTile;
    bool blendRefused = false;
};

// Far away a unit covers a few dozen pixels and still costs hundreds of triangles. So it is drawn once into a
// tile, and from then on as one quad that follows it. A unit that changes keeps its picture for a fifteenth
// of a second, and its shadow with it.
class DistantModels {
  public:
    struct Counts {
        std::size_t bakes = 0, hits = 0, staleReuses = 0;
    };

    DistantModels(Gpu& target, ThreadPool& threads, PaletteSheets& modelSheets)
        : gpu(target), pool(threads), sheets(modelSheets) {}

    void beginFrame(float zoom, std::uint64_t nowMs);
    // Whether the body has a picture that shows it as it is, or that is young enough to stand in for it. Any
    // thread may ask.
    bool holds(const UnitGeom& geom) const;
    // Gives each body its impostor for this frame, or none and its own vertices. Stages that were put off and
    // are needed after all run on `builder`.
    void prepare(std::span<const GeometryPool::Claim> claims, GeometryBuilder& builder,
                 const BuildContext& inFull);
    void clear();
    void trim(render::RetainedLists& retained);

    const Counts& counts() const { return counted; }  // of the last frame

  private:
    // The zoom and the renderer's scale.
    using View = std::array<float, 3>;

    struct Entry {
        render::RenderHandle owner;
        int slot = -1;
        bool valid = false, rests = false;
        View view{};
        std::uint64_t lastSeen = 0, bakedAtMs = 0, bakedStamp = 0;
        std::uint64_t refusedStamp = 0;  // in this view the body was too large or translucent when it had it
        SDL_FPoint anchor{};             // of the unit in the last frame
        SDL_FPoint offset{};             // of the picture's corner from the unit's origin
        PixelSize size;
    };
    struct Bake {
        int slot;
        UnitGeom* geom;
        SDL_FPoint corner;
    };
    // A run of a body that is to be drawn into its tile.
    struct Piece {
        std::size_t layer;  // the number of the run: a body's runs are drawn one after the other
        SDL_Texture* texture;
        const Bake* bake;
        std::span<const SDL_Vertex> vertices;
        std::size_t to = 0;  // in `moved`
    };

    bool isCandidate(const UnitGeom& geom) const;
    bool isGood(const Entry& entry, const UnitGeom& geom) const;
    bool isBlurred(const Entry& entry, const UnitGeom& geom) const;
    Entry& entryOf(const UnitGeom& geom);
    void requestBake(Entry& entry, UnitGeom& geom);
    void bakeAll();
    bool bakePage(std::span<const Bake> tiles);
    void moveToTiles();
    void show(const Entry& entry, UnitGeom& geom) const;
    void sweep();
    void forget(Entry& entry);

    Gpu& gpu;
    ThreadPool& pool;
    PaletteSheets& sheets;
    DistantPages pages;
    std::vector<Entry> entries;  // by the index of the body's handle
    std::vector<Bake> bakes;
    std::vector<SDL_Rect> tiles;
    std::vector<Piece> pieces;
    render::RawList<SDL_Vertex> moved;
    std::size_t mostMoved = 0;  // in this frame
    render::WorkPlan plan;
    View view{};
    bool possible = false, viewIsSteady = false;
    std::size_t candidates = 0;  // of the last frame
    std::uint64_t sinceLastMs = 0;
    FrameTime now;
    Counts counted;
};

}  // namespace vh::client
