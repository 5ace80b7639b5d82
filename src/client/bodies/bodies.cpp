#include "client/bodies/bodies.h"

#include "client/art/game_art.h"
#include "client/view/moment.h"
#include "client/visuals/unit_visuals.h"
#include "sim/planes/placement.h"

namespace vh::client {

Bodies::Bodies(Gpu& target, ThreadPool& threads, GameArt& gameArt, const UnitVisuals& unitVisuals)
    : gpu(target),
      pool(threads),
      art(gameArt),
      visuals(unitVisuals),
      impostors(gpu, pool, art.sheets),
      shadows(gpu, pool, art.submit, art.textures.shadowMasks()),
      runs(gpu, pool, art.submit, art.sheets) {
    for (unsigned thread = 0; thread < pool.threads(); ++thread) builders.emplace_back(thread);
}

void Bodies::build(const Moment& m, std::span<const PaintItem> items,
                   std::span<const std::int32_t> selection) {
    geometry.beginClaims(m.frame, m.nowMs);
    for (const PaintItem& item : items)
        if (item.unit) geometry.claim(m.frame, *item.unit);
    geometry.endClaims(m.frame);
    const std::span<const GeometryPool::Claim> claims = geometry.claims();
    for (const GeometryPool::Claim& claim : claims) claim.geom->selected = false;
    for (const std::int32_t id : selection)
        if (UnitGeom* geom = geometry.find(id)) geom->selected = true;

    prepareArt(m);
    impostors.beginFrame(m.camera.zoom, m.nowMs);
    const BuildContext inParallel{m, visuals, art, atlasPages, &impostors};
    plan.run(
        pool, claims.size(), [&](std::size_t i) { return claims[i].geom->cost; },
        [&](std::size_t first, std::size_t end) {
            GeometryBuilder& builder = builders[pool.participant()];
            for (std::size_t i = first; i < end; ++i)
                builder.buildUnitGeom(inParallel, *claims[i].unit, *claims[i].geom);
        });

    const BuildContext inFull{m, visuals, art, atlasPages, nullptr};
    impostors.prepare(claims, builders[0], inFull);
    nanoTextures.endFrame();
}

// Workers may not touch the renderer, so every page and sheet that they will name is made first.
void Bodies::prepareArt(const Moment& m) {
    art.beginFrame(m.frame.tick);
    if (std::exchange(artGeneration, art.generation()) != art.generation()) {
        atlasPages = {};
        dropBuilt();
    }
    shadows.tiles.setScaleMode(art.unitScaleMode());
    for (const auto& [unit, geom] : geometry.claims()) {
        const auto colour = static_cast<std::size_t>(m.viewer.seats.colorIndex(unit->owner));
        if (!atlasPages[colour]) atlasPages[colour] = art.atlas.atlasFor(colour);
        if (!sim::isStructure(*unit->type)) continue;
        const Visual* visual = visuals.model(unit->id);
        if (visual && &visual->mesh != geom->key.mesh) art.sheets.preparePaletteTextures(visual->mesh);
    }
}

void Bodies::groundShadows(const Moment& m, std::span<const PaintItem> items) {
    groundBatch.clear();
    airBatch.clear();
    shadows.pass(geometry.claims(), m.nowMs);
    for (const PaintItem& item : items) {
        const UnitGeom* geom = item.unit ? geometry.find(item.unit->id) : nullptr;
        if (geom && !geom->shadow.empty())
            (item.layer == paint_layer::air ? airBatch : groundBatch).push_back(geom);
    }
    drawShadowBatch(groundBatch);
}

void Bodies::airShadows() {
    drawShadowBatch(airBatch);
    airBatch.clear();
}

// Shadows only darken, so their order does not matter and each page goes out in one call.
void Bodies::drawShadowBatch(std::span<const UnitGeom* const> batch) {
    for (const UnitGeom* geom : batch)
        if (!geom->shadowPage) drawShadowDirectly(gpu, geom->shadow, geom->shadowPlace);
    for (std::size_t page = 0; page < shadows.tiles.layout().pageCount(); ++page) {
        SDL_Texture* texture = shadows.tiles.texture(page);
        scratch.clear();
        for (const UnitGeom* geom : batch) {
            if (geom->shadowPage != texture) continue;
            const auto quad =
                texturedQuad(geom->shadowOnScreen, geom->shadowOnPage, {0, 0, 0, shadowStrength});
            scratch.insert(scratch.end(), quad.begin(), quad.end());
        }
        art.submit.draw(texture, scratch);
    }
}

void Bodies::addUnit(DrawList& list, const UnitR& unit, std::uint8_t alpha) const {
    const UnitGeom* geom = geometry.find(unit.id);
    if (!geom) return;
    if (geom->special || unit.underConstruction || alpha != 255) return list.addUnit(unit, alpha);
    if (geom->impostor.texture) list.addTriangles(geom->impostor.texture, geom->impostor.quad);
    else list.addBody({geom->vertices, geom->handle.index, geom->stamp}, geom->runs);
}

void Bodies::placeVertices(const Moment& m, const DrawList& list) { runs.place(list, m.nowMs); }

void Bodies::trim(DrawList& list, std::uint64_t nowMs) {
    retained.beginPass(nowMs);
    retained.trim(list.ops, list.effectIndices, list.sources, list.ranges, list.triangles);
    retained.trim(groundBatch, airBatch, scratch);
    geometry.trim(retained);
    for (GeometryBuilder& builder : builders) builder.trim(retained);
    impostors.trim(retained);
    runs.trim(retained);
    shadows.trim(retained);
}

void Bodies::invalidateRenderTargets() {
    dropBuilt();
    shadows.tiles.reset();
}

void Bodies::dropBuilt() {
    geometry.clearEntries();
    impostors.clear();
    runs.arena.release();
}

}  // namespace vh::client
