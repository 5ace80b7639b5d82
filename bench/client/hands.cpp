#include "client/orders/box_plan.h"
#include "client/orders/click_plan.h"
#include "tests/support/game/local_view.h"
#include "tests/support/ui/surface.h"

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
