/*
 * Plays tanks in tight places: around a factory whose own tanks must clear its exit, and in a
 * crowd sent into an area too small for it. produce carries both factory scenes. It queues the
 * tanks, watches the yard until the last one is built, then lets them come to rest and judges the
 * lane.
 */
#include "data/archives/installation.h"
#include "sim/commands/commands.h"
#include "sim/planes/footprint.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "tests/support/data_set.h"
#include "tests/support/navigator/scenes.h"

#include <algorithm>
#include <map>
#include <optional>
#include <random>

namespace vh::test::scenes {

using namespace sim;

namespace {

// A factory needs its script and its model, so it is one of the demo's.
struct DemoTypes {
    DemoTypes() { setupRegistry(types, data); }
    hpi::Vfs data = hpi::mountRetailRoot(demoInstallation(), {}, {});
    TypeRegistry types;
};

void produce(NavScene& scene, std::optional<Cell> rallyPoint) {
    // Static, because the scene's units still point at these types after the function has
    // returned. Both factory scenes share the one set.
    static const DemoTypes demo;
    const int wanted = scene.share(60);
    const std::int32_t factory = scene.place(*demo.types.find("tarfac"), {124, 100});
    const CellRect yard = footprintOf(scene.unit(factory));
    net::Command train{.type = net::Cmd::Train, .unit = factory, .param = 1};
    train.setTypeName("tartnk");
    // Goes through change, so that twins of the World get the same stock and orders.
    scene.change([&](World& world) {
        PlayerEconomy& economy = world.roster.players[0].economy;
        economy.storageOverride = economy.metal = economy.energy = 1e6f;
        for (int i = 0; i < wanted; ++i) applyCommand(world, demo.types, train);
    });
    if (rallyPoint) scene.send({factory}, *rallyPoint);

    Army made;
    std::map<std::int32_t, std::int32_t> ticksInYard;
    std::int32_t longestStay = 0;
    scene.runUntil(wanted * 1500, [&] {
        made.clear();
        for (const Unit& unit : scene.world.roster.units) {
            if (unit.id == factory || unit.underConstruction) continue;
            made.push_back(unit.id);
            // Counts each tick at which a finished tank touches the yard, also after it has left
            // and come back.
            if (overlap(footprintOf(unit), yard)) longestStay = std::max(longestStay, ++ticksInYard[unit.id]);
        }
        return std::ssize(made) == wanted;
    });
    scene.atLeast("built", std::ssize(made), wanted);
    const std::int32_t lastBuilt = scene.now();
    // runUntilIdle takes and returns a tick of the clock, so lastBuilt is taken off to get a span.
    scene.atMost("ticks until the last one rests", scene.runUntilIdle(lastBuilt + 9000) - lastBuilt, 1500);
    scene.atMost("longest stay in the yard", longestStay, 300);

    // The door faces south, and the lane before it is as wide as the factory and twice as long.
    const CellRect lane{yard.x, yard.z, yard.width, 3 * yard.height};
    scene.atMost("at rest in the exit lane",
                 scene.count(made, [&](const Unit& unit) { return overlap(footprintOf(unit), lane); }), 0);
    scene.expectRest();
}

}  // namespace

// Each would wait for the others to move on.
void oneByOneIntoACrowd(NavScene& scene) {
    const Army army = scene.addArmy(scene.tank(), 120, 12, {100, 100});
    // A fixed seed gives the same goals in every run. They lie in 12 x 12 cells, where at most 36
    // tanks of 2 x 2 have room, so arrival is not judged.
    std::minstd_rand random(1);
    for (const std::int32_t id : army) {
        const int x = static_cast<int>(random() % 12), z = static_cast<int>(random() % 12);
        scene.send({id}, {112 + x, 108 + z});
    }
    // Well before anybody would give up.
    scene.atMost("ticks", scene.runUntilIdle(9000), nav::standDownTicks * 2 / 3);
    scene.expectRest();
}

void factory(NavScene& scene) { produce(scene, std::nullopt); }
void factoryWithRallyPoint(NavScene& scene) { produce(scene, Cell{140, 135}); }

}  // namespace vh::test::scenes
