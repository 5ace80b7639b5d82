#include "bench/vhbench/set_up.h"

#include "bench/vhbench/march_data.h"
#include "data/archives/sides.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>
#include <chrono>
#include <cstdio>
#include <ctime>
#include <string>
#include <string_view>
#include <vector>

namespace vh::bench {
namespace {

using namespace vh::sim;

struct Phase {
    std::string name;
    double wall = 0, processor = 0;  // milliseconds
};

// Ends the phase before with each new one.
class PhaseClock {
  public:
    std::vector<Phase> phases;

    void begin(std::string_view name) {
        end();
        phases.push_back({std::string(name)});
        started = Clock::now();
        used = std::clock();
    }
    void end() {
        if (phases.empty()) return;
        phases.back().processor = static_cast<double>(std::clock() - used) * 1000 / CLOCKS_PER_SEC;
        phases.back().wall = std::chrono::duration<double, std::milli>(Clock::now() - started).count();
    }

  private:
    using Clock = std::chrono::steady_clock;
    Clock::time_point started;
    std::clock_t used = 0;
};

std::vector<Phase> measure(const MatchConfig& config, const TypeRegistry& types) {
    World world;
    PhaseClock clock;
    setupMatch(world, types, config, nullptr, [&](std::string_view name) { clock.begin(name); });
    clock.end();
    return clock.phases;
}

}  // namespace

void runSetUp() {
    constexpr int tiles = 30'000;  // 30 MB of graphics, as large maps have
    const hpi::Vfs data = marchData(tiles);
    sides::load(data);
    TypeRegistry types;
    setupRegistry(types, data);

    MatchConfig config;
    config.dataSet = &data;
    config.mapName = marchMap;
    config.startingArmy = config.startingArmyAtOnce = true;
    config.unitCap = 500;
    config.seed = 1;
    for (int seat = 0; seat < 10; ++seat) config.slots.push_back({.active = true, .team = seat});

    constexpr int runs = 5;
    std::vector<std::vector<Phase>> measured;
    for (int run = 0; run < runs; ++run) measured.push_back(measure(config, types));

    // These three belong to the planes and have figures of their own.
    constexpr std::array<std::string_view, 3> ofPlanes{"terrain", "navigation", "reachability"};
    Phase sum;
    for (std::size_t phase = 0; phase < measured.front().size(); ++phase) {
        const auto median = [&](double Phase::*time) {
            std::array<double, runs> times;
            std::ranges::transform(measured, times.begin(),
                                   [&](const std::vector<Phase>& each) { return each[phase].*time; });
            std::ranges::sort(times);
            return times[runs / 2];
        };
        const Phase middle{measured.front()[phase].name, median(&Phase::wall), median(&Phase::processor)};
        std::printf("%-14s %7.1f ms, processor time %7.1f ms\n", middle.name.c_str(), middle.wall,
                    middle.processor);
        if (std::ranges::find(ofPlanes, middle.name) != ofPlanes.end()) continue;
        sum.wall += middle.wall;
        sum.processor += middle.processor;
    }
    std::printf("without terrain, navigation and reachability: %.1f ms, processor time %.1f ms\n", sum.wall,
                sum.processor);
}

}  // namespace vh::bench
