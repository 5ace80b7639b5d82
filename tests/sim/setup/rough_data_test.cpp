/*
 * Describes an installation as a map of short texts and compares two installations through it.
 * gameOf writes one entry for a side, a random world or a unit type, the types coming from a
 * registry that setupRegistry has just filled. The test describes a rough installation in a
 * temporary folder, then the demo, and expects the texts of the demo in both.
 */
#include "data/archives/installation.h"
#include "data/archives/sides.h"
#include "data/generator/generate.h"
#include "data/generator/worlds.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "tests/support/data_set.h"
#include "tests/support/rough_installation.h"
#include "tests/support/temp_folder.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// What a player would miss if a file or a key were not understood.
std::map<std::string, std::string> gameOf(const hpi::Vfs& data) {
    std::map<std::string, std::string> game;
    // The sides are global and do not come from the argument, so gameOf must run before another
    // installation is mounted.
    for (int side = 0; side < sides::count(); ++side)
        game["side " + std::to_string(side)] = sides::at(side).name + " with " + sides::commander(side);
    for (std::uint8_t world = 0; world < mapgen::worlds::count; ++world)
        game["random " + std::string(mapgen::worldKey(world))] =
            mapgen::worldAvailable(world, data) ? "offered" : "missing";

    TypeRegistry types;
    setupRegistry(types, data);
    for (const auto& [name, type] : types.types()) {
        std::string& unit = game[name];
        for (const Weapon& weapon : type.weapons)
            unit += "fires " + weapon.key + " from " + std::to_string(weapon.slot) + ", ";
        if (type.selfDestructWeapon) unit += "ends as " + type.selfDestructWeapon->key + ", ";
        for (const std::string& product : type.buildOptions) unit += "builds " + product + ", ";
        unit += "climbs " + std::to_string(type.maxSlope) + ", wades " + std::to_string(type.maxWaterDepth) +
                ", has " + std::to_string(type.modelPieces.size()) + " pieces";
    }
    return game;
}

TEST(RoughInstallation, GivesTheGameOfTheDemo) {
    const test::TempFolder folder;
    test::writeRoughInstallation(folder.path);
    const auto rough = gameOf(hpi::mountRetailRoot(folder.path, {}, {}));
    const auto demo = gameOf(hpi::mountRetailRoot(test::demoInstallation(), {}, {}));
    // An entry that the rough installation lacks reads as "nothing", so the test names what was
    // lost and goes on to the next one, where a bare at() would throw.
    for (const auto& [what, text] : demo)
        EXPECT_EQ(rough.contains(what) ? rough.at(what) : "nothing", text) << what;
}

}  // namespace
}  // namespace vh::sim
