#pragma once

#include "client/scene/effect_list.h"
#include "client/scene/shot_painter.h"

#include <span>

namespace vh::client {

struct PieceEffect;

class EffectPainter {
  public:
    EffectPainter(Gpu& target, GameArt& source, const Effects& all, const UnitVisuals& units)
        : gpu(target), art(source), effects(all), visuals(units), shots(target, source) {}

    // Draws the items with these numbers, in this order.
    void drawFxSpan(const Moment& m, const EffectList& list, std::span<const std::uint32_t> numbers);

  private:
    void draw(const Moment& m, const BeamFx* beam) { shots.draw(m, *beam); }
    void draw(const Moment& m, const sim::Projectile* shot) { shots.draw(m, *shot); }
    void draw(const Moment& m, RingSprite sprite);
    void draw(const Moment& m, const DetachedPiece* piece);
    void draw(const Moment& m, const LightFlash* flash);
    void draw(const Moment& m, const EffectRun* run);
    void draw(const Moment& m, const RetailPointParticle* speck);
    void draw(const Moment& m, const SmokeSprite* puff);
    void draw(const Moment& m, const Anim* anim);
    void draw(const Moment& m, const NanoDot* dot);
    void drawOnPiece(const Moment& m, const Anim& anim, const PieceEffect& effect, float framesASecond);
    void flushSpray();

    Gpu& gpu;
    GameArt& art;
    const Effects& effects;
    const UnitVisuals& visuals;
    ShotPainter shots;
    Vertices spray;  // nano dots that follow each other are drawn together
};

}  // namespace vh::client
