/*
 * Runs a flat world tick by tick and counts what the weather does to it. The storm tests share one
 * fixture, which sets the storm up in its constructor and then adds up the impacts seen after each
 * tick. The sea test floods the map instead and compares the health of two units.
 */
#include "sim/planes/weather.h"

#include "sim/commands/power_codes.h"
#include "sim/planes/terrain.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

struct Storm : test::FlatWorld {
    Weapon cinder;
    int fallen = 0;

    Storm(float density, bool enabled) {
        cinder.weaponVelocity = Fixed::fromInt(8);
        cinder.defaultDamage = 10;
        weather::setMeteorStorm(world, {.weapon = &cinder,
                                        .radius = 100,
                                        .density = density,
                                        .duration = 2,
                                        .interval = 10,
                                        .enabled = enabled});
    }
    // The count carries over from call to call, which is why the tests expect running totals.
    int fallenAfter(int ticks) {
        for (int i = 0; i < ticks; ++i) {
            run(1);
            fallen += static_cast<int>(world.output.hitFx.size());
        }
        return fallen;
    }
};

TEST(Weather, RainsMeteorsForAWhileAndThenRests) {
    constexpr int fall = 65;  // ticks from the sky to the ground
    Storm storm(3, true);     // one every ten ticks, six in all
    EXPECT_EQ(storm.fallenAfter(299 + fall), 0);
    EXPECT_EQ(storm.fallenAfter(60), 6);
    // The first storm begins at tick 300 and is over by 360, so the next begins at 660 and its
    // first meteor lands at 725. This call ends on tick 724, one short of that.
    EXPECT_EQ(storm.fallenAfter(299 + 1), 6) << "ten seconds after the last storm the next begins";
    EXPECT_EQ(storm.fallenAfter(60), 12);
    EXPECT_TRUE(storm.world.combat.projectiles.empty());
}

TEST(Weather, SendsAStormOnDemandWhereTheMatchAllowsIt) {
    Storm storm(3, false);
    EXPECT_EQ(storm.fallenAfter(400), 0);
    applyPowerCode(storm.world, 0, net::PowerCode::Meteors, 0, 0);
    EXPECT_EQ(storm.fallenAfter(200), 0);
    // The code refused above must leave nothing behind: only the second call counts, so six fall
    // and not twelve.
    storm.world.rules.powerCodes = true;
    applyPowerCode(storm.world, 0, net::PowerCode::Meteors, 0, 0);
    EXPECT_EQ(storm.fallenAfter(200), 6);
}

TEST(Weather, LetsTheSeaEatWhatStandsInIt) {
    test::FlatWorld flat;
    // Ground at 50 under a sea at 60 leaves both units in water 10 deep.
    setTerrain(flat.world.terrain, std::vector<std::uint8_t>(64 * 64, 50), 64, 64, 60);
    flat.world.rules.waterDamage = 7;
    flat.type("tank").upright = true;
    flat.type("ship").floater = true;
    const std::int32_t tank = flat.add(flat.type("tank"), 300, 300).id,
                       ship = flat.add(flat.type("ship"), 400, 300).id;
    flat.run(60);
    EXPECT_EQ(flat.world.unit(tank)->health, Fixed::fromInt(500 - 2 * 7));
    EXPECT_EQ(flat.world.unit(ship)->health, Fixed::fromInt(500));
}

}  // namespace
}  // namespace vh::sim
