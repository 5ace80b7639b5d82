#pragma once

#include "client/scene/effect_list.h"
#include "client/scene/shot_painter.h"

#include <span>

namespace vh::client {

struct PieceEffect;

class EffectPainter {
  public:
    EffectPainter(Gpu& target, GameArt& source, const Effects& all, const UnitVisuals& units)
        : art(source), effects(all), visuals(units), shots(target, source) {}

    // Adds the effect with this number to the list: its triangles or, for a plain shot or beam, the number,
    // which comes back to `drawPlain`.
    void add(DrawList& list, const Moment& m, const EffectList& effectList, std::uint32_t number);
    void drawPlain(const Moment& m, const EffectList& effectList, std::span<const std::uint32_t> numbers);

  private:
    void add(DrawList& list, const Moment& m, const BeamFx* beam) { shots.add(list, m, *beam); }
    void add(DrawList& list, const Moment& m, const sim::Projectile* shot) { shots.add(list, m, *shot); }
    void add(DrawList& list, const Moment& m, RingSprite sprite);
    void add(DrawList& list, const Moment& m, const DetachedPiece* piece);
    void add(DrawList& list, const Moment& m, const LightFlash* flash);
    void add(DrawList& list, const Moment& m, const EffectRun* run);
    void add(DrawList& list, const Moment& m, const RetailPointParticle* speck);
    void add(DrawList& list, const Moment& m, const SmokeSprite* puff);
    void add(DrawList& list, const Moment& m, const Anim* anim);
    void add(DrawList& list, const Moment& m, const NanoDot* dot);
    void addOnPiece(DrawList& list, const Moment& m, const Anim& anim, const PieceEffect& effect,
                    float framesASecond);

    GameArt& art;
    const Effects& effects;
    const UnitVisuals& visuals;
    ShotPainter shots;
};

}  // namespace vh::client
