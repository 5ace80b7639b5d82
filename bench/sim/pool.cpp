/*
 * Times what it costs to hand out 64 jobs that do nothing, once in quick succession and once after
 * a pause.
 */
#include "sim/core/sim_pool.h"

#include <benchmark/benchmark.h>
#include <chrono>

using vh::sim::SimPool;

namespace {

void emptyJobs(SimPool& pool) {
    pool.run(
        64, [](void*, std::uint64_t, std::uint32_t) {}, nullptr);
}

void poolAwake(benchmark::State& state) {
    SimPool pool(3);
    for (auto _ : state) emptyJobs(pool);
}
BENCHMARK(poolAwake)->Unit(benchmark::kMicrosecond)->UseRealTime();

// The first set of a tick finds the workers asleep, but not the thread that ticks.
void poolAsleep(benchmark::State& state) {
    SimPool pool(3);
    for (auto _ : state) {
        // Spins for a millisecond instead of sleeping, so this thread stays awake. When the spin
        // ends, start holds the present moment, and the pause is not part of the measured time.
        auto start = std::chrono::steady_clock::now();
        const auto asleep = start + std::chrono::milliseconds(1);
        while (start < asleep) start = std::chrono::steady_clock::now();
        emptyJobs(pool);
        state.SetIterationTime(
            std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
}
BENCHMARK(poolAsleep)->Unit(benchmark::kMicrosecond)->UseManualTime()->Iterations(500);

}  // namespace

BENCHMARK_MAIN();
