#include "client/scene/hidden_units.h"

#include "client/art/game_art.h"
#include "client/bodies/bodies.h"
#include "client/scene/unit_place.h"

#include <algorithm>

namespace vh::client {
namespace {

using hiddenunits::Box;
using hiddenunits::CoverFades;

enum Mode : int { Off, Dots, Fade };

constexpr std::uint64_t longestStepMs = 1000;

bool canMove(const UnitR& unit) { return unit.type->maxVelocity > sim::Fixed(); }

Box boxOf(const UnitGeom& body) {
    if (body.impostor.texture) return hiddenunits::boundsOf(body.impostor.quad);
    const Extent bounds = body.bounds();
    return {bounds.left, bounds.top, bounds.right, bounds.bottom};
}

Box boxOf(const FeatureSprite& sprite) {
    return {sprite.rect.x + std::min(sprite.sway, 0.0F), sprite.rect.y,
            sprite.rect.right() + std::max(sprite.sway, 0.0F), sprite.rect.bottom()};
}

bool opaqueAt(const FeatureSprite& sprite, float x, float y) {
    const float down = (y - sprite.rect.y) / sprite.rect.h;
    const float across = (x - sprite.rect.x - (1 - down) * sprite.sway) / sprite.rect.w;
    return down >= 0 && down < 1 && across >= 0 && across < 1 &&
           sprite.mask->covers(int(across * float(sprite.mask->width)),
                               int(down * float(sprite.mask->height)));
}

// Looks at every third pixel, and at the last row and column.
bool opaqueIn(const FeatureSprite& sprite, const Box& area) {
    constexpr float step = 3, inside = 0.01F;
    const float right = area.right - inside, bottom = area.bottom - inside;
    for (float y = area.top; y < bottom + step; y += step)
        for (float x = area.left; x < right + step; x += step)
            if (opaqueAt(sprite, std::min(x, right), std::min(y, bottom))) return true;
    return false;
}

}  // namespace

// The walk goes from the front to the back, so every occluder known so far is painted over the unit at hand.
void HiddenUnits::find(const Moment& m, std::span<const PaintItem> items, float fxClock) {
    const std::uint64_t before = std::exchange(lastMs, m.nowMs);
    dots.clear();
    occluders.clear();
    if (m.prefs.hiddenUnits != Off && !m.camera.farZoom) {
        view = {0, 0, viewRect(m).w, viewRect(m).h};
        grid.reset(m.layout.view.w, m.layout.view.h);
        for (auto item = items.rbegin(); item != items.rend() && item->layer != paint_layer::low; ++item) {
            if (item->layer != paint_layer::ground) continue;
            if (item->feature) addFeature(m, *item->feature, fxClock);
            if (item->unit) addUnit(m, *item->unit);
        }
        std::ranges::sort(dots);
    }
    fades.advance(before == 0 || before > m.nowMs ? 0 : float(std::min(m.nowMs - before, longestStepMs)));
}

std::uint8_t HiddenUnits::alphaOf(const Moment& m, const FeatureInst& feature) const {
    return fades.alpha(CoverFades::featureKey(feature.id), m.prefs.hiddenFadeAlpha);
}

std::uint8_t HiddenUnits::alphaOf(const Moment& m, const UnitR& unit) const {
    return canMove(unit) ? 255 : fades.alpha(CoverFades::unitKey(unit.id), m.prefs.hiddenFadeAlpha);
}

void HiddenUnits::addOccluder(const Occluder& occluder) {
    if (occluder.box.empty()) return;
    fades.noteSeen(occluder.key);
    grid.add(occluder.box);
    occluders.push_back(occluder);
}

void HiddenUnits::addFeature(const Moment& m, const FeatureInst& feature, float fxClock) {
    const FeatureSprite sprite = featureSprite(m, feature, fxClock);
    if (sprite.tex)
        addOccluder({boxOf(sprite).clippedTo(view), CoverFades::featureKey(feature.id), nullptr, sprite});
}

void HiddenUnits::addUnit(const Moment& m, const UnitR& unit) {
    if (canMove(unit) && (occluders.empty() || !unit.alive() || unit.underConstruction)) return;
    const UnitGeom* const body = bodies.geometryOf(unit.id);
    if (!body || body->drawnVertices().empty()) return;
    if (!canMove(unit)) {
        const bool hides = m.prefs.hiddenUnits == Dots ? !unit.underConstruction && !body->behindWall
                                                       : !unit.underConstruction || unit.buildStarted;
        if (hides) addOccluder({boxOf(*body).clippedTo(view), CoverFades::unitKey(unit.id), body, {}});
        return;
    }

    const auto [x, y] = body->anchor;
    if (m.prefs.hiddenUnits == Dots) {
        if (view.holds(x, y) && covered(x, y)) dots.push_back(unit.id);
        return;
    }
    // The hit box is at hand, and spares most units the walk over their vertices.
    const Rect hit = art.unitHitBox(*unit.type);
    const float zoom = m.camera.zoom;
    if (grid.anyNear({x + hit.x * zoom - 4, y + hit.y * zoom - 4, x + hit.right() * zoom + 4,
                      y + hit.bottom() * zoom + 4}))
        fadeWhatCovers(boxOf(*body).clippedTo(view));
}

void HiddenUnits::fadeWhatCovers(const Box& body) {
    if (body.empty()) return;
    grid.findNear(body, [&](std::uint32_t number) {
        Occluder& over = occluders[number];
        if (over.covering || !over.box.overlaps(body)) return false;
        over.covering = over.body ? hiddenunits::trianglesCoverRect(over.body->drawnVertices(), body)
                                  : !over.sprite.mask || opaqueIn(over.sprite, over.box.clippedTo(body));
        if (over.covering) fades.noteCovering(over.key);
        return false;
    });
}

bool HiddenUnits::covered(float x, float y) {
    return grid.findNear({x, y, x, y}, [&](std::uint32_t number) {
        const Occluder& over = occluders[number];
        if (!over.box.holds(x, y)) return false;
        return over.body ? hiddenunits::trianglesCover(over.body->drawnVertices(), x, y)
                         : over.sprite.mask && opaqueAt(over.sprite, x, y);
    });
}

}  // namespace vh::client
