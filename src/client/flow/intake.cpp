/*
 * Decides how many ticks to play in each frame, so that a small reserve of buffered ticks hides an
 * uneven line, and measures the speed that comes of it. Each frame ticksDue() has delayFor() work
 * out the reserve wanted, then plays a little faster or slower than the game speed to get there.
 * SpeedMeter works apart from this, on the count of ticks played.
 */
#include "client/flow/intake.h"

#include "client/frame/world_point.h"

#include <algorithm>
#include <cmath>
#include <utility>

namespace vh::client {

namespace {

constexpr int mostTicksInAFrame = 512, burstBacklog = 60;

// The cap keeps the conversion to int within range.
int wholeUp(float value) { return static_cast<int>(std::ceil(std::min(value, 1e6f))); }

// How many ticks we may keep in hand before the server holds the game for us: the lead that it allows on a
// line like ours, less what is on the wire, in the simulation's queue and not yet reported.
int leadToSpare(float rttMs, float ticksPerMs) {
    constexpr int unmeasured = 16, queued = 3;
    if (rttMs <= 0) return unmeasured - queued;
    const int onTheWire = wholeUp(std::round(std::min(rttMs, 60000.0f)) * ticksPerMs);
    // With 6 ticks on the wire this is 32 - 4 - 6 - 3 = 19. From 50 on the cap of 120 holds and
    // the lead shrinks, in the end below zero; delayFor() then raises it to 2.
    return std::min(2 * onTheWire + 20, 120) - 4 - onTheWire - queued;
}

}  // namespace

float speedMultiple(std::uint8_t gameSpeed) {
    return gameSpeed > 110 ? 1000 : static_cast<float>(std::max<int>(gameSpeed, 1)) / 10;
}

int Intake::delayFor(const Line& line) const {
    const float multiple = speedMultiple(line.gameSpeed), ticksPerMs = ticksPerSecond * multiple / 1000;
    const float ticksPerFrame = frameMsAverage * ticksPerMs;
    // A frame longer than a tick uses up several at once, so the reserve must cover them. If
    // jitter asks for 3 ticks and a round trip of 120 ms for 2, the delay is 5, unless a limit
    // below is lower.
    const int needed = std::max({wholeUp(line.jitterMs * ticksPerMs), wholeUp(line.rttMs / 60),
                                 ticksPerFrame > 1 ? wholeUp(ticksPerFrame) : 0});
    return std::min({std::max(leadToSpare(line.rttMs, ticksPerMs), 2),
                     std::max(16, static_cast<int>(16 * multiple)), needed + 2});
}

std::optional<int> Intake::ticksDue(const Line& line, Pace pace, std::uint64_t nowMs) {
    const std::uint64_t before = std::exchange(lastMs, nowMs);
    // The first call has no frame to measure, and a stall counts as 250 ms at most.
    const auto frameMs = static_cast<float>(before ? std::min<std::uint64_t>(nowMs - before, 250) : 0);
    if (before) frameMsAverage += (frameMs - frameMsAverage) * 0.1f;
    wanted = delayFor(line);

    const int surplus = static_cast<int>(line.buffered) - wanted;
    // Once the reserve has been full, play goes on even when it runs low.
    primed = primed || surplus >= 0;
    if (!primed) return std::nullopt;

    // A surplus of 3 plays at 1.18 times the speed; five ticks either way reach the limits.
    const float haste = std::clamp(1 + 0.06f * static_cast<float>(surplus), 0.7f, 1.3f);
    const float owed = haste * ticksPerSecond * speedMultiple(line.gameSpeed) * frameMs / 1000 + carry;
    // Only the fraction is carried over: whole ticks withheld by Hold or by the cap are not owed
    // later.
    carry = owed - std::trunc(owed);
    if (pace == Pace::Hold) return 0;
    if (pace == Pace::Burst && surplus > burstBacklog) return mostTicksInAFrame;
    return std::min(static_cast<int>(owed), mostTicksInAFrame);
}

float SpeedMeter::update(std::uint32_t played, float promised, std::uint64_t nowMs) {
    // A start time of 0 means no window is open; the next call with ticks opens one.
    if (played == 0) return windowMs = 0, measured;
    if (windowMs != 0 && nowMs - windowMs < 500) return measured;

    // A new promised speed is taken over at once instead of being approached slowly.
    if (std::exchange(target, promised) != promised) measured = promised;
    if (windowMs != 0) {
        const float seen = static_cast<float>(played - windowPlayed) * 1000 /
                           static_cast<float>(nowMs - windowMs) / ticksPerSecond;
        // Catching up does not count as more than promised. From 1.0, a window at 0.8 gives 0.95.
        measured += (std::min(seen, promised) - measured) * 0.25f;
    }
    windowMs = nowMs;
    windowPlayed = played;
    return measured;
}

}  // namespace vh::client
