#include "sim/commands/commands.h"

#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "sim/types/type_registry.h"
#include "sim/units/units.h"
#include "sim/world/world.h"

namespace {

using namespace vh::sim;

// A tank, a flyer and a factory for each of two players, and for the one whom nobody plays.
struct Field {
    explicit Field(PathfindingMode mode) {
        for (const char* name : {"flyer", "plant", "tank"}) {
            UnitType& type = types[name];
            type.name = name;
            type.index = static_cast<std::uint16_t>(types.size() - 1);
            type.maxVelocity = Fixed::fromInt(2);
            type.turnRate = 500;
            type.footprintX = type.footprintZ = 2;
            type.canMove = type.mobile = type.hasStandingOrders = type.onOffable = true;
            type.orderMask = 3;
            type.cloakCost = 1;
        }
        types["flyer"].canFly = true;
        types["plant"].maxVelocity = Fixed();
        types["plant"].builder = true;

        constexpr int cells = 32;
        setTerrain(world.terrain, std::vector<std::uint8_t>(cells * cells, 50), cells, cells, 0);
        buildNavClasses(world.terrain, types);
        world.rules.pathfindingMode = mode;
        world.roster.players.resize(3);
        world.roster.playerLimit = 2;
        world.runtime.wantedWorkers = 0;
        for (int player = 0; player < 3; ++player) {
            float x = 60;
            for (const auto& [name, type] : types)
                units::spawn(world, &type, x += 90, 100.0f + 120.0f * static_cast<float>(player), 0.0f,
                             player, true);
        }
        for (int i = 0; i < 70; ++i) world.tick();  // routes are searched from the third second on
    }

    std::map<std::string, UnitType> types;
    World world;
};

}  // namespace

// Whatever players send, the match goes on. The bytes are one tick's bundle.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    static const Field fields[] = {Field(PathfindingMode::Retail), Field(PathfindingMode::Rirozo)};
    static const TypeRegistry registry;
    vh::net::Reader reader({data, size});
    vh::net::Bundle bundle;
    std::uint32_t tick = 0;
    if (!getBundle(reader, tick, bundle, false)) return 0;
    for (const Field& field : fields) {
        World world(field.world);
        world.runtime.wantedWorkers = 0;
        for (const vh::net::Command& command : bundle.commands) applyCommand(world, registry, command);
        for (const vh::net::Event& event : bundle.events) applyEvent(world, event);
        for (int i = 0; i < 5; ++i) world.tick();
    }
    return 0;
}
