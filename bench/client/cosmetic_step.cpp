// The cosmetic step and the scripts of a big army on the march, and the spray of many builders.

#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

#include <benchmark/benchmark.h>

namespace vh::client {
namespace {

sim::MatchConfig roomy() {
    sim::MatchConfig config = test::matchOf(2);
    config.unitCap = 6000;
    return config;
}

// The times are those of all threads, without the simulation and its capture.
struct Army {
    Army(int count, const char* type, float spacing) {
        for (int i = 0; i < count; ++i) {
            const WorldPoint place{600 + static_cast<float>(i % 70) * spacing,
                                   600 + static_cast<float>(i / 70) * spacing};
            units.emplace_back(local.add(type, place.x, place.z), place);
        }
        resetDisplay(view);
    }

    void show(float dt) {
        cosmeticStep(view, dt);
        view.stage->visuals.animFrame(view.moment(), {}, dt);
    }

    void runTicks(benchmark::State& state) {
        local.play(120);
        for (auto _ : state) {
            state.PauseTiming();
            view.driver.update(tickSeconds, view.viewer.viewpoint());
            present(view);
            state.ResumeTiming();
            show(tickSeconds);
        }
    }

    double counted(auto&& which) const {
        return static_cast<double>(std::ranges::count_if(local.frame().liveUnits, which));
    }

    test::Surface surface{64, 64};
    test::LocalView local{surface.gpu, surface.clock, "broadlevels", roomy()};
    GameView& view = *local.view;
    std::vector<std::pair<std::int32_t, WorldPoint>> units;
};

void walking(benchmark::State& state) {
    Army army(5000, "tarwlk", 48);
    for (const auto& [id, place] : army.units)
        army.view.outbox.pendingCommands.push_back(
            {.type = net::Cmd::Move, .unit = id, .x = place.x + 900, .z = place.z});
    army.runTicks(state);
    state.counters["walking"] = army.counted([](const UnitR* unit) { return unit->moveRate != 0; });
}
BENCHMARK(walking)->Iterations(120)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void betweenTicks(benchmark::State& state) {
    Army army(5000, "tarwlk", 48);
    army.local.play(3);
    for (auto _ : state) army.show(0);
}
BENCHMARK(betweenTicks)->Iterations(1000)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

void spraying(benchmark::State& state) {
    Army army(500, "tareng", 96);
    for (const auto& [id, place] : army.units) {
        net::Command& build = army.view.outbox.pendingCommands.emplace_back();
        build = {.type = net::Cmd::Build, .unit = id, .x = place.x + 48, .z = place.z + 48};
        build.setTypeName("tarlit");
    }
    army.runTicks(state);
    state.counters["working"] = army.counted([](const UnitR* unit) { return unit->working; });
    state.counters["dots"] = static_cast<double>(army.view.stage->effects.nanoDots.size());
}
BENCHMARK(spraying)->Iterations(120)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::client

BENCHMARK_MAIN();
