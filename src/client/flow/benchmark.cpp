#include "client/flow/benchmark.h"

#include "sim/types/unit_type.h"
#include "client/view/messages.h"
#include "client/view/moment.h"
#include "ui/gfx/texture_budget.h"

#include <algorithm>
#include <thread>
#include <utility>

namespace vh::client {
namespace {

using Usage = std::optional<platform::ProcessUsage>;

constexpr int secondsBetweenSamples = 10;

ProcessLoad loadBetween(const Usage& before, const Usage& now, double seconds) {
    ProcessLoad load{.cpuPercent = {}, .memoryBytes = now ? now->workingSetBytes : 0};
    if (!before || !now || seconds <= 0 || now->cpuSeconds < before->cpuSeconds) return load;
    const unsigned cpus = std::max(1u, std::thread::hardware_concurrency());
    load.cpuPercent = std::min(100.0, (now->cpuSeconds - before->cpuSeconds) * 100 / seconds / cpus);
    return load;
}

}  // namespace

Benchmark::Benchmark(int loadLevel, std::string arenaName, const NetStatus& netStatus,
                     const TextureBudget& budget)
    : level(loadLevel), arena(std::move(arenaName)), status(netStatus), textures(budget) {}

Usage Benchmark::serverUsage() const {
    return status.benchServerPid != 0 ? platform::usageOf(status.benchServerPid) : std::nullopt;
}

void Benchmark::baseline(std::uint64_t nowMs) {
    lastMs = nowMs;
    lastClient = platform::usageOf(platform::ownProcess);
    lastServer = serverUsage();
}

int Benchmark::elapsedSeconds(std::uint64_t nowMs) const {
    return runStartMs == 0 ? 0 : static_cast<int>((nowMs - runStartMs) / 1000);
}

void Benchmark::step(const Moment& m, Camera& camera) {
    if (!started() || ended) return;
    if (runStartMs == 0 && m.frame.tick != 0) runStartMs = m.nowMs;
    tour(m, camera);
    if (m.frame.sequenceDone) {
        takeSample(m, runSeconds);
        ended = true;
        return;
    }
    const int reached = std::min(elapsedSeconds(m.nowMs), runSeconds - 1);
    while (static_cast<int>(taken.size()) < reached / secondsBetweenSamples)
        takeSample(m, static_cast<int>(taken.size() + 1) * secondsBetweenSamples);
}

void Benchmark::stop(const Moment& m) {
    const int second = elapsedSeconds(m.nowMs);
    if (taken.empty() || taken.back().second != second) takeSample(m, second);
    ended = true;
}

// Each turn begins with the whole map and closes in on one player's commander.
void Benchmark::tour(const Moment& m, Camera& camera) const {
    constexpr int turns = 8;
    const float seconds = runStartMs == 0 ? 0 : static_cast<float>(m.nowMs - runStartMs) / 1000;
    const float turn = std::min<float>(turns, seconds * turns / runSeconds);
    const int player = std::min(turns - 1, static_cast<int>(turn));
    const float widest = camera.minZoom(m.layout.view), closest = std::max(1.6f, 2.5f * widest);
    camera.zoom = widest + (closest - widest) * (turn - static_cast<float>(player));

    const auto commander = std::ranges::find_if(
        m.frame.liveUnits, [&](const UnitR* unit) { return unit->owner == player && unit->type->commander; });
    if (commander != m.frame.liveUnits.end()) camera.centreOn(m.drawnPoint(**commander), m.layout.view);
    camera.clampOffset(m.layout.view);
}

void Benchmark::takeSample(const Moment& m, int second) {
    const Usage client = platform::usageOf(platform::ownProcess), server = serverUsage();
    const double seconds = static_cast<double>(m.nowMs - std::exchange(lastMs, m.nowMs)) / 1000;
    int units = 0;
    for (int seat = 0; seat < std::min(m.frame.playerCount, seatCount); ++seat)
        units += std::max(0, m.frame.player(seat).unitCount);
    taken.push_back({.second = second,
                     .units = units,
                     .client = loadBetween(std::exchange(lastClient, client), client, seconds),
                     .server = loadBetween(std::exchange(lastServer, server), server, seconds),
                     .textureBytes = textures.bytes(),
                     .fps = status.smoothedFps,
                     .simSpeed = status.measuredSpeed});
}

}  // namespace vh::client
