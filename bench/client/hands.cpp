#include "client/orders/box_plan.h"
#include "client/orders/click_plan.h"
#include "tests/support/game/gl_window.h"
#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

#include <SDL_hints.h>
#include <benchmark/benchmark.h>

namespace vh::client {
namespace {

// Units of three types in rows of 70, from row `firstRow` on.
template <class Match>
std::vector<std::int32_t> addArmy(Match& match, int count, int owner, int firstRow) {
    const char* const types[] = {"tartnk", "tarsct", "tarwlk"};
    std::vector<std::int32_t> ids;
    for (int i = 0; i < count; ++i)
        ids.push_back(match.add(types[i % 3], static_cast<float>(200 + i % 70 * 40),
                                static_cast<float>(200 + (firstRow + i / 70) * 40), owner));
    return ids;
}

sim::MatchConfig crowdedMatch(int players) {
    sim::MatchConfig config = test::matchOf(players);
    config.fullVision = true;
    return config;
}

void planClickOf2000(benchmark::State& state) {
    test::CapturedMatch match("broadlevels", crowdedMatch(2));
    std::vector<std::int32_t> selection = addArmy(match, 1999, 0, 0);
    selection.push_back(match.frame().liveUnits.front()->id);
    const std::int32_t enemy = match.add("scrtnk", 3000, 3000, 1);
    match.run(0);
    const Moment m = match.moment();
    std::size_t planned = 0;
    for (auto _ : state)
        planned =
            planClick(m, selection, {ArmedOrder::Attack}, {{}, &match.unit(enemy), 0, {}}).entries.size();
    state.counters["planned"] = static_cast<double>(planned);
}
BENCHMARK(planClickOf2000)->Unit(benchmark::kMicrosecond);

void planBoxOf500Against500(benchmark::State& state) {
    test::CapturedMatch match("broadlevels", crowdedMatch(2));
    const std::vector<std::int32_t> selection = addArmy(match, 500, 0, 0),
                                    enemies = addArmy(match, 500, 1, 30);
    match.run(0);
    const Moment m = match.moment();
    std::vector<const UnitR*> inBox;
    for (const std::int32_t id : enemies) inBox.push_back(&match.unit(id));
    BoxPlan plan;
    for (auto _ : state) plan = planBox(m, selection, ArmedOrder::Attack, inBox);
    state.counters["attackers"] = static_cast<double>(plan.attackers.size());
    state.counters["targets"] = static_cast<double>(plan.attackTargets.size());
}
BENCHMARK(planBoxOf500Against500)->Unit(benchmark::kMicrosecond);

// A new tick comes with every second frame. The clock stops where SDL has queued the drawing.
void hudOf5000(benchmark::State& state) {
    SDL_SetHint(SDL_HINT_RENDER_BATCHING, "1");
    test::GlWindow window("opengl", {1920, 1080});
    sim::MatchConfig config = crowdedMatch(10);
    for (sim::MatchSlot& slot : config.slots) slot.team = 0;
    test::LocalView local(window.gpu, window.clock, "broadlevels", config);
    GameView& v = *local.view;
    Control& control = local.stage().control;
    const std::vector<std::int32_t> own = addArmy(local, 500, 0, 0);
    for (int owner = 1; owner < 10; ++owner) addArmy(local, 500, owner, owner * 8);
    local.lookAt({1200, 600});
    local.play(100);
    control.selection = own;
    control.scoreTableOpen = v.prefs.statsPanel = true;
    v.camera.fullScreenMap = state.range(0) != 0;
    for (int line = 0; line < 8; ++line)
        v.messages.addChat({"Ines", "to the north ford, all of you " + std::to_string(line)});
    handleEvent(v, test::mouseMove(860, 540), {});

    Hud& hud = local.stage().hud;
    for (int frame = 0; auto _ : state) {
        state.PauseTiming();
        SDL_RenderPresent(window.gpu.renderer());
        if (frame++ % 2 == 0) local.play(1);
        for (GameChat& line : v.messages.chatLines) line.age = 0;
        const Moment m = v.moment();
        state.ResumeTiming();
        hud.drawOffMap(m);
        hud.draw(m);
        hud.drawTop(m);
        benchmark::DoNotOptimize(hud.cursorKind(m));
    }
    state.counters["units"] = static_cast<double>(local.frame().liveUnits.size());
    state.counters["selected"] = static_cast<double>(control.selection.size());
}
BENCHMARK(hudOf5000)
    ->ArgName("fullScreenMap")
    ->Arg(0)
    ->Arg(1)
    ->Iterations(200)
    ->Unit(benchmark::kMicrosecond);

void metalSpotsOfARichMap(benchmark::State& state) {
    const std::vector<std::uint8_t> plane(1024 * 1024, 200);
    std::size_t spots = 0;
    for (auto _ : state) spots = metalspots::find({plane, 1024, 1024, 3}, 3, 3, {}).size();
    state.counters["spots"] = static_cast<double>(spots);
}
BENCHMARK(metalSpotsOfARichMap)->Unit(benchmark::kMillisecond);

}  // namespace
}  // namespace vh::client

BENCHMARK_MAIN();
