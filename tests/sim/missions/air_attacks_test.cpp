/*
 * Calls the attack routines for aircraft directly, once a tick, and judges the path that the plane
 * flies. AirWar supplies the plane type, an attacker with an attack order already in its queue,
 * and fight(), which advances the clock and runs a callback instead of the world. The callback
 * makes the plane's next move and then measures distance, heading or the target its weapon holds.
 * Ground targets stay where they were put, and the enemy plane moves because its test steers it.
 */
#include "sim/missions/air_attacks.h"

#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "tests/support/flat_world.h"

#include <algorithm>
#include <cstdlib>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// Two planes' worth of sky, in which only the attack of one unit goes on.
struct AirWar : test::FlatWorld {
    AirWar() : FlatWorld(2, 256) {
        UnitType& plane = type("plane");
        plane.canFly = true;
        plane.maxVelocity = Fixed::fromInt(8);
        plane.turnRate = 900;
        plane.cruiseAlt = 100;
        plane.attackRunLength = 200;
        plane.weapons.resize(1);
        plane.weapons[0].range = 300;
    }

    Unit& attacker(float x, float z, std::int32_t targetId) {
        Unit& unit = add(type("plane"), x, z);
        Order& attack = unit.orders.emplace_back();
        attack.targetId = targetId;
        attack.base = true;
        return unit;
    }

    template <class Attack>
    void fight(int ticks, Attack&& attack) {
        for (int i = 0; i < ticks; ++i) {
            ++world.clock.tick;
            attack();
        }
    }
};

std::int64_t apart(const Unit& a, const Unit& b) {
    return static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(distanceSq(a.x, a.z, b.x, b.z))));
}

// How often the unit comes over the other, having been well away before.
class Passes {
  public:
    // Distances of 400, 40, 30, 200, 40, 310 and 45 make two passes: the second 40 does not count,
    // as the plane has not been more than 300 away since the first.
    void note(std::int64_t distance) {
        if (distance > 300) isAway = true;
        if (distance > 48 || !isAway) return;
        isAway = false;
        ++count;
    }
    int count = 0;

  private:
    bool isAway = true;
};

TEST(AirAttacks, FighterAndBomberComeOverTheirTargetAgainAndAgain) {
    for (const bool bombs : {false, true}) {
        AirWar war;
        const std::int32_t target = war.add(war.type("tank"), 2000, 2000, 1).id;
        Unit& plane = war.attacker(1000, 1500, target);
        Passes passes;
        bool hasAimed = false;
        war.fight(3000, [&] {
            const Unit& prey = *war.world.unit(target);
            if (bombs) {
                missions::tickAirStrike(war.world, plane, &prey);
            } else {
                missions::tickVhAirAttack(war.world, plane, &prey, false);
            }
            passes.note(apart(plane, prey));
            // One tick with the first weapon on the target is enough, whatever the slot holds at
            // the end.
            hasAimed |= plane.weapons.slotTarget[0] == target;
        });
        EXPECT_GE(passes.count, 4) << (bombs ? "bomber" : "fighter");
        EXPECT_TRUE(hasAimed);
        EXPECT_EQ(plane.orders.size(), 1U);
    }
}

// The bombs keep the speed of the plane: it lets go of them that much before its target.
TEST(AirAttacks, BombsAreAimedAheadOfTheTarget) {
    AirWar war;
    const std::int32_t target = war.add(war.type("tank"), 3000, 2000, 1).id;
    Unit& plane = war.attacker(300, 2000, target);
    std::int64_t releasedAt = 0;
    war.fight(1500, [&] {
        const Unit& prey = *war.world.unit(target);
        missions::tickAirStrike(war.world, plane, &prey);
        // Keeps the distance at which the weapon first gets its target; later runs do not change
        // it. Expected are 200 for the run and 40 ticks of 7.5 for the fall, so 500, give or take
        // 40.
        if (releasedAt == 0 && plane.weapons.slotTarget[0] == target) releasedAt = apart(plane, prey);
    });
    // 1.34 seconds to the ground at 7 to 8 map units a tick, and the run itself.
    EXPECT_NEAR(static_cast<double>(releasedAt), 200 + 40 * 7.5, 40);
}

TEST(AirAttacks, GunshipsHoverInReachAndFaceTheirTarget) {
    AirWar war;
    const std::int32_t target = war.add(war.type("tank"), 2000, 2000, 1).id;
    Unit& plane = war.attacker(1000, 1500, target);
    const Unit& prey = *war.world.unit(target);
    const auto attack = [&] { missions::tickVhAirAttack(war.world, plane, &prey, true); };
    // The approach, more than 1100 units, is left out of the measurement that follows.
    war.fight(600, attack);
    std::int64_t farthest = 0;
    int mostAside = 0;
    war.fight(600, [&] {
        attack();
        farthest = std::max(farthest, apart(plane, prey));
        const Bam there = retailDirection((prey.x - plane.x).raw(), (prey.z - plane.z).raw());
        // Angles wrap at 0x10000, and the cast to 16 signed bits gives the shorter way round:
        // 0x0100 against 0xFF00 is 0x0200 and not nearly a full circle. The limit of 0x2000 is 45
        // degrees.
        mostAside = std::max(mostAside, std::abs(static_cast<std::int16_t>(plane.heading - there)));
    });
    EXPECT_LE(farthest, 300);
    EXPECT_LT(mostAside, 0x2000);
}

TEST(AirAttacks, AFighterGetsBehindOneThatFliesStraight) {
    AirWar war;
    Unit& prey = war.add(war.type("plane"), 1500, 600, 1);
    const std::int32_t preyId = prey.id;
    Unit& plane = war.attacker(1000, 1000, preyId);
    // Looked up again by id, since the attacker has been added to the world in the meantime.
    Unit& bandit = *war.world.unit(preyId);
    bandit.maxSpeed = Fixed::fromInt(3);
    flight::changeFlightState(war.world, bandit, flight_state::airborne);
    int inSights = 0;
    war.fight(1000, [&] {
        // The point lies 3400 ahead of the start. At no more than 3 a tick the bandit covers 3000
        // in 1000 ticks, so it does not run out of straight way before the test ends.
        flight::steer(
            bandit,
            {{Fixed::fromInt(1500), Fixed::fromInt(150), Fixed::fromInt(4000)}, Fixed::fromInt(150), {}});
        flight::tickFlightBody(war.world, bandit);
        missions::tickAirToAir(war.world, plane, bandit);
        const Bam there = retailDirection((bandit.x - plane.x).raw(), (bandit.z - plane.z).raw());
        const int aside = std::abs(static_cast<std::int16_t>(plane.heading - there));
        inSights += apart(plane, bandit) < 300 && aside < 0x1000;
    });
    EXPECT_GT(inSights, 100) << "ticks in which it could fire, of 1000";
}

TEST(AirAttacks, AFlyerCirclesWhereItLostItsTarget) {
    AirWar war;
    const std::int32_t target = war.add(war.type("tank"), 2000, 2000, 1).id;
    Unit& plane = war.attacker(1900, 1500, target);
    flight::changeFlightState(war.world, plane, flight_state::airborne);
    ASSERT_TRUE(missions::seekLostTarget(war.world, plane, war.world.unit(target), false));
    ASSERT_TRUE(plane.orders.front().seekPoint);
    // Marks the target as dead by hand. As fight() does not run the world, the unit can still be
    // looked up below to tell where it was lost.
    war.world.unit(target)->deathAge = 0;
    war.fight(400, [&] { missions::tickSeekAttack(war.world, plane, false); });
    std::int64_t farthest = 0;
    int quarters = 0;
    war.fight(1500, [&] {
        missions::tickSeekAttack(war.world, plane, false);
        const Unit& lost = *war.world.unit(target);
        farthest = std::max(farthest, apart(plane, lost));
        // One bit for each quarter round the place: east adds 2 to its number and greater z adds
        // 1. A plane at greater x and smaller z sets bit 2, the value 4, and 15 means that it has
        // been in all four.
        quarters |= 1 << (2 * (plane.x > lost.x) + (plane.z > lost.z));
    });
    EXPECT_LT(farthest, 300 + 160 + 100);
    EXPECT_EQ(quarters, 15) << "all round the place";

    // What it does not look for: with orders waiting, it goes on to them.
    Unit& busy = war.attacker(1900, 1500, target);
    busy.orders.push_back(busy.orders.front());
    EXPECT_FALSE(missions::seekLostTarget(war.world, busy, nullptr, false));
}

}  // namespace
}  // namespace vh::sim
