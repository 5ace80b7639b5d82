/*
 * Plays out what follows when a unit dies: its script's answer, the wreck and its decay, the
 * blast, the score, passengers, and trees that burn. Death comes in two steps, damage that brings
 * health down and then sweepDeath, which acts on the recorded cause; some tests write health and
 * cause by hand to reach a case directly. Battlefield and Wood prepare the feature types on a map
 * of 64 by 64 cells, and run lets time pass in ticks.
 */
#include "sim/combat/death.h"

#include "sim/combat/corpses.h"
#include "sim/combat/hits.h"
#include "sim/missions/transports.h"
#include "sim/planes/features.h"
#include "sim/planes/terrain.h"
#include "sim/units/cargo.h"
#include "tests/support/flat_world.h"

#include <functional>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using enum cob::Opcode;
using test::Code;

// These are positions in featTypes, so they have to match the order in which Battlefield fills
// that list.
constexpr std::int32_t wreck = 0, heap = 1;

// Tanks leave a wreck that can be broken into a heap, and explode.
struct Battlefield : test::FlatWorld {
    explicit Battlefield(std::uint8_t ground = 50, std::int32_t seaLevel = 0) {
        setTerrain(world.terrain, std::vector<std::uint8_t>(64 * 64, ground), 64, 64, seaLevel);
        features::setMapPlacementFeatures(world, std::vector<std::uint16_t>(64 * 64, cell_code::empty), {},
                                          {}, {});
        FeatType whole, broken;
        whole.name = "wreck";
        whole.footprintX = whole.footprintZ = 2;
        whole.blocking = true;
        whole.decomposeTicks = 42;
        whole.deadType = heap;
        broken.name = "heap";
        world.terrain.featTypes = {whole, broken};
        for (const char* name : {"tank", "bunker"}) world.terrain.corpseTypes[name] = wreck;
    }
    // One whose script gives this answer when it is killed.
    UnitType& tank(std::int64_t leaves = 1, const Code& dying = {}) {
        // The script answers through local 1. Its code is five words long, so a Dying script added
        // behind it begins at word 5, which the endless script below depends on.
        test::ScriptSource source{.scripts = {{"Killed", {PushConst, leaves, PopLocal, 1, Return}}}};
        if (!dying.empty()) source.scripts.emplace_back("Dying", dying);
        UnitType& type = scripted("tank", source);
        type.maxDamage = 100;
        type.footprintX = type.footprintZ = 2;
        // The type keeps a pointer to a weapon inside this field, so the field must not be copied
        // or moved once tank has been called.
        type.deathWeapon = &explosion;
        type.selfDestructWeapon = &bigExplosion;
        return type;
    }
    void kill(std::int32_t id) {
        Unit& unit = *world.unit(id);
        // A blow of 1000 is far more than the 100 a tank can take. The sweep follows at once, so
        // the death is dealt with before the next tick runs.
        combat::vhDamageRecord(world, nullptr, unit, 1000, combat::damage_kind::script);
        combat::sweepDeath(world, unit);
    }
    const CorpseFootprint* corpseOf(std::int32_t id) const {
        const auto found = world.combat.corpses.find(id);
        return found == world.combat.corpses.end() ? nullptr : &found->second;
    }
    bool isBlocked(Cell cell) const {
        return world.terrain.landNav.blocked(world.terrain.landNav.indexOf(cell));
    }
    Weapon explosion, bigExplosion;
};

TEST(Death, ScriptsPickWhatIsLeft) {
    // Each answer above 1 goes one step further down the chain of deadType: 1 leaves the wreck, 2
    // the heap it breaks into, and 3 runs past the end and leaves nothing.
    for (const auto& [answer, left] : {std::pair{0, -1}, {1, wreck}, {2, heap}, {3, -1}}) {
        Battlefield field;
        const std::int32_t id = field.add(field.tank(answer), 160, 160).id;
        field.kill(id);
        const CorpseFootprint* const corpse = field.corpseOf(id);
        EXPECT_EQ(corpse ? corpse->featureType : -1, left) << answer;
        // A unit of two cells at 160 covers cells 9 and 10 both ways. Of the two kinds of remains
        // only the wreck blocks them, while the blast comes with every answer.
        EXPECT_EQ(field.isBlocked({9, 9}), left == wreck);
        EXPECT_EQ(field.world.combat.deathBlasts.size(), 1U);
    }
}

TEST(Death, WrecksRotAndTakeTheRecordWithThem) {
    Battlefield field;
    const std::int32_t id = field.add(field.tank(), 160, 160).id;
    field.kill(id);
    // The player's count drops at the death itself, though the unit's record stays as long as the
    // wreck does.
    EXPECT_EQ(field.world.roster.players[0].stats.unitCount, 0);
    // The wreck is still there after 99 ticks, beyond its 42 ticks of decomposing, and goes on the
    // hundredth together with the unit.
    field.run(42 + 57);
    EXPECT_TRUE(field.corpseOf(id));
    field.run(1);
    EXPECT_FALSE(field.world.unit(id));
    EXPECT_FALSE(field.corpseOf(id));
    EXPECT_FALSE(field.isBlocked({9, 9}));
    EXPECT_FALSE(features::anchorAt(field.world.terrain, {9, 9}));
}

TEST(Death, AWreckThatNeverRotsOutlivesItsUnit) {
    Battlefield field;
    // With 0 the wreck stays for good. The unit's record has to stay with it, even at the great
    // age set below.
    field.world.terrain.featTypes[wreck].decomposeTicks = 0;
    const std::int32_t id = field.add(field.tank(), 160, 160).id;
    field.kill(id);
    field.world.unit(id)->deathAge = 40000;
    field.run(2);
    ASSERT_TRUE(field.world.unit(id));
    // The middle of cell 10, 10 is at 168, so the rock touches only one of the wreck's four cells.
    // The whole wreck has to give way, which is why cell 9, 9 is looked at.
    Feature rock{.x = Fixed::fromInt(168), .z = Fixed::fromInt(168), .type = heap};
    EXPECT_TRUE(features::addFeature(field.world, rock));
    EXPECT_FALSE(field.isBlocked({9, 9})) << "what takes its place clears it away";
    field.run(1);
    EXPECT_FALSE(field.world.unit(id));
}

TEST(Death, GoesByItsCause) {
    using namespace death_cause;
    struct Case {
        const char* what;
        std::uint8_t cause, damageKind;
        int severity;
        const char* explosion;
    };
    // Severity is half of the overkill, 50 / 2 = 25, for causes that leave a wreck. The kind of
    // the last damage picks the blast: kind 3 sets off the suicide weapon even in a passenger
    // whose carrier was lost.
    const Case cases[] = {
        {"shot: half of the damage to spare", 1, 1, 25, "death"},
        {"blown up", selfDestruct, 3, 25, "suicide"},
        {"with its transport", carrierLost, 6, 25, "death"},
        {"with a transport that blew itself up", carrierLost, 3, 25, "suicide"},
        {"a frame left to decay", givenUp, 0, 0, ""},
        {"a building that is a feature", becameFeature, 0, 0, ""},
        {"an unknown cause", 99, 0, 0, ""},
    };
    for (const Case& c : cases) {
        Battlefield field;
        Unit& unit = field.add(field.tank(), 160, 160);
        // Written by hand instead of through vhDamageRecord, so that cause and kind of damage can
        // be combined freely.
        unit.health = Fixed::fromInt(-50);
        unit.death.overkill = Fixed::fromInt(50);
        unit.death.deathCause = c.cause;
        unit.hits.lastDamageKind = c.damageKind;
        combat::sweepDeath(field.world, unit);
        EXPECT_EQ(unit.death.wreckSeverity, c.severity) << c.what;
        const auto& blasts = field.world.combat.deathBlasts;
        const char* const seen = blasts.empty()                              ? ""
                                 : blasts.front().weapon == &field.explosion ? "death"
                                                                             : "suicide";
        EXPECT_STREQ(seen, c.explosion) << c.what;
        // A building that became a feature is the one case with a corpse entry but no severity, as
        // the feature is what remains of it.
        EXPECT_EQ(field.corpseOf(unit.id) != nullptr, c.severity != 0 || c.cause == becameFeature) << c.what;
    }
}

TEST(Death, WaitsForTheScriptThatPlaysIt) {
    struct Case {
        const char* what;
        Code dying;
        int ticks;
    };
    // Sleep counts milliseconds and 30 ticks make a second, so 1000 gives 30 ticks and 100 gives
    // 3. A script that never ends is cut off after 1800 ticks, a minute. A division by zero ends
    // the wait, and so does setting unit value 26 to 1, although that script sleeps on.
    const Case cases[] = {
        {"a second", {PushConst, 1000, Sleep, Return}, 30},
        {"for ever", {PushConst, 1000, Sleep, Jump, 0}, 1800},
        {"a fault", {PushConst, 100, Sleep, PushConst, 0, PushConst, 0, Div, Return}, 3},
        {"ended by hand",
         {PushConst, 100, Sleep, PushConst, 26, PushConst, 1, SetUnitValue, PushConst, 9000, Sleep, Return},
         3},
    };
    for (const Case& c : cases) {
        Battlefield field;
        Code dying = c.dying;
        // Jump takes a place counted from the start of all the code and not of its own script, so
        // the 0 in the table would lead into Killed. Word 4 is the operand of Jump.
        if (c.ticks == 1800) dying[4] = 5;  // where "Dying" begins, behind "Killed"
        const std::int32_t id = field.add(field.tank(1, dying), 160, 160).id;
        field.kill(id);
        // The limit of 3000 lies well above the longest wait of 1800, so a corpse that never comes
        // fails the test instead of hanging it.
        int ticks = 0;
        while (ticks < 3000 && !field.corpseOf(id)) field.run(1), ++ticks;
        EXPECT_NEAR(ticks, c.ticks, 1) << c.what;
    }
}

TEST(Death, SelfDestructionCanBeCalledOff) {
    Battlefield field;
    UnitType& tank = field.tank();
    tank.selfDestructCountdown = 2;
    const std::int32_t doomed = field.add(tank, 160, 160).id, spared = field.add(tank, 300, 160).id;
    combat::toggleSelfDestruct(field.world, doomed);
    combat::toggleSelfDestruct(field.world, spared);
    // Both are counting down when the second is called off halfway. The doomed one must still live
    // after 60 ticks and be dead by 76, while the spared one is looked at after 136.
    field.run(30);
    combat::toggleSelfDestruct(field.world, spared);
    field.run(30);
    EXPECT_TRUE(field.world.unit(doomed)->alive());
    field.run(16);
    EXPECT_FALSE(field.world.unit(doomed)->alive());
    field.run(60);
    EXPECT_TRUE(field.world.unit(spared)->alive());
}

TEST(Death, OfACommanderEndsItsArmy) {
    for (const bool goesOn : {false, true}) {
        Battlefield field;
        field.world.rules.commanderDeathContinues = goesOn;
        UnitType& commander = field.type("commander");
        commander.commander = true;
        const std::int32_t soldier = field.add(field.tank(), 100, 100).id,
                           leader = field.add(commander, 200, 200).id,
                           enemy = field.add(field.tank(), 300, 100, 1).id;
        // Kills lessen ordinary damage, so a soldier with many of them shows that the blow for the
        // lost commander ignores experience.
        field.world.unit(soldier)->hits.kills = 100;  // no experience saves it
        field.kill(leader);
        // No tick has run since the leader was killed: the army falls within that same call, and
        // only the leader's own side.
        EXPECT_EQ(field.world.unit(soldier)->health > Fixed(), goesOn);
        EXPECT_GT(field.world.unit(enemy)->health, Fixed());
    }
}

TEST(Death, CreditsWhoDidIt) {
    Battlefield field;
    field.tank();
    const std::int32_t killer = field.add(field.type("tank"), 100, 100, 1).id,
                       victim = field.add(field.type("tank"), 200, 100).id,
                       own = field.add(field.type("tank"), 300, 100).id;
    const auto strike = [&](std::int32_t by, std::int32_t id) {
        combat::vhDamageRecord(field.world, field.world.unit(by), *field.world.unit(id), 1000, 1);
        combat::sweepDeath(field.world, *field.world.unit(id));
    };
    // The killer belongs to player 1, the other two to player 0. Each gets one kill for an enemy;
    // the last unit, which destroys itself, adds to player 0's losses but earns nothing.
    strike(killer, victim);
    strike(own, killer);
    strike(own, own);
    const auto& players = field.world.roster.players;
    EXPECT_EQ(players[1].stats.kills, 1);
    EXPECT_EQ(players[0].stats.kills, 1);
    EXPECT_EQ(players[0].stats.losses, 2);
    EXPECT_EQ(field.world.unit(killer)->hits.kills, 1);
}

TEST(Death, TakesPassengersAlong) {
    Battlefield field;
    field.tank();
    const std::int32_t truck = field.add(field.type("truck"), 200, 200).id,
                       inside = field.add(field.type("tank"), 240, 200).id,
                       beside = field.add(field.type("tank"), 300, 200).id;
    attachCargo(field.world, *field.world.unit(truck), *field.world.unit(inside), -1);
    field.kill(truck);
    const Unit& passenger = *field.world.unit(inside);
    EXPECT_LE(passenger.health, Fixed());
    EXPECT_EQ(passenger.carrierId, 0);
    // The cause is passed on as a lost carrier, which tells it from a death by the blast; the tank
    // standing beside must come away alive.
    EXPECT_EQ(passenger.death.deathCause, death_cause::carrierLost);
    EXPECT_GT(field.world.unit(beside)->health, Fixed());
}

// Taken apart, or taken away by a mission: its passengers have done nothing to go with it. At sea they cannot
// stand.
TEST(Death, InPeaceSetsPassengersFree) {
    // Both causes are peaceful ones, and each is tried on land and with the sea at 200 over ground
    // at 50.
    for (const std::uint8_t cause : {death_cause::reclaimed, std::uint8_t{0}})
        for (const bool atSea : {false, true}) {
            Battlefield field(50, atSea ? 200 : 0);
            field.type("plane").canFly = true;
            const std::int32_t truck = field.add(field.type("truck"), 200, 200).id,
                               tank = field.add(field.tank(), 240, 200).id,
                               plane = field.add(field.type("plane"), 280, 200).id;
            for (const std::int32_t id : {tank, plane})
                attachCargo(field.world, *field.world.unit(truck), *field.world.unit(id), -1);
            Unit& carrier = *field.world.unit(truck);
            // Set directly, as a blow through vhDamageRecord would make this a violent death that
            // takes the passengers along.
            carrier.health = Fixed();
            carrier.death.deathCause = cause;
            combat::sweepDeath(field.world, carrier);
            // The tank lives only where it can stand. It is off its carrier either way, and the
            // plane takes to the air in both places.
            EXPECT_EQ(field.world.unit(tank)->health > Fixed(), !atSea);
            EXPECT_EQ(field.world.unit(tank)->carrierId, 0);
            EXPECT_GT(field.world.unit(plane)->health, Fixed());
            EXPECT_EQ(field.world.unit(plane)->flightState, flight_state::airborne);
        }
}

TEST(Death, BuildingsGiveTheirGroundBack) {
    Battlefield field;
    UnitType& bunker = field.type("bunker");
    // A type that cannot move counts as a building and holds the ground it stands on.
    bunker.maxVelocity = Fixed();
    bunker.footprintX = bunker.footprintZ = 2;
    const std::int32_t id = field.add(bunker, 160, 160).id;
    field.kill(id);
    // The field names a wreck for bunkers too, but the cells must end up neither blocked nor
    // taken.
    EXPECT_FALSE(field.isBlocked({9, 9}));
    EXPECT_EQ(field.world.movement.groundCells[field.world.terrain.landNav.indexOf({9, 9})], 0);
}

// ---------------------------------------------------------------------------------------------------------

TEST(Corpses, SinkToTheBottomOrFadeOnTheWay) {
    for (const std::uint8_t floor : {0, 10}) {
        Battlefield field(floor, 30);
        // Without decay, only the sinking can remove the wreck.
        field.world.terrain.featTypes[wreck].decomposeTicks = 0;
        UnitType& boat = field.tank();
        boat.canHover = true;
        const std::int32_t id = field.add(boat, 160, 160).id;
        // Puts the boat on the surface, the height from which its wreck starts to sink.
        field.world.unit(id)->groundHeight = Fixed::fromInt(30);
        field.kill(id);
        field.run(80);
        const CorpseSink& half = field.world.combat.corpseSinks.at(id);
        // The wreck sinks 11468 / 65536, about 0.175, each tick: 14 after 80 ticks, from 30 down
        // to 16. It would reach a floor at 10 after some 115 ticks and one at 0 after 172, so the
        // 180 ticks run in all are enough for both.
        EXPECT_EQ(half.height, Fixed::fromRaw(30 * 65536 - 80 * 11468));
        // Only over the floor at 0 has the wreck faded this far; there it is gone at the end,
        // while on the higher floor it comes to rest.
        EXPECT_EQ(half.fade < 0.6f, floor == 0);
        field.run(100);
        if (floor == 0) {
            EXPECT_FALSE(field.corpseOf(id));
            continue;
        }
        EXPECT_EQ(field.world.combat.corpseSinks.at(id).height, Fixed::fromInt(floor));
        EXPECT_TRUE(field.corpseOf(id));
    }
}

struct Wood : test::FlatWorld {
    static constexpr std::int32_t tree = 0, ash = 1;
    Wood() {
        features::setMapPlacementFeatures(world, std::vector<std::uint16_t>(64 * 64, cell_code::empty), {},
                                          {}, {});
        FeatType green, burnt;
        green.name = "tree";
        green.flamable = green.burns = green.blocking = true;
        green.burnTicks = 60;
        green.sparkTicks = 20;
        // Certain to spread, so the test does not hang on chance.
        green.spreadChance = 100;
        green.burntType = ash;
        green.dieTicks = 5;
        burnt.name = "ash";
        world.terrain.featTypes = {green, burnt};
    }
    void plant(std::int32_t x, std::int32_t z) {
        features::addFeature(
            world,
            {.id = z * 64 + x, .x = centreOf(x, 1), .z = centreOf(z, 1), .blocking = true, .type = tree});
    }
    // There must be a feature in that cell, since the result is used without a check.
    const Feature& at(std::int32_t x, std::int32_t z) { return *features::feature(world, z * 64 + x); }
};

TEST(Burning, JumpsThreeCellsAndLeavesAsh) {
    Wood wood;
    for (const std::int32_t x : {10, 13, 16, 20}) wood.plant(x, 10);  // the last gap is too wide
    corpses::igniteFeature(wood.world, *features::feature(wood.world, 10 * 64 + 10));
    // The first tree throws its sparks at tick 20 and burns out at 60. The second, lit at 20,
    // lasts until about 80 and the third until about 100, so all three are ash by tick 120, the
    // sum of the four runs.
    wood.run(9);
    EXPECT_FALSE(wood.at(13, 10).burning);
    wood.run(11);
    EXPECT_TRUE(wood.at(13, 10).burning);
    wood.run(39);
    EXPECT_TRUE(wood.at(10, 10).burning);
    wood.run(61);
    for (const std::int32_t x : {10, 13, 16}) EXPECT_EQ(wood.at(x, 10).type, Wood::ash) << x;
    // Ash does not block, so the ground is free again once the tree has burnt.
    EXPECT_FALSE(wood.world.terrain.landNav.blocked(10 * 64 + 10));
    EXPECT_EQ(wood.at(20, 10).type, Wood::tree);
    EXPECT_FALSE(wood.at(20, 10).burning);
}

TEST(Burning, IsNothingForWhatIsOnItsWayOut) {
    Wood wood;
    for (const std::int32_t x : {10, 11, 12}) wood.plant(x, 10);
    const auto feature = [&](std::int32_t x) -> Feature& {
        return *features::feature(wood.world, 10 * 64 + x);
    };
    // Both trees are given five ticks to go, one by its type's dieTicks and the other by the
    // argument. Until then they still count as alive but can no longer catch fire.
    features::destroyFeature(wood.world, feature(10));
    features::fadeFeature(wood.world, feature(11), 5);
    for (const std::int32_t x : {10, 11}) {
        corpses::igniteFeature(wood.world, feature(x));
        EXPECT_FALSE(feature(x).burning);
    }
    wood.run(4);
    EXPECT_TRUE(feature(10).alive && feature(11).alive);
    wood.run(1);
    // The records can still be read after the trees are gone; alive tells that they are, and the
    // cell no longer leads to one.
    EXPECT_FALSE(feature(10).alive || feature(11).alive);
    EXPECT_FALSE(features::anchorAt(wood.world.terrain, {11, 10}));
    EXPECT_TRUE(feature(12).alive);
}

}  // namespace
}  // namespace vh::sim
