#pragma once

#include "client/frame/world_point.h"

#include <cstdint>
#include <variant>
#include <vector>

namespace vh::sim {
struct Projectile;
}

namespace vh::client {

struct Anim;
struct BeamFx;
struct DetachedPiece;
struct EffectRun;
struct Effects;
struct LightFlash;
struct Moment;
struct NanoDot;
struct PaintItem;
struct RetailPointParticle;
struct RingFx;
struct SmokeSprite;
class UnitVisuals;

struct RingSprite {
    const RingFx* ring;
    WorldPoint point;
};

// One effect to draw. It points into the Effects or the Frame, and is good for one picture. An Anim stands
// for the flame and the smoke that a unit's script shows.
using FxItem = std::variant<const BeamFx*, const sim::Projectile*, RingSprite, const DetachedPiece*,
                            const LightFlash*, const EffectRun*, const RetailPointParticle*,
                            const SmokeSprite*, const Anim*, const NanoDot*>;

struct EffectList {
    std::vector<FxItem> items;
    // The items that stand far off but may reach into the view. They are drawn over the ground, in no order.
    std::vector<std::uint32_t> late;
};

// Fills `list` with the effects that may show, and appends a paint item for each that stands near the view.
void collectWorldFx(const Moment& m, const Effects& effects, const UnitVisuals& visuals, EffectList& list,
                    std::vector<PaintItem>& paint);

}  // namespace vh::client
