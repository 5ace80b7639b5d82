/*
 * Gives a test its own world over the demo's data, with files that exist only in memory laid on
 * top. The demo is mounted and its types are read once, on first use, and then shared by the
 * fixtures as constant data. Each fixture adds its own files before it starts a match and then
 * advances the world with run().
 */
#pragma once

#include "data/archives/installation.h"
#include "data/scenarios/crt.h"
#include "sim/commands/commands.h"
#include "sim/setup/match_setup.h"
#include "sim/setup/registry_setup.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"
#include "tests/support/data_set.h"

#include <algorithm>
#include <memory>

namespace vh::test {

// The demo's flat map of 64 by 64 cells under the name "stage", with files of the test's own beside it.
struct StagedMap {
    struct Demo {
        hpi::Vfs data = hpi::mountRetailRoot(demoInstallation(), {}, {});
        sim::TypeRegistry types;
        // Reads from data, which is declared before types and therefore already mounted.
        Demo() { sim::setupRegistry(types, data); }
    };
    static const Demo& demo() {
        static const Demo loaded;
        return loaded;
    }

    StagedMap() {
        (*files)["maps/stage.tnt"] = demo().data.read("maps/plainfield.tnt");
        data.base = &demo().data;
        // The map of files is shared, not copied, so what put() adds later is found as well.
        data.packageOverlay = files;
    }

    void put(const std::string& path, std::string_view text) {
        (*files)[path].assign(text.begin(), text.end());
    }
    void run(int ticks) {
        while (ticks-- > 0) world.tick();
    }
    void command(const net::Command& given) { sim::applyCommand(world, demo().types, given); }
    sim::Unit& unit(std::int32_t id) { return *world.unit(id); }
    std::ptrdiff_t living(int owner) const {
        return std::ranges::count_if(
            world.roster.units, [&](const sim::Unit& each) { return each.alive() && each.owner == owner; });
    }

    std::shared_ptr<hpi::FileMap> files = std::make_shared<hpi::FileMap>();
    hpi::Vfs data;
    sim::World world;
};

}  // namespace vh::test
