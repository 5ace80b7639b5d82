/*
 * Sorts incoming packets by sender and mixes one frame from each talker who has one ready. Each
 * voice is bounded and scaled by its player's volume as it is added; the sum is then scaled by the
 * output volume and limited. Calls to expire free the places of silent talkers.
 */
#include "media/voice/receiver.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vh::voice {
namespace {

constexpr std::uint64_t forgetAfterMs = 10'000, shownForMs = 300;
constexpr float knee = 0.9F, headroom = 1 - knee;

bool isPlayer(int slot) { return slot >= 0 && slot < playerSlots; }
float gainOf(int percent) { return std::clamp(percent, 0, 100) / 100.0F; }

}  // namespace

void mixTalker(Samples& mix, const Samples& frame, int percent) {
    const float gain = gainOf(percent);
    for (std::size_t i = 0; i < frameSamples; ++i) {
        const float size = std::abs(frame[i]);
        // A sample of -3 becomes -1, while infinity and NaN become 0, as one NaN would spoil the
        // whole sum.
        const float bounded = size <= 1 ? frame[i] : std::isfinite(size) ? std::copysign(1.0F, frame[i]) : 0;
        mix[i] += bounded * gain;
    }
}

void finishMix(Samples& mix, int percent) {
    const float gain = gainOf(percent);
    for (float& sample : mix) {
        sample *= gain;
        // At 1.2 the excess is 0.3, three times the headroom, and the result is about 0.9995. The
        // curve leaves the knee with slope 1, so there is no audible corner.
        if (const float excess = std::abs(sample) - knee; excess > 0)
            sample = std::copysign(knee + headroom * std::tanh(excess / headroom), sample);
    }
}

void Receiver::push(Incoming packet, std::uint64_t nowMs) {
    // When full, newcomers are dropped, but known talkers are still heard.
    if (talkers.size() == mostTalkers && !talkers.contains(packet.from)) return;
    Talker& talker = talkers[packet.from];
    talker.take(std::move(packet), nowMs);
}

bool Receiver::mixFrame(Samples& mix, int outVolume) {
    mix.fill(0);
    bool heard = false;
    Samples frame;
    for (auto& [from, talker] : talkers) {
        if (!talker.nextFrame(frame, stats)) continue;
        mixTalker(mix, frame, playerVolume(talker.slot));
        heard = true;
    }
    if (heard) finishMix(mix, outVolume);
    return heard;
}

void Receiver::expire(std::uint64_t nowMs) {
    std::erase_if(talkers,
                  [&](const auto& entry) { return nowMs - entry.second.lastHeardMs > forgetAfterMs; });
}

void Receiver::setPlayerVolume(int slot, int percent) {
    // Other slots are ignored here, which keeps the index in range.
    if (isPlayer(slot)) volumes[slot] = std::clamp(percent, 0, 100);
}

int Receiver::playerVolume(int slot) const { return isPlayer(slot) ? volumes[slot] : 100; }

std::vector<Speaker> Receiver::speaking(std::uint64_t nowMs) const {
    std::vector<Speaker> speakers;
    for (const auto& [from, talker] : talkers)
        if (talker.playing() || nowMs - talker.lastHeardMs < shownForMs)
            speakers.push_back({from, talker.slot, talker.name});
    return speakers;
}

}  // namespace vh::voice
