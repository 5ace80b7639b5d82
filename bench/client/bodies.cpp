// The world frame with thousands of units in sight, at 1920 x 1080 with shadows and in two colours. Mesa
// takes every call and draws nothing, so the figure is the processor time of all our threads and of the
// renderer.

#include "bench/client/allocations.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "client/game/stage.h"
#include "sim/orders/entry.h"
#include "sim/world/world.h"
#include "tests/support/client/captured_match.h"
#include "tests/support/game/gl_window.h"
#include "tests/support/game/local_view.h"

#include <benchmark/benchmark.h>
#include <cmath>

namespace vh::client {
namespace {

enum class Doing { Standing, Turning };

constexpr WorldPoint centre{3000, 3000};
constexpr float nearZoom = 0.61F, farZoom = 0.4F;  // just too near for impostors, and far enough
constexpr int seatsTaken = 4;

// One slot more than the seats that get units. The four seats with units share team 0, so the
// armies do not fight each other while they are being drawn.
sim::MatchConfig allies() {
    sim::MatchConfig config = test::matchOf(seatsTaken + 1);
    for (int seat = 0; seat < seatsTaken; ++seat) config.slots[seat].team = 0;
    return config;
}

Settings withoutDots() {
    Settings settings;
    settings.tacticalDots = false;
    return settings;
}

// Every mobile land type of the demo in turn, spread evenly over the view.
struct Army {
    Army(int count, Doing what, float zoom) : doing(what) {
        local.view->viewer.revealAll = true;
        // Seats 0 and 2 get one colour, seats 1 and 3 the other.
        for (int seat = 0; seat < seatsTaken; ++seat)
            local.view->viewer.seats.playerColorIndex[seat] = seat % 2;
        std::vector<std::string> types;
        for (const auto& [name, type] : local.view->data.registry.types())
            if (type.bmCode != 0 && !type.canFly && !type.floater) types.push_back(name);

        // About 1.6 times as many columns as rows, to suit a wide window. For 5000 units that is
        // 89 columns and 56 full rows, 2600 / 89 = 29 world units apart.
        const int across = static_cast<int>(std::sqrt(count * 1.6));
        const float spacing = 2600.0F / across;
        for (int i = 0; i < count; ++i)
            ids.push_back(local.add(types[i % types.size()], centre.x + (i % across - across / 2) * spacing,
                                    centre.z + (i / across - count / across / 2) * spacing, i % seatsTaken));
        // The larger army gets more ticks to settle: 88 for 5000 units and 41 for 2000.
        local.play(10 + count / 64);
        local.lookAt(centre, zoom);
        // A standing army goes through an empty list here and receives no orders.
        for (const std::int32_t id : doing == Doing::Turning ? ids : std::vector<std::int32_t>()) {
            const UnitR& unit = *local.frame().unit(id);
            sim::orders::order(local.world(), id, unit.x + 400, unit.z, false);
        }
        // These frames are stepped and drawn before any timing, so the costs of the first frames
        // stay out of the figures.
        for (int frame = 0; frame < 40; ++frame) {
            step();
            local.draw();
            SDL_RenderPresent(window.gpu.renderer());
        }
    }

    // Whatever their routes ask for, all of them turn in every tick.
    void step() {
        for (const std::int32_t id : ids)
            if (sim::Unit* unit = local.world().unit(id); doing == Doing::Turning)
                unit->heading = (unit->heading + 1700) & 0xFFFF;
        local.play(1);
    }

    Doing doing;
    // Members are built in this order, and the view below takes the window's renderer and clock,
    // so the window has to stay ahead of it.
    test::GlWindow window{"opengl", {1920, 1080}};
    test::LocalView local{window.gpu, window.clock, "broadlevels", allies(), withoutDots()};
    std::vector<std::int32_t> ids;
};

void frames(benchmark::State& bench, int count, Doing doing, float zoom) {
    Army army(count, doing, zoom);
    std::uint64_t allocating = 0;
    for (auto _ : bench) {
        bench.PauseTiming();
        army.step();
        // Read while the timer is paused and compared after the frame. The counter then tells how
        // many frames touched the heap at all, not how often they did so.
        const std::uint64_t before = allocations;
        bench.ResumeTiming();
        drawWorld(*army.local.view);
        SDL_RenderPresent(army.window.gpu.renderer());
        allocating += allocations != before;
    }

    // The counters below, apart from frames_allocating, are read after the loop and describe the
    // state the last frame left behind.
    Bodies& bodies = army.local.stage().scene.bodies;
    for (const std::int32_t id : army.ids) {
        const UnitGeom* geom = bodies.geometryOf(id);
        // Units without geometry are left out of all the counts, so "drawn" can be smaller than
        // the army.
        if (!geom) continue;
        bench.counters["drawn"] += 1;
        bench.counters["distant"] += geom->impostor.texture != nullptr;
        bench.counters["rebuilt"] += (geom->ran & stage::geometry) != 0;
        bench.counters["alone"] += geom->special;
        bench.counters["vertices"] += static_cast<double>(geom->vertices.size());
    }
    bench.counters["shadow_tiles"] = static_cast<double>(bodies.shadowAtlas().tilesDrawn());
    bench.counters["spans"] = static_cast<double>(bodies.modelRuns().counts.spans);
    bench.counters["frames_allocating"] = static_cast<double>(allocating);
    bench.SetLabel("shadow atlas: " + std::string(bodies.shadowAtlas().status()));
}

void asFrames(benchmark::internal::Benchmark* bench) {
    // The number of frames is fixed because each one moves the simulation on, and all runs should
    // cover the same ticks.
    bench->Iterations(40)->MeasureProcessCPUTime()->Unit(benchmark::kMillisecond);
}

BENCHMARK_CAPTURE(frames, 2000_turning, 2000, Doing::Turning, nearZoom)->Apply(asFrames);
BENCHMARK_CAPTURE(frames, 5000_turning, 5000, Doing::Turning, nearZoom)->Apply(asFrames);
BENCHMARK_CAPTURE(frames, 5000_turning_far_away, 5000, Doing::Turning, farZoom)->Apply(asFrames);
// The same army and zoom as 5000_turning, so the difference between the two shows what the turning
// costs.
BENCHMARK_CAPTURE(frames, 5000_standing, 5000, Doing::Standing, nearZoom)->Apply(asFrames);

}  // namespace
}  // namespace vh::client

int main(int argc, char** argv) {
    // The last argument keeps a value that is already set, so the caller can still choose
    // otherwise. It has to come before the benchmarks open their windows.
    SDL_setenv("GALLIUM_NOOP", "1", 0);
    benchmark::Initialize(&argc, argv);
    benchmark::RunSpecifiedBenchmarks();
}
