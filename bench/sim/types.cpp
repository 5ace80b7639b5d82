#include "base/ascii.h"
#include "data/archives/vfs.h"
#include "data/archives/virtual_path.h"
#include "demo/installation.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"

#include <algorithm>
#include <benchmark/benchmark.h>

namespace {

using namespace vh;

// The demo's units over and over, each time under new names, until there are enough.
hpi::Vfs manyUnits(std::size_t count) {
    const demo::Files demo = demo::makeFiles("text,units");
    hpi::FileMap files;
    for (auto& [path, bytes] : demo) files[hpi::MountSet::key(path)] = bytes;
    std::vector<std::string> units;
    for (const auto& [key, bytes] : files)
        if (key.ends_with(".fbi")) units.push_back(vpath::stem(key));

    for (std::size_t made = units.size(); made < count; ++made) {
        const std::string& old = units[made % units.size()];
        const std::string name = old + std::to_string(made / units.size());
        const Bytes& text = files.at("units/" + old + ".fbi");
        std::string unit(text.begin(), text.end());
        const std::string anyCase = lowered(unit);
        unit.replace(anyCase.find(old, anyCase.find("unitname")), old.size(), name);
        files["units/" + name + ".fbi"] = Bytes(unit.begin(), unit.end());
        for (const auto& [folder, extension] :
             {std::pair("objects3d/", ".3do"), std::pair("scripts/", ".cob"), std::pair("canbuild/", ".tdf")})
            if (const auto file = files.find(folder + old + extension); file != files.end())
                files[folder + name + extension] = file->second;
    }
    hpi::Vfs data;
    data.modOverlay = std::make_shared<const hpi::FileMap>(std::move(files));
    return data;
}

void setupRegistry(benchmark::State& state) {
    const hpi::Vfs data = manyUnits(static_cast<std::size_t>(state.range(0)));
    for (auto _ : state) {
        sim::TypeRegistry registry;
        sim::setupRegistry(registry, data);
        state.counters["types"] = static_cast<double>(registry.types().size());
        state.counters["problems"] = static_cast<double>(registry.problems().size());
    }
}
BENCHMARK(setupRegistry)->Arg(2000)->Unit(benchmark::kMillisecond);

}  // namespace

BENCHMARK_MAIN();
