/*
 * Checks the count a unit keeps of shots that failed to get through to its target. Each case fills
 * in the record of five such shots by hand, reports one more impact through noteShotImpact and
 * looks at the count afterwards. The first test varies who was struck and who moved, the second
 * what kind of plant the shot ended on.
 */
#include "sim/combat/hits.h"
#include "sim/planes/features.h"
#include "tests/support/flat_world.h"

#include <cstdint>
#include <gtest/gtest.h>
#include <vector>

namespace vh::sim::combat {
namespace {

// Five shots at the target have already ended on something that stands for ever.
TEST(BlockedShots, CountWhileNothingChanges) {
    enum Change { nothing, hitsTarget, hitsAnother, harmsTarget, targetDrives, shooterMoved };
    struct Case {
        const char* what;
        std::int32_t impactX;
        Change change;
        int count;
    };
    // Starting from 5, a count of 6 means one more blocked shot, 5 that the shot told nothing, 0
    // that the way is held to be open again, and 1 that counting began anew.
    const Case cases[] = {
        // the shooter stands at 100, the target at 500
        {"just before the target", 470, nothing, 6},
        {"beyond it", 600, nothing, 6},
        {"half way", 300, nothing, 6},
        {"into the target", 490, hitsTarget, 0},
        {"into somebody else", 470, hitsAnother, 5},
        {"the blast reached it", 470, harmsTarget, 0},
        {"the target gets away", 470, targetDrives, 0},
        {"from another place", 470, shooterMoved, 1},
    };
    for (const Case& each : cases) {
        test::FlatWorld flat;
        const UnitType& tank = flat.type("tank");
        // Units get the ids 1, 2 and 3 in this order, and the lines below rely on it: shooter,
        // target, bystander.
        for (const auto& [x, owner] : {std::pair{100.0f, 0}, {500.0f, 1}, {700.0f, 1}})
            flat.add(tank, x, 500, owner);
        Unit &shooter = *flat.world.unit(1), &target = *flat.world.unit(2);
        // The record holds where both stood when the shots were counted. With 80 noted for a
        // shooter that stands at 100, the five old shots belong to another place and only the new
        // one counts.
        shooter.blocked = {.noArcTargetId = 2,
                           .noArcCount = 5,
                           .noArcShooterX = static_cast<std::int16_t>(each.change == shooterMoved ? 80 : 100),
                           .noArcShooterZ = 500,
                           .noArcTargetX = 500,
                           .noArcTargetZ = 500};
        if (each.change == targetDrives) target.speed = Fixed::fromInt(1);
        // The last argument of noteShotImpact is the target's health before the blast; a value
        // other than its present health stands for harm done.
        const Fixed before = each.change == harmsTarget ? Fixed::fromInt(501) : target.health;
        const std::int32_t struck = each.change == hitsTarget ? 2 : each.change == hitsAnother ? 3 : 0;
        noteShotImpact(flat.world, 1, 2, {}, {Fixed::fromInt(each.impactX), {}, Fixed::fromInt(500)}, struck,
                       before);
        EXPECT_EQ(shooter.blocked.noArcCount, each.count) << each.what;
    }
}

// Some plants come up again as another kind whenever they are broken, and would hold a gun for ever.
TEST(BlockedShots, CountOnWhatIsNeverGone) {
    constexpr std::int32_t nothing = -1;
    struct Case {
        const char* what;
        std::int32_t broken, burnt;  // number of the type that remains
        int fireStarter;
        int count;
    };
    // Type 0 is the plant itself and 1 the other kind. Reeds broken by a plain gun go 0, 1, 0
    // without end, so the count rises to 6; with a fire starter they burn to nothing, so it drops
    // to 0.
    const Case cases[] = {
        {"a bush that breaks", nothing, 0, 0, 0},
        {"reeds that come up again", 1, nothing, 0, 6},
        {"reeds that burn down", 1, nothing, 30, 0},
        {"heather that fire renews", nothing, 1, 30, 6},
    };
    for (const Case& each : cases) {
        test::FlatWorld flat;
        const UnitType& tank = flat.type("tank");
        flat.add(tank, 100, 500, 0);
        flat.add(tank, 500, 500, 1);
        Unit& shooter = *flat.world.unit(1);
        shooter.blocked = {.noArcTargetId = 2,
                           .noArcCount = 5,
                           .noArcShooterX = 100,
                           .noArcShooterZ = 500,
                           .noArcTargetX = 500,
                           .noArcTargetZ = 500};
        FeatType plant;
        plant.flamable = plant.burns = true;
        plant.damage = 10;
        plant.deadType = each.broken;
        plant.burntType = each.burnt;
        FeatType other = plant;
        (each.broken == 1 ? other.deadType : other.burntType) = 0;
        flat.world.terrain.featTypes = {plant, other};
        features::setMapPlacementFeatures(flat.world, std::vector<std::uint16_t>(64 * 64, cell_code::empty),
                                          {}, {}, {});
        // Cells are 16 wide, so the middle of cell 18, 31 is at 18 * 16 + 8 = 296 and 31 * 16 + 8
        // = 504, where the shot ends.
        const Cell cell{18, 31};
        features::addFeature(flat.world,
                             {.id = static_cast<std::int32_t>(flat.world.terrain.landNav.indexOf(cell)),
                              .x = Fixed::fromInt(296),
                              .z = Fixed::fromInt(504),
                              .type = 0});
        Weapon gun;
        gun.fireStarter = each.fireStarter;
        noteShotImpact(flat.world, 1, 2, gun, {Fixed::fromInt(296), {}, Fixed::fromInt(504)}, 0,
                       flat.world.unit(2)->health);
        EXPECT_EQ(shooter.blocked.noArcCount, each.count) << each.what;
    }
}

}  // namespace
}  // namespace vh::sim::combat
