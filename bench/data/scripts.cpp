// All unit scripts of a big battle.

#include "data/scripts/interpreter.h"
#include "demo/models/templates.h"
#include "tests/support/script_source.h"

#include <benchmark/benchmark.h>

namespace vh::cob {
namespace {

constexpr std::size_t unitCount = 5000;

struct CountingHost : QuietHost {
    std::int32_t get(std::int32_t, const std::array<std::int32_t, 4>&) { return ++asked, 50; }
    std::int64_t asked = 0;
};

File walker() {
    for (const demo::Unit& unit : demo::units())
        if (unit.shape == demo::Template::Walker)
            return load(demo::makeWalker(unit, demo::tarn).script.write(), "walker");
    throw std::runtime_error("the demo has no walker");
}

// Damaged units on the march: the legs swing, smoke rises, and the gun turns to one target after another.
struct March {
    March() : units(unitCount, RetailScriptState(file)) {
        for (RetailScriptState& unit : units)
            for (const char* event : {"StartMoving", "HitByWeapon"})
                unit.start(file, file.scriptIndex(event));
        for (int i = 0; i < 60; ++i) tick();
    }

    void tick() {
        constexpr std::size_t aimEvery = 30;
        host.work() = 0;
        ++now;
        for (std::size_t i = now % aimEvery; i < unitCount; i += aimEvery)
            units[i].start(file, aim, {static_cast<std::int32_t>(now * 20'000 & 0xFFFF), 1000});
        for (RetailScriptState& unit : units) RetailVm(file, unit, host).tick();
    }

    File file = walker();
    int aim = file.scriptIndex("AimPrimary");
    std::vector<RetailScriptState> units;
    CountingHost host;
    std::size_t now = 0;
};

void walking(benchmark::State& bench) {
    March march;
    double instructions = 0, pieces = 0;
    for (auto _ : bench) {
        march.tick();
        instructions += march.host.work();
    }
    for (const RetailScriptState& unit : march.units) pieces += std::popcount(unit.animatingMask);
    bench.counters["instructions"] = benchmark::Counter(instructions, benchmark::Counter::kAvgIterations);
    bench.counters["moving pieces"] = pieces / unitCount;
}
BENCHMARK(walking)->Name("script_tick_5000_walking")->Iterations(300)->Unit(benchmark::kMicrosecond);

void asleep(benchmark::State& bench) {
    using enum Opcode;
    const File file = test::ScriptSource{.scripts = {{"Rest", {PushConst, 1'000'000, Sleep, Return}}}}.load();
    std::vector<RetailScriptState> units(unitCount, RetailScriptState(file));
    CountingHost host;
    const auto tick = [&] {
        for (RetailScriptState& unit : units) RetailVm(file, unit, host).tick();
    };
    for (RetailScriptState& unit : units) unit.start(file, 0), unit.start(file, 0);
    tick();
    for (auto _ : bench) tick();
}
BENCHMARK(asleep)->Name("script_tick_5000_asleep")->Iterations(300)->Unit(benchmark::kMicrosecond);

void copying(benchmark::State& bench) {
    const March march;
    std::vector<RetailScriptState> copies = march.units;
    for (auto _ : bench) copies = march.units;
}
BENCHMARK(copying)->Name("script_copy_5000")->Unit(benchmark::kMicrosecond);

// What a World does for each gun that wants to know where it is.
void asking(benchmark::State& bench) {
    March march;
    const int query = march.file.scriptIndex("QueryPrimary");
    std::array<std::int32_t, 4> words{};
    RetailScriptState copy;
    for (auto _ : bench) {
        march.host.work() = 0;
        for (const RetailScriptState& unit : march.units) {
            copy = unit;
            RetailVm(march.file, copy, march.host).query(query, words);
        }
    }
}
BENCHMARK(asking)->Name("script_query_5000")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vh::cob

BENCHMARK_MAIN();
