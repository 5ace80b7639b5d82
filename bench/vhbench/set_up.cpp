#include "bench/vhbench/set_up.h"

#include "bench/vhbench/march_data.h"
#include "data/archives/sides.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <chrono>
#include <cstdio>
#include <ctime>
#include <string>
#include <string_view>

namespace vh::bench {
namespace {

using namespace vh::sim;

// Prints each phase when the next one begins, and adds up those that are not about the planes of the map:
// these have figures of their own.
class PhaseClock {
  public:
    void begin(std::string_view next) {
        if (!name.empty()) end();
        name = next;
        started = Clock::now();
        used = std::clock();
    }

    void finish() {
        end();
        std::printf("without terrain, navigation and reachability: %.1f ms (processor time %.1f ms)\n", wall,
                    processor);
    }

  private:
    using Clock = std::chrono::steady_clock;

    void end() {
        const double processorNow = static_cast<double>(std::clock() - used) * 1000 / CLOCKS_PER_SEC;
        const double wallNow = std::chrono::duration<double, std::milli>(Clock::now() - started).count();
        std::printf("%-12s %6.1f ms (processor time %.1f ms)\n", name.c_str(), wallNow, processorNow);
        if (name == "terrain" || name == "navigation" || name == "reachability") return;
        wall += wallNow;
        processor += processorNow;
    }

    std::string name;
    Clock::time_point started;
    std::clock_t used = 0;
    double wall = 0, processor = 0;
};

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

    // Once only: a second match finds memory that the first has touched, and takes half the time.
    World world;
    PhaseClock clock;
    setupMatch(world, types, config, nullptr, [&](std::string_view name) { clock.begin(name); });
    clock.finish();
}

}  // namespace vh::bench
