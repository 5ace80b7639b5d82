/*
 * Measures two costs of the wire format: reading a long log of tick bundles, and packing one click
 * that commands a very large group. Both take their commands from moves() and prepare them before
 * the timed loop.
 */
#include "net/wire/bundle.h"
#include "net/wire/click.h"

#include <benchmark/benchmark.h>

namespace {

using namespace vh::net;

// Commands that differ only in their unit, which counts up from 0.
std::vector<Command> moves(std::int32_t count) {
    std::vector<Command> commands(static_cast<std::size_t>(count));
    for (std::int32_t i = 0; i < count; ++i) commands[static_cast<std::size_t>(i)].unit = i;
    return commands;
}

// What a late joiner decodes: an hour of a lively match, 10 MB in 108,000 ticks.
void decodeAnHour(benchmark::State& state) {
    Writer log;
    const std::vector<Command> commands = moves(3);
    // Eight ticks in ten carry the three commands, 259,200 in all; the others are empty bundles.
    for (std::uint32_t tick = 0; tick < 108000; ++tick)
        putBundle(log, tick, tick % 10 < 8 ? commands : std::vector<Command>(), {});
    for (auto _ : state) {
        // Reader and tick start anew in each pass, so that the whole log is decoded again from
        // tick 0.
        Reader reader(log.payload);
        std::uint32_t tick = 0;
        while (reader.left() != 0) {
            Bundle bundle;
            if (!getBundle(reader, tick, bundle, false)) return state.SkipWithError("damaged log");
            benchmark::DoNotOptimize(bundle);
        }
    }
    state.SetBytesProcessed(static_cast<std::int64_t>(log.payload.size()) * state.iterations());
}
BENCHMARK(decodeAnHour)->Unit(benchmark::kMillisecond);

void packClickOf20000Units(benchmark::State& state) {
    const std::vector<Command> commands = moves(20000);
    for (auto _ : state) {
        // Starts at 1 in each pass, so that the passes pack the same input.
        std::uint32_t counter = 1;
        benchmark::DoNotOptimize(packClick(commands, {}, counter));
    }
}
BENCHMARK(packClickOf20000Units)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
