#include "client/scene/scene.h"

#include "client/scene/feature_painter.h"
#include "client/view/moment.h"
#include "client/visuals/effects.h"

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
    for (const PaintItem& item : paintItems.items) {
        if (item.layer == paint_layer::air) list.beginAir();
        if (item.unit) bodies.addUnit(list, *item.unit, hidden.alphaOf(m, *item.unit));
        else if (item.feature)
            addFeature(list, art, effects, m, *item.feature, hidden.alphaOf(m, *item.feature));
        else list.addEffect(item.effect);
    }
    bodies.placeVertices(m, list);
}

void Scene::paintGround(const Moment& m) { paint(m, 0, list.split()); }

void Scene::lateEffects(const Moment& m) { effectPainter.drawFxSpan(m, effectList, effectList.late); }

void Scene::paintAir(const Moment& m) { paint(m, list.split(), list.ops.size()); }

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
        switch (const DrawOp& op = list.ops[index]; op.kind) {
            case DrawOp::Effects:
                effectPainter.drawFxSpan(m, effectList, list.effectsOf(op));
                break;
            case DrawOp::Unit:
                bodies.drawUnit(m, *op.unit, op.alpha);
                break;
            case DrawOp::ModelRun:
            case DrawOp::Quads:
                next = bodies.drawRuns(list, index);
                break;
        }
    }
}

}  // namespace vh::client
