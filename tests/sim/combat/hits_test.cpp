/*
 * Checks what a hit does to units, to the scripts and events of those involved, and to features
 * and wrecks on the ground. Range holds one weapon that a test adjusts before hit passes it to
 * applyHit, and lost tells how far a unit has dropped below its 500 health. Blasts from dying
 * units take another way: they wait in a queue of the world that applyDeathBlasts works off.
 */
#include "sim/combat/hits.h"

#include "sim/combat/corpses.h"
#include "sim/planes/features.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim::combat {
namespace {

struct Range : test::FlatWorld {
    Weapon weapon;

    Range() : FlatWorld(3) {
        for (const char* name : {"tank", "large", "immune"}) type(name).upright = true;
        weapon.defaultDamage = 100;
        // Measured across the blast, so it reaches 100 units from its middle.
        weapon.areaOfEffect = 200;
    }
    void hit(float x, float z, Unit* struck = nullptr, std::int32_t shooterId = 0) {
        applyHit(world, {.weapon = &weapon,
                         .x = x,
                         .z = z,
                         .shooterId = shooterId,
                         .struck = struck,
                         .point = Point3{Fixed::fromFloat(x), Fixed::fromInt(50), Fixed::fromFloat(z)},
                         .slot = 0});
    }
    // Rounding the health down rounds a fractional loss up, so the 62 expected below for 62.5 also
    // shows that damage is cut to a whole number before it is taken off.
    std::int32_t lost(std::int32_t id) { return 500 - world.unit(id)->health.floorInt(); }
};

TEST(Hits, WeakenTowardsTheEdgeOfTheBlast) {
    struct Case {
        float away;  // from the blast to the middle of the unit, which reaches 8 units to each side
        float atEdge;
        std::int32_t lost;
    };
    // Distance counts from the unit's near side: 58 away is 50 of the blast's 100. Half way out
    // the part above the edge value has shrunk to a quarter, so an edge of 0 gives 25 and an edge
    // of 0.5 gives 50 + 12.5, cut to 62. At 107 the side is 99 away and takes the full edge value;
    // at 108 it is 100 away and takes nothing.
    const Case cases[] = {
        {0, 0, 100},                                  // in the middle of it
        {58, 0, 25},                                  // half way out
        {58, 0.5f, 62}, {58, 1, 100}, {107, 1, 100},  // the last that it reaches
        {108, 1, 0},
    };
    for (const Case& each : cases) {
        Range range;
        range.weapon.edgeEffectiveness = each.atEdge;
        const std::int32_t id = range.add(range.type("tank"), 504 - each.away, 504, 1).id;
        range.hit(504, 504);
        EXPECT_EQ(range.lost(id), each.lost) << each.away << " away, " << each.atEdge << " at the edge";
    }
}

TEST(Hits, TouchOneUnitUnlessTheWeaponReachesFarther) {
    // Both times the neighbour is one unit from the hit: the struck unit covers x 468 to 532, the
    // other begins at 532, and the hit falls at 531. An area of 16 still spares the other, and 17
    // does not.
    for (const auto& [area, neighbour] : {std::pair{16, 0}, std::pair{17, 100}}) {
        Range range;
        range.weapon.areaOfEffect = static_cast<std::uint16_t>(area);
        range.weapon.edgeEffectiveness = 1;
        UnitType& large = range.type("large");
        large.footprintX = large.footprintZ = 4;  // covers many cells, and is hurt once
        const std::int32_t struck = range.add(large, 500, 500, 1).id,
                           beside = range.add(large, 564, 500, 1).id;
        range.hit(531, 500, range.world.unit(struck));
        EXPECT_EQ(range.lost(struck), 100);
        EXPECT_EQ(range.lost(beside), neighbour);
    }
}

TEST(Hits, TellTheShooterWhomItHasHurt) {
    Range range;
    const std::int32_t shooter = range.add(range.type("tank"), 500, 500, 0).id;
    const std::int32_t friendly = range.add(range.type("tank"), 520, 500, 0).id;
    const std::int32_t enemy = range.add(range.type("tank"), 540, 500, 1).id;
    range.weapon.edgeEffectiveness = 1;
    range.world.unit(shooter)->hits.kills = 10;
    // The blast is 10 units from the middle of the shooter, which is spared, and 10 kills raise
    // its 100 damage to 112 for the friend.
    range.hit(510, 500, nullptr, shooter);
    EXPECT_EQ(range.lost(shooter), 0);
    EXPECT_EQ(range.lost(friendly), 112) << "experience counts";
    EXPECT_EQ(range.world.unit(enemy)->hits.lastAttackerId, shooter);
    EXPECT_EQ(range.world.unit(shooter)->pendingEvents, 1U << 21) << "as much to its own side as to others";
    EXPECT_EQ(range.world.output.hitFx.front().newlyAttacked, (std::vector{friendly, enemy}));

    // Cleared so that the next hit's event shows alone. That hit is 132 units from the side of the
    // shooter, 112 from the friend's and 92 from the enemy's, so its reach of 100 finds just the
    // enemy.
    range.world.unit(shooter)->pendingEvents = 0;
    range.hit(640, 500, nullptr, shooter);
    EXPECT_EQ(range.world.unit(shooter)->pendingEvents, 1U << 24);
}

TEST(Hits, ParalyseWithoutHarm) {
    Range range;
    range.weapon.flags = 1U << static_cast<unsigned>(WeaponFlag::Paralyzer);
    UnitType& immune = range.type("immune");
    immune.immuneToParalyzer = true;
    const std::int32_t victim = range.add(range.type("tank"), 500, 500, 1).id;
    const std::int32_t other = range.add(immune, 500, 520, 1).id;
    range.hit(500, 500);
    EXPECT_EQ(range.lost(victim), 0);
    EXPECT_EQ(range.world.unit(victim)->hits.paralysis, 100);
    EXPECT_EQ(range.world.unit(other)->hits.paralysis, 0);
}

TEST(Hits, StartTheScriptOfAUnitThatSurvives) {
    using enum cob::Opcode;
    Range range;
    const UnitType& tank = range.scripted(
        "tank",
        {.scripts = {{"HitByWeapon", {PushLocal, 0, PopStatic, 0, PushLocal, 1, PopStatic, 1, Return}}},
         .statics = 2});
    Unit& unit = range.add(tank, 500, 500, 1);  // looks south
    range.hit(500, 540);
    // The hit starts the script, and this tick runs it; then the two arguments it was given can be
    // read from its statics.
    tickUnitScript(range.world, unit);
    const auto heard = scriptOf(range.world, unit).machine.statics();
    EXPECT_EQ(heard[0], -400) << "from in front";
    EXPECT_EQ(heard[1], 0);
    EXPECT_EQ(unit.weapons.weaponAnims.count, 1U);
}

TEST(Hits, BreakFeatures) {
    Range range;
    Terrain& terrain = range.world.terrain;
    FeatType rock, rubble, monument;
    rock.name = "rock";
    rock.damage = 150;
    // An index into featTypes below: a broken rock turns into rubble.
    rock.deadType = 1;
    rock.footprintX = rock.footprintZ = 2;
    rubble.name = "rubble";
    monument.name = "monument";
    monument.damage = 1;
    monument.indestructible = true;
    terrain.featTypes = {rock, rubble, monument};
    features::setMapPlacementFeatures(range.world, std::vector<std::uint16_t>(64 * 64, cell_code::empty), {},
                                      {}, {});
    const auto put = [&](std::int32_t type, std::int32_t cellX, std::int32_t size) {
        const std::int32_t id = 30 * 64 + cellX;
        features::addFeature(range.world, {.id = id,
                                           .x = Fixed::fromInt(16 * cellX + 8 * size),
                                           .z = Fixed::fromInt(16 * 30 + 8 * size),
                                           .footprintX = size,
                                           .footprintZ = size,
                                           .type = type});
        return id;
    };
    const std::int32_t near = put(0, 30, 2), far = put(0, 40, 2), lasting = put(2, 33, 1);
    const auto typeOf = [&](std::int32_t id) { return features::feature(range.world, id)->type; };
    // The near rock's middle is at 496, 496. A hit does 100 of its 150, so the first leaves it and
    // the second breaks it; counted for each of its four cells, the first would be enough. The far
    // rock's side is 144 units away, and the monument is in reach but indestructible.
    range.hit(496, 496);
    EXPECT_EQ(typeOf(near), 0) << "its four cells are one rock";
    range.hit(496, 496);
    EXPECT_EQ(typeOf(near), 1);
    EXPECT_EQ(typeOf(far), 0);
    EXPECT_EQ(typeOf(lasting), 2);
}

TEST(DeathBlasts, SpareTheWreckOfTheirOwnUnit) {
    Range range;
    FeatType wreck;
    wreck.name = "wreck";
    wreck.damage = 50;
    range.world.terrain.featTypes = {wreck};
    features::setMapPlacementFeatures(range.world, std::vector<std::uint16_t>(64 * 64, cell_code::empty), {},
                                      {}, {});
    for (const float x : {504.0f, 520.0f}) {
        Unit& dead = range.add(range.type("tank"), x, 504);
        dead.deathAge = 1;
        ASSERT_TRUE(corpses::placeCorpse(range.world, dead, 0));
    }
    const Unit& first = *range.world.unit(1);
    // The blast sits on the first wreck and 16 units from the second, with a weapon of 100 damage
    // against wrecks of 50. Naming the first unit as sourceUnit is what saves its wreck.
    range.world.combat.deathBlasts.push_back({.weapon = &range.weapon,
                                              .x = first.x,
                                              .y = first.groundHeight,
                                              .z = first.z,
                                              .owner = 0,
                                              .shooterId = 0,
                                              .sourceUnit = first.id});
    applyDeathBlasts(range.world);
    EXPECT_TRUE(range.world.combat.corpses.contains(1));
    EXPECT_FALSE(range.world.combat.corpses.contains(2));
    EXPECT_TRUE(range.world.combat.deathBlasts.empty());
}

}  // namespace
}  // namespace vh::sim::combat
