/*
 * Times how long the driver takes to capture one frame of a battle between 5,000 units, and counts
 * how often that asks the heap. The battle is set up and run for 30 ticks first. Then each round
 * plays a tick with the timer paused and measures only the capture that follows.
 */
#include "bench/client/allocations.h"
#include "sim/world/world.h"
#include "tests/support/client/captured_match.h"

#include <benchmark/benchmark.h>

namespace vh::client {
namespace {

// Two armies of 2,500 that meet along their whole front, in the fog, with 100 radars behind the viewer's.
void addBattle(test::CapturedMatch& match) {
    for (int row = 0; row < 98; ++row)
        for (int column = 0; column < 50; ++column) {
            // Columns 0 to 24 are one side, 25 to 49 the other, and odd rows go to its second
            // player. Column 30 in row 1 belongs to owner 1 + 2 = 3.
            const int side = column / 25, owner = side + row % 2 * 2;
            match.add(side == 0 ? "tartnk" : "scrtnk", static_cast<float>(600 + column * 40 + side * 150),
                      static_cast<float>(200 + row * 40), owner);
        }
    for (int radar = 0; radar < 100; ++radar) match.add("tarrad", 400, static_cast<float>(200 + radar * 40));
}

void captureOf5000(benchmark::State& state) {
    sim::MatchConfig config = test::matchOf(4);
    config.slots[2].team = 0;
    config.slots[3].team = 1;
    test::CapturedMatch match("broadlevels", config);
    addBattle(match);
    for (int warm = 0; warm < 30; ++warm) match.run(1);
    double allocating = 0, allocated = 0;
    for (auto _ : state) {
        state.PauseTiming();
        // Shows the newest frame and takes its due events, as a running client would, so they do
        // not pile up between captures.
        match.snapshots.presentNewest(match.clock.ns());
        match.snapshots.events.takeDue(match.frame().tick);
        match.driver.skipTick({});
        state.ResumeTiming();
        const std::uint64_t before = allocations;
        match.driver.captureFrame(match.viewer.facts());
        allocating += allocations != before;
        allocated += static_cast<double>(allocations - before);
    }
    state.counters["ticks_allocating"] = allocating;
    state.counters["allocations"] = allocated;
    state.counters["units"] = static_cast<double>(match.frame().liveUnits.size());
}
BENCHMARK(captureOf5000)->Iterations(100)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::client

BENCHMARK_MAIN();
