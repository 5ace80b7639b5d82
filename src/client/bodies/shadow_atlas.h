#pragma once

#include "client/bodies/geometry_pool.h"
#include "client/bodies/shadow_tiles.h"
#include "client/work/raw_list.h"
#include "client/work/retained.h"
#include "client/work/work_plan.h"

namespace vh::client {

class GeometrySubmit;
class ShadowMasks;

// Draws the shadow of each unit once into a tile, from where it comes to the screen as one quad and evenly
// dark. A tile is drawn again only when its pixels would change. If anything fails, all shadows of that frame
// are drawn from their triangles.
class ShadowAtlas {
  public:
    ShadowAtlas(Gpu& target, ThreadPool& threads, GeometrySubmit& submitter, const ShadowMasks& shadowMasks)
        : tiles(target), gpu(target), pool(threads), submit(submitter), masks(shadowMasks) {}

    // Sets `shadowPage` of every body: to the page of its finished tile, or to null.
    void pass(std::span<const GeometryPool::Claim> claims, std::uint64_t nowMs);
    void trim(render::RetainedLists& retained);

    // "active", or why the last pass gave up.
    std::string_view status() const { return lastStatus; }
    std::size_t tilesDrawn() const { return drawn; }  // in the last pass

    ShadowTiles tiles;

  private:
    struct Redraw {
        const ShadowTileRequest* request;
        SDL_Point corner;  // of the tile's picture on the page
        std::size_t firstPoint;

        SDL_FPoint operator()(SDL_FPoint point) const;
    };

    const char* update(std::span<const GeometryPool::Claim> claims);
    const char* request(UnitGeom& geom, PixelSize largestPage);
    bool drawPage(std::size_t page);
    bool drawOpaque(std::size_t pointCount);
    bool drawMasked();
    void publish(const ShadowTileRequest& request) const;

    Gpu& gpu;
    ThreadPool& pool;
    GeometrySubmit& submit;
    const ShadowMasks& masks;
    SDL_FPoint scale{1, 1};
    std::vector<ShadowTileRequest> requests;
    render::RefilledList<Redraw> redraws;
    render::RefilledList<SDL_Rect> toClear;
    render::RawList<SDL_FPoint> opaque;
    render::RefilledList<SDL_Vertex> masked;
    render::WorkPlan plan;
    const char* lastStatus = "not requested";
    std::size_t drawn = 0, mostPoints = 0;
};

}  // namespace vh::client
