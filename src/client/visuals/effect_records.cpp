/*
 * Works out how long an animation pass lasts, where a spray dot is and whether a new shake
 * replaces the old.
 */
#include "client/visuals/effect_records.h"

#include "client/art/effect_art.h"

#include <algorithm>

namespace vh::client {

float EffectRun::passSeconds() const {
    constexpr float framesASecond = 20;
    return duration > 0 ? duration : static_cast<float>(anim->frames.size()) / framesASecond;
}

std::array<float, 3> NanoDot::at(std::uint32_t tick) const {
    // A tick before the spawn gives a negative difference, so the dot waits at its start.
    const auto ticks = static_cast<float>(std::clamp(static_cast<std::int32_t>(tick - spawnTick), 0, life));
    return {pos[0] + vel[0] * ticks, pos[1] + vel[1] * ticks, pos[2] + vel[2] * ticks};
}

void ScreenShake::trigger(float newMagnitude, float seconds) {
    // Compares magnitude times seconds: 4 for 2 seconds replaces 2 with 3 seconds left.
    if (newMagnitude <= 0 || seconds <= 0 || newMagnitude * seconds < magnitude * timeLeft) return;
    *this = {newMagnitude, seconds, seconds};
}

}  // namespace vh::client
