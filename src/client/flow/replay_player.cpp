/*
 * Feeds a recorded match to the simulation thread and compares the hashes that come back with the
 * recorded ones. In each frame step lets seek run a jump forward or play queue ticks at the chosen
 * speed; both go through queueTick, within the limit that roomInQueue sets. `played` counts queued
 * ticks and so runs ahead of the simulation. Keyframes and World belong to that thread while it
 * runs, so jumpTo and nudge stop it first, and the next step starts it again.
 */
#include "client/flow/replay_player.h"

#include "base/report.h"
#include "client/flow/seating.h"
#include "client/frame/snapshots.h"
#include "client/view/control.h"
#include "sim/world/world.h"

#include <SDL_cpuinfo.h>
#include <algorithm>
#include <cinttypes>
#include <stdexcept>

namespace vh::client {

namespace {

constexpr float fastestHeard = 8;  // Faster than that, sounds are left out and animations no longer keep up.
constexpr std::int64_t snapToKeyframe = 450, longestNudge = 9000;
constexpr float noticeSeconds = 8;
constexpr const char* divergedNotice = "REPLAY DIVERGED FROM THE RECORDING";

}  // namespace

std::uint64_t ReplayPlayer::usualKeyframeBudget() {
    // SDL counts in MiB. The cast comes before the shift, because an int would overflow from 2048
    // MiB on. 8192 MiB give a budget of 2 GiB.
    return std::min(static_cast<std::uint64_t>(SDL_GetSystemRAM()) << 20 >> 2, std::uint64_t{4} << 30);
}

ReplayPlayer::ReplayPlayer(const Parts& parts, net::StoredBundles recorded,
                           std::vector<net::ReplayCheck> recordedChecks, std::uint64_t keyframeBudget)
    : driver(parts.driver),
      snapshots(parts.snapshots),
      viewer(parts.viewer),
      messages(parts.messages),
      bundles(std::move(recorded)),
      checks(std::move(recordedChecks)),
      keys(keyframeBudget) {
    keys.capture(driver.idleWorld(), 0, viewer.seats.seatIsComputer);
}

// A waiting job may hold an afterTick that writes to `keys`, so the thread has to stop before the
// members go.
ReplayPlayer::~ReplayPlayer() { driver.stopSimThread(SimDriver::Stop::Discard); }

Due ReplayPlayer::step(float dt, const Control& control) {
    if (const std::string fault = driver.fault(); !fault.empty()) throw std::runtime_error(fault);
    driver.startSimThread();
    check();
    if (!viewer.replayFrozen) viewer.replaySavedHudPlayer = hudPlayer(control, snapshots.frame(), viewer);
    if (target) seek();
    if (viewer.replayFrozen) {
        // With the target reached, the frame on hand can still be from before the jump; the epoch
        // that jumpTo has raised tells them apart.
        if (target || snapshots.frame().epoch != snapshots.epoch) return {};
        viewer.replayFrozen = false;
        return {.resetDisplay = true, .cosmetic = 0.0f, .silenced = true};
    }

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

// The simulation shall never wait for us, and a pause or another jump not long for the simulation. So there is
// room for twice as many ticks as it has begun since the last frame, and for a few after a long frame.
std::uint32_t ReplayPlayer::roomInQueue() {
    const auto waiting = static_cast<std::uint32_t>(driver.waitingJobs());
    // With 100 played, 6 waiting and 90 begun before, 94 have begun, 4 of them since the last
    // frame: 2 * 4 + 4 = 12 may wait, so 6 more fit. After a jump back the min yields 0 where the
    // subtraction would wrap.
    const std::uint32_t begun = played - std::min(played, waiting);
    const std::uint32_t sinceLast = begun - std::min(begun, std::exchange(begunBefore, begun));
    return std::max(2 * sinceLast + 4, waiting) - waiting;
}

void ReplayPlayer::seek() {
    for (std::uint32_t left = roomInQueue(); left > 0 && played < *target; --left)
        queueTick(SimJob::Kind::Unseen);
    if (played < *target) return;
    target.reset();
    owedSeconds = 0;
    driver.queue({.bundle = {}, .viewerFacts = viewer.facts(), .kind = SimJob::Kind::Plan});
}

void ReplayPlayer::play(float dt) {
    const float speed = viewer.speedMult();
    // With ticks of 1/30 s, a frame of 0.1 s at speed 4 owes 0.4 s. If only 4 ticks fit, 0.27 s
    // stay owed; the next frame raises that to 0.67 s, and after 4 more ticks 0.53 s are cut to
    // 0.4 s.
    owedSeconds += dt * speed;
    const std::uint32_t most = std::min(roomInQueue(), length() - played);
    std::uint32_t ticks = 0;
    for (; ticks < most && owedSeconds >= tickSeconds; ++ticks) {
        queueTick(SimJob::Kind::Tick);
        owedSeconds -= tickSeconds;
    }
    // A machine that is too slow plays slower; it does not run up a debt.
    owedSeconds = std::min(owedSeconds, std::max(tickSeconds, dt * speed));
    measure(dt, ticks);
}

void ReplayPlayer::measure(float dt, std::uint32_t ticks) {
    measuredSeconds += dt;
    measuredTicks += ticks;
    if (measuredSeconds < 0.5f) return;
    measured = static_cast<float>(std::exchange(measuredTicks, 0)) * tickSeconds /
               std::exchange(measuredSeconds, 0.0f);
}

void ReplayPlayer::queueTick(SimJob::Kind kind) {
    SimJob job{.bundle = bundles[played],
               .tick = played,
               .viewerFacts = viewer.facts(),
               .wantHash = !hasDiverged && checkOf(played),
               .kind = kind};
    for (const net::Event& event : job.bundle.events) noteEvent(event, played, viewer, messages);
    // Counted up first, so keyframe N is the World after N ticks, and bundle N comes next. The
    // seats are copied now, with this bundle's events noted, because `viewer` may have moved on
    // when the job runs.
    if (++played % ticksBetweenKeyframes == 0)
        job.afterTick = [this, tick = played, computers = viewer.seats.seatIsComputer](const auto& world) {
            keys.capture(world, tick, computers);
        };
    driver.queue(std::move(job));
}

// A binary search: the checks must be sorted by tick.
const net::ReplayCheck* ReplayPlayer::checkOf(std::uint32_t tick) const {
    const auto recorded = std::ranges::lower_bound(checks, tick, {}, &net::ReplayCheck::tick);
    return recorded != checks.end() && recorded->tick == tick ? &*recorded : nullptr;
}

void ReplayPlayer::check() {
    driver.takeHashes(hashes);
    for (const HashJob& replayed : hashes) {
        // queueTick asks for a hash only where a check exists, so this pointer is not null.
        const std::uint64_t recorded = checkOf(replayed.tick)->stateHash;
        if (hasDiverged || replayed.stateHash == recorded) continue;
        hasDiverged = true;
        logLine("replay: DIVERGED at tick %u -- recorded %016" PRIx64 ", replayed %016" PRIx64, replayed.tick,
                recorded, replayed.stateHash);
        messages.postNotice(divergedNotice, noticeSeconds);
    }
}

void ReplayPlayer::restore(const Keyframes::Keyframe& key) {
    sim::World& world = driver.idleWorld();
    try {
        world.restoreFrom(*key.world);
    } catch (const std::bad_alloc&) {
        logLine("replay: out of memory restoring tick %u", key.tick);
        messages.postNotice("NOT ENOUGH MEMORY TO REWIND", noticeSeconds);
        // This is not cleared again: step plays no further, and jumpTo returns early. The target
        // moves to `played`, so the jump ends here.
        outOfMemory = true;
        target = played;
        return;
    }
    played = key.tick;
    // Takeovers after the keyframe are undone here; queueTick notes them again when it reaches
    // their ticks.
    viewer.seats.seatIsComputer = key.seatIsComputer;
    if (const std::uint64_t restored = world.stateHash(); restored != key.stateHash) {
        logLine("replay: DIVERGED restoring tick %u -- kept %016" PRIx64 ", restored %016" PRIx64, key.tick,
                key.stateHash, restored);
        messages.postNotice(divergedNotice, noticeSeconds);
    }
}

void ReplayPlayer::jumpTo(std::uint64_t tick) {
    driver.stopSimThread(SimDriver::Stop::Drain);
    const auto goal = static_cast<std::uint32_t>(std::min<std::uint64_t>(tick, length()));
    const Keyframes::Keyframe* const key = keys.bestFor(goal);
    if (outOfMemory || !key) return;
    viewer.replayFrozen = true;
    ++snapshots.epoch;
    // Set before restore, which overwrites it when memory runs out. From 1000 to 5000, a keyframe
    // at 4500 is restored, while with one at 900 the jump simply runs on from 1000.
    target = goal;
    if (goal < played || played < key->tick) restore(*key);
}

void ReplayPlayer::nudge(std::int64_t ticks) {
    driver.stopSimThread(SimDriver::Stop::Drain);
    const std::int64_t from = target.value_or(played);
    const std::int64_t wanted = std::clamp<std::int64_t>(from + ticks, 0, length());
    // With 1000 played and a target of 9500, a nudge by 900 ends at 10000, not 10400. Back from
    // 5000 by 900, a keyframe at 4500 is 400 away from the wanted 4100 and becomes the goal;
    // without one within 450 ticks it stays 4100.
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
    // A contest needs a loser: a player of another team who has spawned units.
    return std::ranges::any_of(frame.players, [&](const FramePlayer& player) {
        return player.unitsSpawned > 0 && player.team != frame.winningTeam;
    });
}

}  // namespace vh::client
