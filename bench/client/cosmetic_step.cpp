// The cosmetic step and the scripts of a big army on the march, and the spray of many builders.

#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

#include <benchmark/benchmark.h>
#include <cmath>

namespace vh::client {
namespace {

sim::MatchConfig roomy() {
    sim::MatchConfig config = test::matchOf(2);
    config.unitCap = 6000;
    return config;
}

// The frames are written here and not by a simulation, which hands out routes and resources too slowly to
// keep every unit busy. The times are those of all threads.
struct Army {
    Army(int count, const char* type) {
        const auto columns = static_cast<int>(std::sqrt(count));
        for (int i = 0; i < count; ++i)
            local.add(type, 600 + static_cast<float>(i % columns) * 48,
                      600 + static_cast<float>(i / columns) * 48);
        local.play(1);
        resetDisplay(view);
    }

    void nextFrame(auto&& change) {
        const auto [frame, previous] = view.snapshots.beginCapture();
        frame.tick = previous.tick + 1;
        frame.units = previous.units;
        frame.idToSlot = previous.idToSlot;
        frame.liveUnits.clear();
        for (UnitR& unit : frame.units) {
            unit.stamp = frame.stamp;
            change(unit);
            frame.liveUnits.push_back(&unit);
        }
        view.snapshots.publish();
        present(view);
    }

    void show(float dt) {
        cosmeticStep(view, dt);
        view.stage->visuals.animFrame(view.moment(), {}, dt);
    }

    void runTicks(benchmark::State& state, auto&& change) {
        for (int tick = 0; tick < 2 * ticksPerSecond; ++tick) {
            nextFrame(change);
            show(tickSeconds);
        }
        for (auto _ : state) {
            state.PauseTiming();
            nextFrame(change);
            state.ResumeTiming();
            show(tickSeconds);
        }
    }

    test::Surface surface{64, 64};
    test::LocalView local{surface.gpu, surface.clock, "broadlevels", roomy()};
    GameView& view = *local.view;
};

void walking(benchmark::State& state) {
    Army army(5000, "tarwlk");
    army.local.play(10);  // A new walker has no thread free at first.
    army.runTicks(state, [](UnitR& unit) { unit.moveRate = 3, unit.strideScale = 1; });
    const auto legsMoved = [&](const UnitR* unit) {
        const Pose pose = army.view.stage->visuals.anim(unit->id)->pose();
        return pieceFor(pose, "lthigh")->angle[0] != 0 || pieceFor(pose, "rthigh")->angle[0] != 0;
    };
    state.counters["walking"] =
        static_cast<double>(std::ranges::count_if(army.local.frame().liveUnits, legsMoved));
}
BENCHMARK(walking)->Iterations(300)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void betweenTicks(benchmark::State& state) {
    Army army(5000, "tarwlk");
    army.local.play(3);
    for (auto _ : state) army.show(0);
}
BENCHMARK(betweenTicks)->Iterations(1000)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

// Each builder repairs its neighbour, with a pulse in every tick.
void spraying(benchmark::State& state) {
    Army army(500, "tareng");
    army.runTicks(
        state, [](UnitR& unit) { unit.repairTarget = unit.id - 1, unit.working = true, ++unit.emitCount; });
    state.counters["dots"] = static_cast<double>(army.view.stage->effects.nanoDots.size());
}
BENCHMARK(spraying)->Iterations(300)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::client

BENCHMARK_MAIN();
