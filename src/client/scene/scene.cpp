#include "client/scene/scene.h"

#include "client/scene/feature_painter.h"
#include "client/view/moment.h"
#include "client/visuals/effects.h"

#include <algorithm>

namespace vh::client {

Scene::Scene(Gpu& target, ThreadPool& pool, const hpi::Vfs& vfs, GameArt& source, const Features& onTheMap,
             const Effects& all, const UnitVisuals& units)
    : bodies(target, pool, source, units),
      fog(target, vfs),
      gpu(target),
      art(source),
      features(onTheMap),
      effects(all),
      visuals(units),
      hidden(art, bodies, visuals),
      effectPainter(gpu, art, effects, visuals) {}

void Scene::collect(const Moment& m) {
    paintItems.items.clear();
    paintItems.addFeatures(m, features);
    if (!m.camera.farZoom) paintItems.addUnits(m, visuals);
    collectWorldFx(m, effects, visuals, effectList, paintItems.items);
    paintItems.sort();
}

void Scene::buildBodies(const Moment& m, std::span<const std::int32_t> selection) {
    bodies.build(m, paintItems.items, selection);
}

void Scene::groundShadows(const Moment& m) { bodies.groundShadows(m, paintItems.items); }

void Scene::findHiddenUnits(const Moment& m) { hidden.find(m, paintItems.items, effects.fxClock); }

void Scene::buildDrawList(const Moment& m) {
    list.clear();
    const std::span<const PaintItem> items = paintItems.items;
    const auto air = std::ranges::find(items, paint_layer::air, &PaintItem::layer);
    const auto onGround = static_cast<std::size_t>(air - items.begin());
    addItems(m, items.first(onGround));
    groundEnd = list.endPart();
    for (const std::uint32_t effect : effectList.late) effectPainter.add(list, m, effectList, effect);
    lateEnd = list.endPart();
    addItems(m, items.subspan(onGround));
    bodies.placeVertices(m, list);
}

void Scene::addItems(const Moment& m, std::span<const PaintItem> items) {
    for (const PaintItem& item : items) {
        if (item.unit) bodies.addUnit(list, *item.unit, hidden.alphaOf(m, *item.unit));
        else if (item.feature)
            addFeature(list, art, effects, m, *item.feature, hidden.alphaOf(m, *item.feature));
        else effectPainter.add(list, m, effectList, static_cast<std::uint32_t>(item.effect));
    }
}

void Scene::paintGround(const Moment& m) { paint(m, 0, groundEnd); }

void Scene::lateEffects(const Moment& m) { paint(m, groundEnd, lateEnd); }

void Scene::paintAir(const Moment& m) { paint(m, lateEnd, list.ops.size()); }

void Scene::drawFog(const Moment& m) {
    if (!m.viewer.revealAll) fog.draw(FogPlane::of(m.frame), m.camera, m.layout.view);
}

void Scene::trim(std::uint64_t nowMs) {
    bodies.trim(list, nowMs);
    retained.beginPass(nowMs);
    paintItems.trim(retained);
    retained.trim(effectList.items, effectList.late);
}

void Scene::paint(const Moment& m, std::size_t first, std::size_t end) {
    for (std::size_t next = first; next < end;) {
        const std::size_t index = next++;
        // What has no texture is blended as the renderer is set.
        SDL_SetRenderDrawBlendMode(gpu.renderer(), SDL_BLENDMODE_BLEND);
        switch (const DrawOp& op = list.ops[index]; op.kind) {
            case DrawOp::Effects:
                effectPainter.drawPlain(m, effectList, list.effectsOf(op));
                break;
            case DrawOp::Unit:
                bodies.drawUnit(m, *op.unit, op.alpha);
                break;
            case DrawOp::ModelRun:
            case DrawOp::Triangles:
                next = bodies.drawRuns(list, index);
                break;
        }
    }
}

}  // namespace vh::client
