#pragma once

#include "client/bodies/geometry_pool.h"
#include "ui/gfx/gpu.h"

#include <bitset>

namespace vh::client {

class GeometryBuilder;
class PaletteSheets;
struct BuildContext;

// Up to four render targets, cut into square tiles of one size. A slot is a page's number times the tiles of
// a page, plus the tile's.
class DistantPages {
  public:
    static constexpr int side = 2048, tileSide = 64, tilesAcross = side / tileSide;
    static constexpr int tiles = tilesAcross * tilesAcross, mostPages = 4;

    // Returns the lowest free slot, or -1 when there is none and no page can be had.
    int takeSlot(Gpu& gpu);
    void releaseSlot(int slot) { pages[slot / tiles].used.reset(slot % tiles); }
    void releaseEmptyPages();
    // The last page, if it is nearly empty and the others have room for its tiles; else -1.
    int sparsePage() const;

    SDL_Texture* textureOf(int slot) const { return pages[slot / tiles].texture.get(); }
    static SDL_Rect tileOf(int slot) {
        return {slot % tilesAcross * tileSide, slot % tiles / tilesAcross * tileSide, tileSide, tileSide};
    }
    // The renderer cannot blend premultiplied colours, so there will never be a page.
    bool unsupported() const { return blendRefused; }

  private:
    struct Page {
        Texture texture;
        std::bitset<tiles> used;
    };

    bool create(Gpu& gpu, Page& page);

    std::array<Page, mostPages> pages;
    bool blendRefused = false;
};

// Far away a unit covers a few dozen pixels and still costs hundreds of triangles. So it is drawn once into a
// tile, and from then on as one quad that follows it. A unit that changes keeps its picture for a fifteenth
// of a second.
class DistantModels {
  public:
    struct Counts {
        std::size_t bakes = 0, hits = 0, staleReuses = 0;
    };

    DistantModels(Gpu& target, PaletteSheets& modelSheets) : gpu(target), sheets(modelSheets) {}

    void beginFrame(float zoom, std::uint64_t nowMs);
    // Whether the body has a picture that is young enough to stand in for it. Any thread may ask.
    bool holds(const UnitGeom& geom) const;
    // Gives each body its impostor for this frame, or none and its own vertices. Stages that were put off and
    // are needed after all run on `builder`.
    void prepare(std::span<const GeometryPool::Claim> claims, GeometryBuilder& builder,
                 const BuildContext& inFull);
    void clear();

    const Counts& counts() const { return counted; }  // of the last frame

  private:
    // The zoom and the renderer's scale.
    using View = std::array<float, 3>;

    struct Entry {
        render::RenderHandle owner;
        int slot = -1;
        bool valid = false;
        View view{};
        std::uint64_t lastSeen = 0, bakedAtMs = 0, bakedStamp = 0;
        std::uint64_t refusedStamp = 0;  // the body was too large or translucent when it had this one
        SDL_FPoint offset{};             // of the picture's corner from the unit's origin
        PixelSize size;                  // with a clear border of one pixel
    };
    struct Bake {
        int slot;
        const UnitGeom* geom;
        SDL_FPoint corner;
    };

    bool isCandidate(const UnitGeom& geom) const;
    bool isYoung(const Entry& entry) const;
    Entry& entryOf(const UnitGeom& geom);
    void requestBake(Entry& entry, const UnitGeom& geom);
    void bakeAll();
    bool bake(const Bake& request);
    void show(const Entry& entry, UnitGeom& geom, GeometryBuilder& builder) const;
    void sweep();
    void forget(Entry& entry);

    Gpu& gpu;
    PaletteSheets& sheets;
    DistantPages pages;
    std::vector<Entry> entries;  // by the index of the body's handle
    std::vector<Bake> bakes;
    std::vector<SDL_Vertex> moved;
    View view{};
    bool possible = false;
    FrameTime now;
    Counts counted;
};

}  // namespace vh::client
