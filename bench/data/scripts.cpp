// One tick of all unit scripts of a big battle.

#include "data/scripts/interpreter.h"
#include "tests/support/script_source.h"

#include <benchmark/benchmark.h>

namespace vh::cob {
namespace {

using enum Opcode;

struct CountingHost : QuietHost {
    std::int32_t get(std::int32_t, const std::array<std::int32_t, 4>&) { return ++asked & 1; }
    std::int32_t asked = 0;
};

// A walk cycle that swings eight pieces to and fro, beside a thread that watches the unit's speed each tick.
File walker() {
    test::Code walk;
    for (const int swing : {4000, -4000}) {
        for (int piece = 0; piece < 8; ++piece)
            for (const test::Word word : test::Code{PushConst, 40000, PushConst, swing, Turn, piece, 0})
                walk.push_back(word);
        for (const test::Word word : test::Code{PushConst, 100, Sleep}) walk.push_back(word);
    }
    const int watch = static_cast<int>(walk.size()) + 2;
    walk.insert(walk.end(), {Jump, 0});
    return test::ScriptSource{
        .scripts = {{"Walk", walk},
                    {"Watch",
                     {PushConst, 29, GetUnitValue, PopStatic, 0, PushStatic, 0, JumpIfFalse, watch + 9,
                      PushConst, 1, Sleep, Jump, watch}},
                    {"Rest", {PushConst, 1'000'000, Sleep, Return}}},
        .pieces = {"pelvis", "torso", "lthigh", "lcalf", "lfoot", "rthigh", "rcalf", "rfoot", "gun", "flare"},
        .statics = 4}
        .load("walker");
}

std::vector<RetailScriptState> army(const File& file, const char* first, const char* second) {
    std::vector<RetailScriptState> units(5000, RetailScriptState(file));
    for (RetailScriptState& unit : units)
        for (const char* script : {first, second}) unit.start(file, file.scriptIndex(script));
    return units;
}

void tickAll(benchmark::State& bench, const char* first, const char* second) {
    const File file = walker();
    std::vector<RetailScriptState> units = army(file, first, second);
    CountingHost host;
    const auto tick = [&] {
        host.work() = 0;
        for (RetailScriptState& unit : units) RetailVm(file, unit, host).tick();
    };
    tick();
    double instructions = 0;
    for (auto _ : bench) {
        tick();
        instructions += host.work();
    }
    bench.counters["instructions"] = benchmark::Counter(instructions, benchmark::Counter::kAvgIterations);
}

void walking(benchmark::State& bench) { tickAll(bench, "Walk", "Watch"); }
BENCHMARK(walking)->Name("script_tick_5000_walking")->Iterations(300)->Unit(benchmark::kMicrosecond);

void asleep(benchmark::State& bench) { tickAll(bench, "Rest", "Rest"); }
BENCHMARK(asleep)->Name("script_tick_5000_asleep")->Iterations(300)->Unit(benchmark::kMicrosecond);

void copying(benchmark::State& bench) {
    const File file = walker();
    const std::vector<RetailScriptState> units = army(file, "Walk", "Watch");
    for (auto _ : bench) benchmark::DoNotOptimize(std::vector(units));
}
BENCHMARK(copying)->Name("script_copy_5000")->Unit(benchmark::kMicrosecond);

void peeking(benchmark::State& bench) {
    const File file = walker();
    std::vector<RetailScriptState> units = army(file, "Walk", "Watch");
    CountingHost host;
    std::array<std::int32_t, 4> words{};
    for (auto _ : bench)
        for (const RetailScriptState& unit : units) peek(file, unit, file.scriptIndex("Rest"), words, host);
}
BENCHMARK(peeking)->Name("script_peek_5000")->Unit(benchmark::kMicrosecond);

}  // namespace
}  // namespace vh::cob

BENCHMARK_MAIN();
