#include "tests/support/game/gl_window.h"
#include "tests/support/game/local_view.h"

#include <benchmark/benchmark.h>
#include <thread>

namespace {

using namespace vh;

// The world of a frame without an army, at 1920 x 1080: settled terrain, features with their shadows, and
// fog. Run it with GALLIUM_NOOP=1, so that the driver takes every call and draws nothing.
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

}  // namespace

BENCHMARK_MAIN();
