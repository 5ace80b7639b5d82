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
std::array<SDL_Vertex, 6> shearedQuad(const Rect& place, const Rect& part, float top, float bottom,
                                      std::uint8_t alpha) {
    auto quad = texturedQuad(place, part, withAlpha(pureWhite, alpha));
    for (const std::size_t upper : {0, 1, 3}) quad[upper].position.x += top;
    for (const std::size_t lower : {2, 4, 5}) quad[lower].position.x += bottom;
    return quad;
}

class FeaturePainter {
  public:
    FeaturePainter(DrawList& target, const Moment& moment, const FeatureInst& what, float fxClock)
        : list(target), m(moment), feature(what), sprite(featureSprite(m, feature, fxClock)) {}

    bool flashes() const { return feature.fadeEnd != 0 && feature.fadeEnd - now() <= flashTicks; }

    void addFlash(GameArt& art, std::uint8_t alpha) const {
        if (!sprite.tex || !sprite.art || sprite.burnOrDie) return;
        const int steps = std::min(flashTicks + 1 - (feature.fadeEnd - now()), flashTicks);
        const int opacity = int((1 - 0.03F * float(steps)) * opaque) * alpha / opaque;
        const PagePicture shape = art.fadeSilhouette(*sprite.art, sprite.frame);
        add(shape.texture, shearedQuad(sprite.rect, shape.part, sprite.sway, 0, std::uint8_t(opacity)));
    }

    void addBody(std::uint8_t alpha) const {
        add(sprite.tex, shearedQuad(sprite.rect, sprite.part, sprite.sway, 0, alpha));
    }

    // The row through the feature's foot stays put, and the edge that is farther from it sways with the
    // crown.
    void addShadow() const {
        const auto [art, time] = shadowSequence();
        const auto number = art ? retailEffectFrame(art->shadowDelays, art->shadowLoops, time) : std::nullopt;
        if (!number || *number >= art->shadowFrames.size()) return;
        const auto [width, height, originX, originY] = art->shadowRects[*number];
        const Rect place = spriteRect({{}, width, height, originX, originY}, foot(), m.camera.zoom);
        const int farthest = originY > height / 2 ? -std::max(originY, 1) : std::max(height - originY, 1);
        const float lean = sprite.sway / float(farthest);
        const PagePicture& shadow = art->shadowFrames[*number];
        add(shadow.texture,
            shearedQuad(place, shadow.part, float(-originY) * lean, float(height - originY) * lean, opaque));
    }

    void addFlame(const EffectAnim* flame) const {
        if (!feature.burning || m.camera.farZoom) return;
        if (const EffectAnim::Frame* frame = frameAfter(flame, false, ticksBurning()))
            addSprite(list, *frame, foot(), m.camera.zoom);
    }

    void addSmoke(const Effects& effects) const {
        const auto puffs = effects.featureSmoke.find(feature.id);
        if (puffs == effects.featureSmoke.end() || m.camera.farZoom) return;
        const Rect view(0, 0, float(m.layout.view.w), float(m.layout.view.h));
        for (const SmokeSprite& puff : puffs->second)
            if (const ViewPoint at = m.camera.project(pictureOf(puff.pos));
                view.touches(at) && std::cmp_less(puff.frame, puff.anim->frames.size()))
                addSprite(list, puff.anim->frames[puff.frame], at, m.camera.zoom, smokeAlpha);
    }

  private:
    void add(SDL_Texture* texture, const std::array<SDL_Vertex, 6>& quad) const {
        if (texture) list.addTriangles(texture, quad);
    }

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

    DrawList& list;
    const Moment& m;
    const FeatureInst& feature;
    const FeatureSprite sprite;
};

}  // namespace

void addFeature(DrawList& list, GameArt& art, const Effects& effects, const Moment& m,
                const FeatureInst& feature, std::uint8_t alpha) {
    const FeaturePainter painter(list, m, feature, effects.fxClock);
    if (painter.flashes()) return painter.addFlash(art, alpha);
    if (m.prefs.unitShadows) painter.addShadow();
    painter.addFlame(feature.backFlame);
    painter.addBody(alpha);
    painter.addFlame(feature.frontFlame);
    painter.addSmoke(effects);
}

}  // namespace vh::client
