#include "client/frame/frame.h"
#include "sim/world/world.h"
#include "tests/support/game/gl_window.h"
#include "tests/support/game/local_view.h"

#include <algorithm>
#include <benchmark/benchmark.h>
#include <thread>

namespace {

using namespace vh;

// The world of a frame without an army, at 1920 x 1080: settled terrain, features with their shadows, and
// fog.
void landscape(benchmark::State& state) {
    test::GlWindow window("opengl", {1920, 1080});
    test::LocalView local(window.gpu, window.clock, "broadlevels");
    client::GameView& view = *local.view;
    local.play(2);
    local.lookAt({3000, 3000}, float(state.range(0)) / 100);
    const auto frame = [&] {
        window.clock.advance(std::chrono::milliseconds(16));
        client::drawWorld(view);
        SDL_RenderPresent(window.gpu.renderer());
    };
    for (frame(); !view.terrain.view.settled(); frame())
        std::this_thread::sleep_for(std::chrono::milliseconds(5));
    std::this_thread::sleep_for(std::chrono::seconds(2));  // the sections are still being prefetched

    for (auto _ : state) frame();
    const client::Scene& scene = local.stage().scene;
    state.counters["pictures"] =
        double(scene.drawList().triangles.size() / 6);  // of features, their shadows and effects
    state.counters["fogPasses"] = double(scene.fog.remapPasses());
}
BENCHMARK(landscape)
    ->ArgName("zoomPercent")
    ->Arg(150)
    ->Arg(100)
    ->Arg(10)
    ->Iterations(300)
    ->MeasureProcessCPUTime()
    ->Unit(benchmark::kMillisecond);

// Ten armies of 600 units of all kinds fight in the middle of the map. The figure is what a frame takes of
// the main thread, sixty times a second; the ticks between them are not counted.
void battle(benchmark::State& state) {
    constexpr int armies = 10, soldiers = 600, perRow = 20;
    constexpr client::WorldPoint middle{3000, 3000};
    test::GlWindow window("opengl", {1920, 1080});
    sim::MatchConfig config = test::matchOf(armies);
    for (int player = 0; player < armies; ++player) config.slots[player].team = player % 2;
    test::LocalView local(window.gpu, window.clock, "broadlevels", config);
    client::GameView& view = *local.view;
    view.viewer.revealAll = true;

    std::vector<std::string> types;
    for (const auto& [name, type] : view.data.registry.types())
        if (type.bmCode != 0 && !type.floater && !type.commander) types.push_back(name);
    net::Bundle attacks;
    for (int player = 0; player < armies; ++player)
        for (int i = 0; i < soldiers; ++i) {
            const float side = player % 2 == 0 ? -1 : 1;
            const float x = middle.x + side * (300 + 52 * static_cast<float>(i % perRow)),
                        z = middle.z - 1500 + static_cast<float>(600 * (player / 2) + 24 * (i / perRow));
            const std::string& type = types[static_cast<std::size_t>(7 * i + player) % types.size()];
            attacks.commands.push_back({.type = net::Cmd::AttackMove,
                                        .player = static_cast<std::uint8_t>(player),
                                        .unit = local.add(type, x, z, player),
                                        .x = middle.x - side * 900,
                                        .z = z,
                                        .order = {}});
        }
    constexpr int ticksToContact = 300;
    for (int tick = 0; tick < ticksToContact; ++tick) view.driver.skipTick(std::exchange(attacks, {}));
    local.play(1);
    client::resetDisplay(view);

    constexpr float frameSeconds = 1 / 60.0F;
    const auto frame = [&] {
        client::present(view);
        client::prepare(view, view.window);
        client::cosmeticStep(view, frameSeconds);
        view.stage->visuals.animFrame(view.moment(), view.stage->control.selection, frameSeconds);
        window.gpu.clear({18, 18, 26, 255});
        client::draw(view);
        SDL_RenderPresent(window.gpu.renderer());
        window.clock.advance(std::chrono::microseconds(16667));
    };
    local.lookAt(middle, static_cast<float>(state.range(0)) / 100);
    for (int settling = 0; settling < 30; ++settling) frame();
    bool ticks = false;
    for (auto _ : state) {
        if (ticks = !ticks; ticks) {
            state.PauseTiming();
            view.driver.tick({}, view.viewer.facts());
            view.driver.captureFrame(view.viewer.facts());
            state.ResumeTiming();
        }
        frame();
    }
    state.counters["drawn"] = double(std::ranges::count_if(local.frame().liveUnits, [&](const auto* unit) {
        return local.stage().scene.bodies.geometryOf(unit->id) != nullptr;
    }));
}
BENCHMARK(battle)
    ->ArgName("zoomPercent")
    ->Arg(100)
    ->Arg(61)
    ->Arg(40)
    ->Arg(30)
    ->Iterations(160)
    ->Unit(benchmark::kMillisecond);

}  // namespace

int main(int argc, char** argv) {
    SDL_setenv("GALLIUM_NOOP", "1", 0);  // Mesa takes every call and draws nothing.
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
