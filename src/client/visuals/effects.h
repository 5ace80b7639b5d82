#pragma once

#include "client/visuals/effect_records.h"
#include "client/visuals/fx_random.h"

#include <map>
#include <string_view>
#include <unordered_map>
#include <vector>

namespace vh::client {

class GameArt;
struct Moment;

// Everything of a match that is only for the eye and belongs to no unit's body. The lists are in the order in
// which their records began. Hits (impacts.h), scripts (debris.h, wakes.h), fires (smoke.h) and builders
// (nano_spray.h) add to them.
struct Effects {
    std::vector<BeamFx> beams;
    std::vector<EffectRun> effectRuns;
    std::vector<LightFlash> lightFlashes;
    std::vector<RingFx> rings;
    std::vector<DetachedPiece> detachedPieces;
    std::vector<NanoDot> nanoDots;
    std::map<std::int32_t, std::vector<SmokeSprite>> unitSmoke;               // by unit id
    std::map<std::int32_t, std::vector<SmokeSprite>> featureSmoke;            // by feature id
    std::map<std::int32_t, std::vector<RetailPointParticle>> pointParticles;  // by unit id
    // The tick until which the radar blip of a unit that was hit blinks, by unit id.
    std::unordered_map<std::int32_t, std::uint32_t> hitMarks;
    ScreenShake shake;
    float fxClock = 0;  // seconds of game time that have been shown
    FxRandom fxRand;
    std::uint32_t lastSmokeTick = 0;

    // Ends everything, as a jump in a replay does. The clock goes on.
    void clear();
};

// What all that starts or moves an effect works with. Like the Moment in it, it is never stored.
struct FxContext {
    const Moment& m;
    GameArt& art;
    Effects& effects;
};

// Plays an animation once at a point, from that tick on. An animation that the data set lacks shows nothing.
void spawnRetailEffect(const FxContext& fx, std::string_view name, const sim::Point3& point,
                       std::uint32_t tick);
// Plays an animation once and adds a flash, which shows also when the data set lacks the animation.
void spawnExplosion(const FxContext& fx, std::string_view name, const sim::Point3& point, FlashSize size,
                    std::uint32_t tick);
// Adds a circle of 6 to 48 sprites. An animation that the data set lacks shows nothing.
void spawnRing(const FxContext& fx, std::string_view name, RingFx ring);
// Brings all that counts in ticks up to the presented frame, lets `dt` seconds of game time pass for the
// rest, and drops what is over.
void updateEffects(const FxContext& fx, float dt);

// Effects move by 32-bit sums that wrap: a map without gravity must not make them undefined.
sim::Point3 movedBy(const sim::Point3& point, const sim::Point3& way);

}  // namespace vh::client
