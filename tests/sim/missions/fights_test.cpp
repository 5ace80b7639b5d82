#include "sim/missions/fights.h"

#include "sim/combat/own_attacks.h"
#include "sim/missions/suppress.h"
#include "sim/orders/entry.h"
#include "sim/planes/blocking.h"
#include "tests/sim/combat/arms.h"

#include <gtest/gtest.h>

namespace vh::sim::combat {
namespace {

using test::armed;
using test::FlatWorld;

// Two tanks that turn on the spot; the second is the enemy's.
struct Duel : FlatWorld {
    explicit Duel(float distance) {
        UnitType& tank = armed(*this, "tank", 150);
        tank.turnInPlaceRate = 2000;
        tank.standingMoveOrder = 1;
        tank.sightDistance = 400;
        UnitType& truck = type("truck");
        truck.maxDamage = 3000;
        add(tank, 100, 100);
        add(truck, 100 + distance, 100, 1);
        run(61);  // nobody looks for its way before
    }
    Unit& tank() { return world.roster.units[0]; }
    Unit& truck() { return world.roster.units[1]; }
    int distance() { return truck().x.floorInt() - tank().x.floorInt(); }
};

TEST(Attack, GoesNearStopsAndFiresUntilTheTargetIsGone) {
    Duel duel(500);
    attack(duel.world, duel.tank().id, duel.truck().id, false);
    duel.run(400);
    EXPECT_LE(duel.distance(), 150);
    EXPECT_GT(duel.distance(), 100) << "it stops as soon as it can fire";
    EXPECT_EQ(duel.tank().speed, Fixed());
    const Fixed health = duel.truck().health;
    duel.run(90);
    EXPECT_EQ((health - duel.truck().health).floorInt(), 90) << "a shot of 30 a second";

    // It follows when the target moves, and is free when there is none.
    orders::order(duel.world, duel.truck().id, 800, 100, false);
    duel.run(400);
    EXPECT_GT(duel.truck().x.floorInt(), 780);
    EXPECT_LE(duel.distance(), 150);
    duel.truck().health = Fixed::fromInt(1);
    duel.run(40);
    EXPECT_TRUE(duel.tank().orders.empty());
}

TEST(Attack, EndsWhenItHasBecomeSenseless) {
    struct Case {
        const char* what;
        void (*change)(Duel&);
        bool goesOn;
    };
    const Case cases[] = {
        {"nothing", [](Duel&) {}, true},
        {"the target is aboard", [](Duel& d) { d.truck().carrierId = 1; }, false},
        {"it has left the zone",
         [](Duel& d) {
             Order& o = d.tank().orders.front();
             o.zoneAttack = true, o.zoneRadius = 50, o.zoneX = 49, o.zoneZ = 100;
         },
         false},
        {"it became a friend, and nobody has said to attack it",
         [](Duel& d) {
             d.tank().orders.front().autoAttack = true;
             d.world.roster.players[1].team = 0;
         },
         false},
        {"a tower does not follow", [](Duel& d) { d.type("tank").mobile = false; }, false},
    };
    for (const Case& c : cases) {
        Duel duel(400);
        attack(duel.world, duel.tank().id, duel.truck().id, false);
        c.change(duel);
        missions::tickCombat(duel.world, duel.tank());
        EXPECT_EQ(!duel.tank().orders.empty(), c.goesOn) << c.what;
    }
}

TEST(Attack, OfTheCommandersGunIsOneShotAndWaitsForIt) {
    Duel duel(100);
    UnitType& commander = duel.type("tank");
    commander.canDgun = true;
    commander.weapons = {test::beam(150), test::beam(150), test::beam(150)};
    commander.weapons[2].flags |= test::flag(WeaponFlag::CommandFire);
    commander.weapons[2].defaultDamage = 1000;
    duel.tank().standing.fireOrder = 0;
    duel.tank().weapons.reloadLeft[2] = 20;
    const Fixed health = duel.truck().health;
    ASSERT_TRUE(missions::dgun(duel.world, duel.tank().id, duel.truck().id, false, 0, 0));
    duel.run(15);
    EXPECT_EQ(duel.truck().health, health) << "still loading";
    duel.run(60);
    EXPECT_EQ((health - duel.truck().health).floorInt(), 1000);
    EXPECT_TRUE(duel.tank().orders.empty());
}

TEST(OwnAttacks, ObeyTheStandingOrders) {
    struct Case {
        int moveOrder, fireOrder;
        bool commanded;
        std::size_t orders;  // the attack, and the way back from it
    };
    for (const Case& c : {Case{0, 2, false, 0},
                          {0, 2, true, 1},
                          {1, 2, false, 2},
                          {1, 2, true, 1},
                          {2, 2, false, 1},
                          {2, 0, false, 0}}) {
        Duel duel(300);
        duel.tank().standing.moveOrder = static_cast<std::uint8_t>(c.moveOrder);
        duel.tank().standing.fireOrder = static_cast<std::uint8_t>(c.fireOrder);
        EXPECT_EQ(retailIssueAutoAttack(duel.world, duel.tank(), duel.truck().id, c.commanded),
                  c.orders != 0);
        ASSERT_EQ(duel.tank().orders.size(), c.orders) << c.moveOrder << c.commanded;
        if (c.orders == 0) continue;
        EXPECT_EQ(duel.tank().orders.front().targetId, duel.truck().id);
        EXPECT_EQ(duel.tank().orders.back().x, Fixed::fromInt(c.orders == 2 ? 100 : 0));
    }
}

TEST(OwnAttacks, ReachAsFarAsTheLeashOfThePost) {
    Duel duel(300);
    const auto attacks = [&](int reach) {
        duel.tank().orders.clear();
        return retailMissionAttack(duel.world, duel.tank(), duel.truck().id, MissionAttack::Standby,
                                   MissionLeash{.x = 100, .z = 100, .reach = reach});
    };
    EXPECT_FALSE(attacks(300));
    EXPECT_TRUE(attacks(301));
}

TEST(OwnAttacks, NoBomberGoesForAPlane) {
    Duel duel(300);
    UnitType& bomber = duel.type("tank");
    bomber.canFly = true;
    bomber.weapons[0].flags |= test::flag(WeaponFlag::Dropped);
    EXPECT_TRUE(retailAttackMissionExists(duel.world, duel.tank(), duel.truck()));
    duel.type("truck").canFly = true;
    EXPECT_FALSE(retailAttackMissionExists(duel.world, duel.tank(), duel.truck()));
}

}  // namespace
}  // namespace vh::sim::combat
