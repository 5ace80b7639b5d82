/*
 * Cuts captured samples into whole frames, applies the gain, measures the level and sends the
 * frames as spurts. With voice activation, `pump` lets a loud frame open the gate, sends the quiet
 * frames kept from just before it, and stays open across short pauses. `send` and `endSpurt` share
 * `inSpurt`, so that only an open spurt gets an end marker.
 */
#include "media/voice/transmitter.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vh::voice {
namespace {

constexpr std::size_t backlogFrames = 10, preRollFrames = 2;
constexpr int holdFrames = 20;
constexpr float levelDecay = 0.85F;

// Returns the largest magnitude in the frame.
float amplify(const float* samples, float gain, Samples& frame) {
    float peak = 0;
    for (float& sample : frame) {
        sample = std::clamp(*samples++ * gain, -1.0F, 1.0F);
        peak = std::max(peak, std::abs(sample));
    }
    return peak;
}

}  // namespace

void Transmitter::pump(const Config& config, bool talk, const OnFrame& onFrame) {
    dropStaleFrames();
    if (!config.activation || !talk) {
        hold = 0;
        preRoll.clear();
    }
    std::size_t taken = 0;
    for (Samples frame; backlog.size() - taken >= frameSamples; taken += frameSamples) {
        const float peak = amplify(&backlog[taken], config.micGain / 100.0F, frame);
        // The meter jumps to a new peak at once but sinks by at most 15% a frame.
        meter = std::max(meter * levelDecay, peak);
        if (!talk || !onFrame) continue;
        if (config.activation && !holdsOpen(peak >= config.activationLevel / 100.0F)) {
            endSpurt(onFrame);
            keepForNextSpurt(frame);
            continue;
        }
        for (const Samples& early : preRoll) send(early, onFrame);
        preRoll.clear();
        send(frame, onFrame);
    }
    backlog.erase(backlog.begin(), backlog.begin() + taken);
    if (!talk) endSpurt(onFrame);
}

void Transmitter::fadeLevel() { meter *= levelDecay; }

void Transmitter::abort() {
    inSpurt = false;
    hold = 0;
    preRoll.clear();
}

// After a stall, the others are better served by a gap than by a burst of old words.
void Transmitter::dropStaleFrames() {
    // Taking the maximum first keeps the unsigned subtraction from wrapping: 13 waiting frames
    // give 3 stale ones, 4 give none.
    const std::size_t stale = std::max(backlog.size() / frameSamples, backlogFrames) - backlogFrames;
    backlog.erase(backlog.begin(), backlog.begin() + stale * frameSamples);
}

bool Transmitter::holdsOpen(bool loud) {
    // After a loud frame 19 quiet ones still pass, and the 20th closes the gate.
    hold = loud ? holdFrames : std::max(0, hold - 1);
    return hold > 0;
}

void Transmitter::keepForNextSpurt(const Samples& frame) {
    if (preRoll.size() == preRollFrames) preRoll.erase(preRoll.begin());
    preRoll.push_back(frame);
}

void Transmitter::send(const Samples& frame, const OnFrame& onFrame) {
    if (!inSpurt) encoder.reset();
    Bytes packet = encoder.encode(frame);
    // Leaving before `inSpurt` and `nextSeq` change lets the next packet still carry `talkStart`,
    // with no number skipped.
    if (packet.empty()) return;
    const std::uint8_t kind = std::exchange(inSpurt, true) ? 0 : talkStart;
    onFrame({nextSeq++, kind, std::move(packet)});
    ++stats.framesSent;
}

void Transmitter::endSpurt(const OnFrame& onFrame) {
    if (std::exchange(inSpurt, false) && onFrame) onFrame({nextSeq++, talkEnd});
}

}  // namespace vh::voice
