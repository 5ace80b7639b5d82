#pragma once

#include "client/visuals/effect_records.h"
#include "client/visuals/fx_random.h"

#include <map>
#include <unordered_map>
#include <vector>

namespace vh::client {

class GameArt;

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

}  // namespace vh::client
