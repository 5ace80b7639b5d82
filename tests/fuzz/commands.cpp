// The first byte chooses the pathfinding. The rest is a row of bundles, whose tick numbers say how long the
// match runs on after each. VH_TEST_INSTALLATION names the demo installation.

#include "sim/commands/commands.h"

#include "data/archives/installation.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/tick/consistency.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

#include <cstdlib>

namespace {

using namespace vh::sim;

// One unit of every type on the smallest map, a side for each of two players, close enough to fight.
struct Field {
    explicit Field(PathfindingMode mode) {
        setupRegistry(types, data);
        MatchConfig config;
        config.dataSet = &data;
        config.mapName = "maps/plainfield.tnt";
        config.slots = {{.active = true, .side = 0, .team = 1}, {.active = true, .side = 1, .team = 2}};
        config.cheatCodes = true;
        config.pathfinding = mode;
        setupMatch(world, types, config);
        world.runtime.wantedWorkers = 0;
        for (int i = 0; i < 70; ++i) world.tick();  // Routes are searched from the third second on.

        constexpr std::size_t columns = 9, gap = 104;
        std::size_t place = 0;
        for (const auto& [name, type] : types.types()) {
            const auto x = static_cast<float>(gap * (1 + place % columns)),
                       z = static_cast<float>(gap * (1 + place / columns));
            units::spawn(world, &type, x, z, 0.0f, static_cast<int>(2 * place / types.types().size()), true);
            ++place;
        }
    }

    const vh::hpi::Vfs data = vh::hpi::mountRetailRoot(std::getenv("VH_TEST_INSTALLATION"), {}, {});
    TypeRegistry types;
    World world;
};

}  // namespace

// Whatever players send, the match goes on.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    constexpr std::uint32_t longestPause = 15, mostTicks = 60;
    static const Field fields[] = {Field(PathfindingMode::Retail), Field(PathfindingMode::Rirozo)};
    vh::net::Reader reader({data, size});
    const Field& field = fields[reader.u8() % std::size(fields)];
    std::optional<World> world;
    for (std::uint32_t played = 0; played < mostTicks;) {
        vh::net::Bundle bundle;
        std::uint32_t tick = 0;
        if (!getBundle(reader, tick, bundle, false)) break;
        if (!world) world.emplace(field.world).runtime.wantedWorkers = 0;
        for (const vh::net::Command& command : bundle.commands) applyCommand(*world, field.types, command);
        for (const vh::net::Event& event : bundle.events) applyEvent(*world, event);
        for (const std::uint32_t last = played + tick % longestPause; played <= last; ++played) world->tick();
        requireConsistent(*world);
    }
    return 0;
}
