/*
 * Runs a timed measurement over a match in progress: it moves the camera along a fixed tour and
 * collects load, speed and memory figures on the way. baseline() has to come first, as step() does
 * nothing until the load meter has been read once. The clock starts later, with the first frame
 * whose tick is not 0, and both the tour and the sample times follow it. A run ends when the frame
 * says that its sequence is done, or by stop().
 */
#include "client/flow/benchmark.h"

#include "client/view/messages.h"
#include "client/view/moment.h"
#include "sim/types/unit_type.h"
#include "ui/gfx/texture_budget.h"

#include <algorithm>
#include <utility>

namespace vh::client {
namespace {

constexpr int secondsBetweenSamples = 10;

}  // namespace

Benchmark::Benchmark(int loadLevel, std::string arenaName, const NetStatus& netStatus,
                     const TextureBudget& budget)
    : level(loadLevel), arena(std::move(arenaName)), status(netStatus), textures(budget) {}

void Benchmark::baseline(std::uint64_t nowMs) { load.read(nowMs, status.benchServerPid); }

int Benchmark::elapsedSeconds(std::uint64_t nowMs) const {
    return runStartMs == 0 ? 0 : static_cast<int>((nowMs - runStartMs) / 1000);
}

void Benchmark::step(const Moment& m, Camera& camera) {
    if (!started() || ended) return;
    if (runStartMs == 0 && m.frame.tick != 0) runStartMs = m.nowMs;
    tour(m, camera);
    gpuLoad.poll(m.nowMs);
    // The last sample is taken here and labelled 60, whatever the clock says.
    if (m.frame.sequenceDone) {
        takeSample(m, runSeconds);
        ended = true;
        return;
    }
    // Held at 59, so that the loop below stops after the sample for second 50 and leaves the last
    // to the end of the sequence. A long frame is made up for: going from second 9 to 31 takes the
    // samples 10, 20 and 30 at once.
    const int reached = std::min(elapsedSeconds(m.nowMs), runSeconds - 1);
    while (static_cast<int>(taken.size()) < reached / secondsBetweenSamples)
        takeSample(m, static_cast<int>(taken.size() + 1) * secondsBetweenSamples);
}

void Benchmark::stop(const Moment& m) {
    const int second = elapsedSeconds(m.nowMs);
    // A sample already taken in this second serves as the last one.
    if (taken.empty() || taken.back().second != second) takeSample(m, second);
    ended = true;
}

// Each turn begins with the whole map and closes in on one player's commander.
void Benchmark::tour(const Moment& m, Camera& camera) const {
    constexpr int turns = 8;
    const float seconds = runStartMs == 0 ? 0 : static_cast<float>(m.nowMs - runStartMs) / 1000;
    // Each turn lasts 7.5 seconds. At second 20 this is 2.67: player 2, with two thirds of the
    // zoom done. At the very end it is 8, and the picture stays close on player 7.
    const float turn = std::min<float>(turns, seconds * turns / runSeconds);
    const int player = std::min(turns - 1, static_cast<int>(turn));
    const float widest = camera.minZoom(m.layout.view), closest = std::max(1.6f, 2.5f * widest);
    camera.zoom = widest + (closest - widest) * (turn - static_cast<float>(player));

    const auto commander = std::ranges::find_if(
        m.frame.liveUnits, [&](const UnitR* unit) { return unit->owner == player && unit->type->commander; });
    // Without a living commander the camera stays where it was and only the zoom goes on.
    if (commander != m.frame.liveUnits.end()) camera.centreOn(m.drawnPoint(**commander), m.layout.view);
    camera.clampOffset(m.layout.view);
}

void Benchmark::takeSample(const Moment& m, int second) {
    // Has to come before the sample is built, which copies what this read has found.
    load.read(m.nowMs, status.benchServerPid);
    sampledWindow = m.layout.window;
    int units = 0;
    for (int seat = 0; seat < std::min(m.frame.playerCount, seatCount); ++seat)
        units += std::max(0, m.frame.player(seat).unitCount);
    taken.push_back({.second = second,
                     .units = units,
                     .client = load.client,
                     .server = load.server,
                     .gpu = gpuLoad.poll(m.nowMs),
                     .textureBytes = textures.bytes(),
                     .fps = status.smoothedFps,
                     .simSpeed = status.measuredSpeed});
}

}  // namespace vh::client
