#include "data/text/tdf.h"

#include <benchmark/benchmark.h>

namespace {

// Unit files as they come: short keys and values, one a line, some comments.
void parseUnitText(benchmark::State& state) {
    std::string text;
    for (int unit = 0; unit < 1000; ++unit) {
        text += "[UNITINFO" + std::to_string(unit) + "]\r\n\t{\r\n\t// movement\r\n";
        for (int key = 0; key < 60; ++key)
            text += "\tSomeUnitKey" + std::to_string(key) + "=value " + std::to_string(unit * key) + ";\r\n";
        text += "\t}\r\n";
    }
    for (auto _ : state) benchmark::DoNotOptimize(vh::tdf::parseText(vh::viewOf(text), "bench"));
    state.SetBytesProcessed(static_cast<std::int64_t>(text.size()) * state.iterations());
}
BENCHMARK(parseUnitText)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
