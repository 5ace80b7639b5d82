#include "platform/alloc_count.h"
#include "sim/combat/own_attacks.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/terrain.h"
#include "tests/sim/types/type_data.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// A gun is told to fire at an enemy. What its mod says about both may be anything; in each of these a tick
// took minutes, a sum overflowed, or the gun never fired.
TEST(StrangeNumbers, OfAModEndNoMatch) {
    struct Case {
        const char *unit, *weapon, *damage;
    };
    for (const Case& c : {Case{"", "", "50"},
                          {"", "range=999999; areaofeffect=65535;", "50"},
                          {"", "range=2147483647; weaponvelocity=2147483647;", "50"},
                          {"", "", "2147483647"},
                          {"sightdistance=2147483647; radardistance=2147483647;", "", "50"},
                          {"sightdistance=-2147483648; maneuverleashlength=2147483647;", "", "50"},
                          {"maxvelocity=2147483647; acceleration=32767; brakerate=32767;", "", "50"}}) {
        test::TypeData data;
        data.add("weapons/gun.tdf",
                 std::string("[GUN] { id=1; lineofsight=1; reloadtime=0.5; weaponvelocity=600; "
                             "weapontimer=3; range=500; ") +
                     c.weapon + " [DAMAGE] { default=" + c.damage + "; } }")
            .unit("tank", std::string("canmove=1; canattack=1; upright=1; maxvelocity=2; sightdistance=500; "
                                      "weapon1=gun; ") +
                              c.unit);
        TypeRegistry types;
        data.load(types);
        test::FlatWorld flat;
        buildNavClasses(flat.world.terrain, types.types());
        const UnitType& tank = *types.find("tank");
        UnitType& target = flat.type("target");
        target.maxDamage = 1000;
        target.upright = true;
        target.modelTop = 20 << 16;  // Shots would pass over a flat one.
        const std::int32_t gun = flat.add(tank, 300, 300).id, enemy = flat.add(target, 300, 500, 1).id;
        combat::attack(flat.world, gun, enemy, false);
        flat.run(90);
        const Unit* const left = flat.world.unit(enemy);
        EXPECT_TRUE(!left || left->health < Fixed::fromInt(1000)) << c.unit << c.weapon << c.damage;
    }
}

// The scripts of a mod can make each of thousands of turns last for seconds, and no turn needs memory.
TEST(StrangeNumbers, LetATickEndBetweenTwoTurnsOnceTheMatchIsGivenUp) {
    test::FlatWorld flat;
    flat.add(flat.type("tank"), 300, 300);
    platform::AllocCount count;
    const platform::AllocCount::Scope counting(&count);
    flat.run(1);
    count.refuseAll();
    EXPECT_THROW(flat.run(1), std::bad_alloc);
}

// Two shores with water between them that no tank crosses.
TEST(StrangeNumbers, ARangeBeyondTheMapIsSearchedOnlyOnTheMap) {
    constexpr std::int32_t side = 256;
    test::FlatWorld flat(1, side);
    std::vector<std::uint8_t> heights(side * side, 50);
    for (std::size_t row = 0; row < side; ++row)
        std::fill_n(heights.begin() + static_cast<std::ptrdiff_t>(row * side + 100), 40, std::uint8_t{0});
    setTerrain(flat.world.terrain, heights, side, side, 40);
    UnitType& tank = flat.type("tank");
    buildNavClasses(flat.world.terrain, flat.types);
    const auto leadsNear = [&](std::int32_t distance) {
        return pathLeadsNear(flat.world.terrain, tank, Fixed::fromInt(800), Fixed::fromInt(800),
                             Fixed::fromInt(2800), Fixed::fromInt(800), distance);
    };
    EXPECT_FALSE(leadsNear(1000));
    EXPECT_TRUE(leadsNear(1400));
    EXPECT_TRUE(leadsNear(65535));
}

}  // namespace
}  // namespace vh::sim
