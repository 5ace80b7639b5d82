#include "client/flow/replay_player.h"

#include "base/report.h"
#include "client/driver/sim_driver.h"
#include "client/flow/seating.h"
#include "client/frame/snapshots.h"
#include "client/view/control.h"
#include "platform/wall_clock.h"
#include "sim/world/world.h"

#include <SDL_cpuinfo.h>
#include <algorithm>
#include <cinttypes>

namespace vh::client {

namespace {

constexpr float fastestHeard = 8;  // Faster than that, sounds are left out and animations no longer keep up.
constexpr std::uint64_t frameBudgetMs = 14, hurriedFrameBudgetMs = 40;
constexpr std::int64_t snapToKeyframe = 450, longestNudge = 9000;
constexpr float noticeSeconds = 8;
constexpr const char* divergedNotice = "REPLAY DIVERGED FROM THE RECORDING";

}  // namespace

std::uint64_t ReplayPlayer::usualKeyframeBudget() {
    return std::min(static_cast<std::uint64_t>(SDL_GetSystemRAM()) << 20 >> 2, std::uint64_t{4} << 30);
}

ReplayPlayer::ReplayPlayer(const Parts& parts, net::StoredBundles recorded,
                           std::vector<net::ReplayCheck> recordedChecks, std::uint64_t keyframeBudget)
    : driver(parts.driver),
      snapshots(parts.snapshots),
      viewer(parts.viewer),
      messages(parts.messages),
      clock(parts.clock),
      bundles(std::move(recorded)),
      checks(std::move(recordedChecks)),
      keys(keyframeBudget) {
    keys.capture(driver.idleWorld(), 0, viewer.seats.seatIsComputer);
}

Due ReplayPlayer::step(float dt, const Control& control) {
    if (!viewer.replayFrozen) viewer.replaySavedHudPlayer = hudPlayer(control, snapshots.frame(), viewer);
    if (target) {
        seek();
        return {};
    }
    // The jump's last tick was captured in the frame before, and is on the screen now.
    if (std::exchange(viewer.replayFrozen, false))
        return {.resetDisplay = true, .cosmetic = 0.0f, .silenced = true};

    if (viewer.paused || outOfMemory || played >= length()) {
        measured = measuredSeconds = 0;
        measuredTicks = 0;
    } else {
        play(dt);
    }
    messages.status.measuredSpeed = measured;
    return {.cosmetic = viewer.paused ? 0 : dt * viewer.animSpeed(),
            .silenced = viewer.speedMult() > fastestHeard};
}

void ReplayPlayer::seek() {
    const std::uint64_t until = clock.ms() + hurriedFrameBudgetMs;
    while (played < *target) {
        tickOnce(Shown::No);
        if (played < *target && clock.ms() >= until) return;
    }
    target.reset();
    owedSeconds = 0;
    ++snapshots.epoch;
    snapshots.events.clear();
    driver.captureFrame(viewer.facts());
}

void ReplayPlayer::play(float dt) {
    const float speed = viewer.speedMult();
    const std::uint64_t until = clock.ms() + (speed > fastestHeard ? hurriedFrameBudgetMs : frameBudgetMs);
    owedSeconds += dt * speed;
    int ticks = 0;
    for (; played < length() && owedSeconds >= tickSeconds && (ticks == 0 || clock.ms() < until); ++ticks) {
        tickOnce(Shown::Yes);
        owedSeconds -= tickSeconds;
    }
    // A machine that is too slow plays slower; it does not run up a debt.
    owedSeconds = std::min(owedSeconds, std::max(tickSeconds, dt * speed));
    if (ticks > 0) driver.captureFrame(viewer.facts());
    measure(dt, ticks);
}

void ReplayPlayer::measure(float dt, int ticks) {
    measuredSeconds += dt;
    measuredTicks += ticks;
    if (measuredSeconds < 0.5f) return;
    measured = static_cast<float>(std::exchange(measuredTicks, 0)) * tickSeconds /
               std::exchange(measuredSeconds, 0.0f);
}

void ReplayPlayer::tickOnce(Shown shown) {
    const net::Bundle bundle = bundles[played];
    for (const net::Event& event : bundle.events) noteEvent(event, played, viewer, messages);
    if (shown == Shown::Yes) {
        driver.tick(bundle, viewer.facts());
    } else {
        driver.skipTick(bundle);
    }
    check();
    if (++played % ticksBetweenKeyframes == 0)
        keys.capture(driver.idleWorld(), played, viewer.seats.seatIsComputer);
}

void ReplayPlayer::check() {
    const auto recorded = std::ranges::lower_bound(checks, played, {}, &net::ReplayCheck::tick);
    if (hasDiverged || recorded == checks.end() || recorded->tick != played) return;
    const std::uint64_t replayed = driver.idleWorld().stateHash();
    if (replayed == recorded->stateHash) return;
    hasDiverged = true;
    logLine("replay: DIVERGED at tick %u -- recorded %016" PRIx64 ", replayed %016" PRIx64, played,
            recorded->stateHash, replayed);
    messages.postNotice(divergedNotice, noticeSeconds);
}

void ReplayPlayer::restore(const Keyframes::Keyframe& key) {
    sim::World& world = driver.idleWorld();
    try {
        world.restoreFrom(*key.world);
    } catch (const std::bad_alloc&) {
        logLine("replay: out of memory restoring tick %u", key.tick);
        messages.postNotice("NOT ENOUGH MEMORY TO REWIND", noticeSeconds);
        outOfMemory = true;
        target = played;
        return;
    }
    played = key.tick;
    viewer.seats.seatIsComputer = key.seatIsComputer;
    if (const std::uint64_t restored = world.stateHash(); restored != key.stateHash) {
        logLine("replay: DIVERGED restoring tick %u -- kept %016" PRIx64 ", restored %016" PRIx64, key.tick,
                key.stateHash, restored);
        messages.postNotice(divergedNotice, noticeSeconds);
    }
}

void ReplayPlayer::jumpTo(std::uint64_t tick) {
    const auto goal = static_cast<std::uint32_t>(std::min<std::uint64_t>(tick, length()));
    const Keyframes::Keyframe* const key = keys.bestFor(goal);
    if (outOfMemory || !key) return;
    viewer.replayFrozen = true;
    target = goal;
    if (goal < played || played < key->tick) restore(*key);
}

void ReplayPlayer::nudge(std::int64_t ticks) {
    const std::int64_t from = target.value_or(played);
    const std::int64_t wanted = std::clamp<std::int64_t>(from + ticks, 0, length());
    std::int64_t goal = wanted;
    if (ticks > 0) {
        goal = std::max(std::min(played + longestNudge, wanted), from);
    } else if (ticks < 0) {
        std::int64_t nearest = snapToKeyframe + 1;
        for (const std::int64_t key : keys.ticks())
            if (key < from && std::abs(key - wanted) < nearest) nearest = std::abs(key - wanted), goal = key;
    }
    jumpTo(static_cast<std::uint64_t>(goal));
}

void ReplayPlayer::togglePause() {
    viewer.paused = !viewer.paused;
    if (viewer.paused && target) target = played;
}

void ReplayPlayer::changeSpeed(int levels) {
    viewer.replaySpeedLevel = std::clamp<int>(viewer.replaySpeedLevel + levels, 0, replaySpeeds.size() - 1);
}

bool ReplayPlayer::replayResult() const {
    const Frame& frame = snapshots.frame();
    if (!viewer.missionSpec.empty() || bundles.empty() || target || frame.tick < length() ||
        frame.winningTeam < 0)
        return false;
    return std::ranges::any_of(frame.players, [&](const FramePlayer& player) {
        return player.unitsSpawned > 0 && player.team != frame.winningTeam;
    });
}

}  // namespace vh::client
