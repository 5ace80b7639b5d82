#include "client/scene/feature_painter.h"

#include "client/art/game_art.h"
#include "client/scene/sprites.h"
#include "client/view/moment.h"
#include "client/visuals/effects.h"
#include "client/visuals/features.h"

namespace vh::client {
namespace {

// A reclaimed feature leaves as a white shape that fades over these last ticks.
constexpr std::int32_t flashTicks = 33;

// The top and the bottom edge are each moved to the right by their own number of pixels.
void drawSheared(Gpu& gpu, SDL_Texture* texture, const Rect& place, float top, float bottom,
                 std::uint8_t alpha) {
    if (top == 0 && bottom == 0) return drawSprite(gpu, texture, place, alpha);
    const SDL_Color tint = withAlpha(pureWhite, alpha);
    const SDL_Vertex corners[] = {{{place.x + top, place.y}, tint, {0, 0}},
                                  {{place.right() + top, place.y}, tint, {1, 0}},
                                  {{place.right() + bottom, place.bottom()}, tint, {1, 1}},
                                  {{place.x + bottom, place.bottom()}, tint, {0, 1}}};
    constexpr int order[] = {0, 1, 2, 0, 2, 3};
    if (texture) SDL_RenderGeometry(gpu.renderer(), texture, corners, 4, order, 6);
}

class FeaturePainter {
  public:
    FeaturePainter(Gpu& target, const Moment& moment, const FeatureInst& what, float fxClock)
        : gpu(target), m(moment), feature(what), sprite(featureSprite(m, feature, fxClock)) {}

    bool flashes() const { return feature.fadeEnd != 0 && feature.fadeEnd - now() <= flashTicks; }

    void drawFlash(GameArt& art, std::uint8_t alpha) const {
        if (!sprite.tex || !sprite.art || sprite.burnOrDie) return;
        const int steps = std::min(flashTicks + 1 - (feature.fadeEnd - now()), flashTicks);
        const int opacity = int((1 - 0.03F * float(steps)) * opaque) * alpha / opaque;
        drawSheared(gpu, art.fadeSilhouette(*sprite.art, sprite.frame), sprite.rect, sprite.sway, 0,
                    std::uint8_t(opacity));
    }

    void drawBody(std::uint8_t alpha) const {
        drawSheared(gpu, sprite.tex, sprite.rect, sprite.sway, 0, alpha);
    }

    // The row through the feature's foot stays put, and the edge that is farther from it sways with the
    // crown.
    void drawShadow() const {
        const auto [art, time] = shadowSequence();
        const auto number = art ? retailEffectFrame(art->shadowDelays, art->shadowLoops, time) : std::nullopt;
        if (!number || *number >= art->shadowFrames.size()) return;
        const auto [width, height, originX, originY] = art->shadowRects[*number];
        const Rect place = spriteRect({nullptr, width, height, originX, originY}, foot(), m.camera.zoom);
        const int farthest = originY > height / 2 ? -std::max(originY, 1) : std::max(height - originY, 1);
        const float lean = sprite.sway / float(farthest);
        drawSheared(gpu, art->shadowFrames[*number], place, float(-originY) * lean,
                    float(height - originY) * lean, opaque);
    }

    void drawFlame(const EffectAnim* flame) const {
        if (!feature.burning || m.camera.farZoom) return;
        if (const EffectAnim::Frame* frame = frameAfter(flame, false, ticksBurning()))
            drawSprite(gpu, *frame, foot(), m.camera.zoom);
    }

    void drawSmoke(const Effects& effects) const {
        const auto puffs = effects.featureSmoke.find(feature.id);
        if (puffs == effects.featureSmoke.end() || m.camera.farZoom) return;
        const Rect view(0, 0, float(m.layout.view.w), float(m.layout.view.h));
        for (const SmokeSprite& puff : puffs->second)
            if (const ViewPoint at = m.camera.project(pictureOf(puff.pos));
                view.touches(at) && std::cmp_less(puff.frame, puff.anim->frames.size()))
                drawSprite(gpu, puff.anim->frames[puff.frame], at, m.camera.zoom, smokeAlpha);
    }

  private:
    std::int32_t now() const { return std::int32_t(m.frame.tick); }
    std::int32_t ticksBurning() const { return std::max(0, now() - feature.burnStart); }
    ViewPoint foot() const { return m.projectGround(feature.point()); }

    std::pair<const FeatArt*, std::uint32_t> shadowSequence() const {
        if (feature.deathTick != 0 && feature.dieArt)
            return {feature.dieArt,
                    std::max(0, feature.dieArt->totalTime - std::max(0, feature.deathTick - now()))};
        if (!feature.burning) return {feature.art, now()};
        if (feature.frontFlame || feature.backFlame) return {feature.art, feature.burnStart};
        return {feature.burnArt, ticksBurning()};
    }

    Gpu& gpu;
    const Moment& m;
    const FeatureInst& feature;
    const FeatureSprite sprite;
};

}  // namespace

void paintFeature(Gpu& gpu, GameArt& art, const Effects& effects, const Moment& m, const FeatureInst& feature,
                  std::uint8_t alpha) {
    const FeaturePainter painter(gpu, m, feature, effects.fxClock);
    if (painter.flashes()) return painter.drawFlash(art, alpha);
    if (m.prefs.unitShadows) painter.drawShadow();
    painter.drawFlame(feature.backFlame);
    painter.drawBody(alpha);
    painter.drawFlame(feature.frontFlame);
    painter.drawSmoke(effects);
}

}  // namespace vh::client
