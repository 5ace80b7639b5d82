#include "sim/setup/registry_setup.h"

#include "sim/types/type_registry.h"
#include "tests/support/data_set.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// A map brings units of its own: its players would otherwise simulate another game than their server.
TEST(SetupRegistry, TakesTypesFromModsButNotFromMaps) {
    hpi::Vfs data = test::dataSet({{"units/tank.fbi", "[UNITINFO] { unitname=tank; maxdamage=50; }"}});
    data.packageOverlay = std::make_shared<const hpi::FileMap>(
        *test::dataSet({{"units/tank.fbi", "[UNITINFO] { unitname=tank; maxdamage=9999; }"},
                        {"units/extra.fbi", "[UNITINFO] { unitname=extra; }"}})
             .modOverlay);
    TypeRegistry registry;
    setupRegistry(registry, data);
    ASSERT_EQ(registry.types().size(), 1u);
    EXPECT_EQ(registry.find("tank")->maxDamage, 50);

    // Other mods for the next match: nothing of the last ones stays.
    setupRegistry(registry, test::dataSet({{"units/truck.fbi", "[UNITINFO] { unitname=truck; }"}}));
    EXPECT_EQ(registry.find("tank"), nullptr);
    EXPECT_EQ(registry.types().size(), 1u);
}

}  // namespace
}  // namespace vh::sim
