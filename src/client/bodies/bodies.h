#pragma once

#include "client/art/model_textures.h"
#include "client/bodies/distant_models.h"
#include "client/bodies/geometry_builder.h"
#include "client/bodies/model_runs.h"
#include "client/bodies/shadow_atlas.h"
#include "client/frame/world_point.h"

namespace vh::client {

enum class GhostTint : std::uint8_t { Allowed, Blocked };

// The units of the world frame, as triangles on the screen. A frame calls the first group of functions in
// their order. Main thread only; the work is spread over the pool from here.
class Bodies {
  public:
    Bodies(Gpu& gpu, ThreadPool& pool, GameArt& art, const UnitVisuals& visuals);

    // Takes the memory for an army while the match loads.
    void stockUp() { geometry.stockUp(pool); }
    // Brings the bodies of the units among the items up to date. Selected units are never impostors.
    void build(const Moment& m, std::span<const PaintItem> items, std::span<const std::int32_t> selection);
    // Draws the shadows of the units that are not in the air, and keeps the others for `airShadows`.
    void groundShadows(const Moment& m, std::span<const PaintItem> items);
    // Adds a unit to the list: to a model run if it can, else as an op of its own.
    void addUnit(DrawList& list, const UnitR& unit, std::uint8_t alpha = 255) const;
    // Makes the model runs of the finished list ready to be drawn.
    void placeVertices(const Moment& m, const DrawList& list);
    // Draws the model run at `index` and those that can go with it. Returns the index after them.
    std::size_t drawRuns(const DrawList& list, std::size_t index) { return runs.draw(list, index); }
    void drawUnit(const Moment& m, const UnitR& unit, std::uint8_t alpha);
    void airShadows();
    // Gives back memory that has not been needed for some seconds, also that of the list.
    void trim(DrawList& list, std::uint64_t nowMs);

    // The body of a unit that is in this frame's items, else null.
    const UnitGeom* geometryOf(std::int32_t id) const { return geometry.find(id); }
    // A translucent model of the type, in the colour of this player or else of the local one.
    void drawGhostAt(const Moment& m, const sim::UnitType& type, WorldPoint point, GhostTint tint,
                     std::optional<int> player = {});

    // For when the renderer has lost its targets. The next frame makes all of it again.
    void invalidateRenderTargets();

    ModelRuns& modelRuns() { return runs; }
    const ShadowAtlas& shadowAtlas() const { return shadows; }
    const DistantModels& distantModels() const { return impostors; }
    unsigned workersUsed() const { return plan.workers; }

  private:
    void prepareArt(const Moment& m);
    void dropBuilt();
    void drawShadowBatch(std::span<const UnitGeom* const> batch);
    void drawBody(const Moment& m, const UnitR& unit, const UnitGeom& geom, std::uint8_t alpha);
    void drawFadedBody(const UnitGeom& geom, std::uint8_t alpha);
    void drawSilhouette(const UnitGeom& geom, SDL_Color colour);

    Gpu& gpu;
    ThreadPool& pool;
    GameArt& art;
    const UnitVisuals& visuals;
    GeometryPool geometry;
    std::vector<GeometryBuilder> builders;  // one for each thread of the pool
    render::WorkPlan plan;
    std::array<SDL_Texture*, colourCount> atlasPages{};
    std::uint64_t artGeneration = 0;
    DistantModels impostors;
    ShadowAtlas shadows;
    ModelRuns runs;
    NanoTextures nanoTextures;
    std::vector<const UnitGeom*> groundBatch;
    render::RefilledList<const UnitGeom*> airBatch;
    render::RefilledList<SDL_Vertex> scratch;
    render::RetainedLists retained;
};

}  // namespace vh::client
