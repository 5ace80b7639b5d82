// Short games on the demo's units, played by commands alone. Each once went wrong in a whole match.

#include "tests/support/play.h"

#include "sim/build/reclaim_targets.h"
#include "sim/commands/commands.h"
#include "sim/economy/stockpile.h"
#include "sim/missions/scripted.h"
#include "sim/planes/blocking.h"
#include "sim/planes/build_site.h"
#include "sim/planes/features.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/setup/match_setup.h"
#include "sim/sight/visibility.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using net::Cmd;
using test::Play;

TEST_F(Play, UnitsAreFoundWhereTheyAreAfterOthersHaveGone) {
    // The doomed unit is added first, so that taking it out of the roster can change the place of
    // the other.
    const std::int32_t doomed = add("tarkam", 700, 200), last = add("tareng", 200, 700);
    tell(doomed, Cmd::SelfDestruct);
    ASSERT_TRUE(runUntil(4000, [&] { return !world.unit(doomed); }));
    // The grid holds places in roster.units and not ids, so a place at or past the end would be
    // left over from before the removal.
    for (const std::int32_t place : world.movement.unitGrid.units)
        ASSERT_LT(place, std::ssize(world.roster.units));
    EXPECT_TRUE(std::ranges::count(world.movement.unitGrid.units,
                                   world.roster.unitIndex[static_cast<std::size_t>(last)]));
}

TEST_F(Play, AFactoryGetsPastItsOwnIdleProduct) {
    const std::int32_t factory = add("tarfac", 608, 208);
    tell(factory, Cmd::Train, 1, "tarsct");
    // Ids are given out in sequence, so the first product gets the one after the factory. Adding
    // another unit in between would break this.
    const std::int32_t scout = factory + 1;
    ASSERT_TRUE(runUntil(1500, [&] { return countOf("tarsct") == 1 && unit(scout).orders.empty(); }));
    // Parks the scout 96 in front of the factory's centre, where it stays idle while the next two
    // are built.
    send(scout, Cmd::Move, 608, 304);
    run(300);
    tell(factory, Cmd::Train, 2, "tarhov");
    EXPECT_TRUE(runUntil(2500, [&] { return countOf("tarhov") == 2; }));
}

TEST_F(Play, ASiloDoesNotAnswerAScoutWithItsMissile) {
    const std::int32_t silo = add("tarnuk", 600, 200), scout = add("scrsct", 740, 200, 1);
    // Loads a finished missile directly, without waiting for it to be built.
    unit(silo).weapons.stockpile[0] = 1;
    tell(scout, Cmd::Attack, silo);
    run(600);
    // Without a hit on the silo there would have been nothing to answer, and the unspent missile
    // would prove nothing.
    ASSERT_TRUE(isHurt(silo));
    EXPECT_EQ(unit(silo).weapons.stockpile[0], 1);
}

TEST_F(Play, MissilesAreBuiltWhateverTheSiloIsTold) {
    const std::int32_t silo = add("tarnuk", 600, 200);
    // The reload time of the weapon is how long one missile takes to build, so the wait below
    // allows for one of them and 300 ticks more.
    const int each = unit(silo).type->weapons[0].reloadTicks;
    tell(silo, Cmd::Train, 3, "MAKENUKE");
    send(silo, Cmd::Move, 100, 100);
    // The silo takes no move order, and the refused order must not clear the missiles either.
    EXPECT_TRUE(unit(silo).orders.empty());
    send(silo, Cmd::Suppress, 150, 900);
    ASSERT_TRUE(runUntil(each + 300, [&] { return !world.combat.projectiles.empty(); }))
        << "it waits for its first";
    send(silo, Cmd::Suppress, 150, 900);
    // Of the three ordered, one has been fired. The queue then goes from 2 to 1 by the Dequeue and
    // to 0 by the Stop, while the new target leaves it as it was.
    EXPECT_EQ(stockpile::queuedStock(unit(silo), 0), 2);
    EXPECT_GT(stockpile::stockProgress(unit(silo), 0), 0);
    tell(silo, Cmd::Dequeue, 1, "MAKENUKE");
    EXPECT_EQ(stockpile::queuedStock(unit(silo), 0), 1);
    tell(silo, Cmd::Stop);
    EXPECT_EQ(stockpile::queuedStock(unit(silo), 0), 0);
}

TEST_F(Play, APlaneLeavesNoWreckInAFactory) {
    const std::int32_t factory = add("tarfac", 608, 208), plane = add("tarftr", 400, 208);
    send(plane, Cmd::Move, 608, 208);
    // Waits until the plane is almost over the middle of the factory, so that it comes down on the
    // factory's own cells.
    ASSERT_TRUE(runUntil(600, [&] {
        return distanceSq(unit(plane).x, unit(plane).z, unit(factory).x, unit(factory).z) < 100;
    }));
    wreck(plane);
    EXPECT_TRUE(world.combat.corpses.empty());
    // The factory must also still be able to build and let out a unit.
    tell(factory, Cmd::Train, 1, "tarsct");
    EXPECT_TRUE(runUntil(900, [&] { return countOf("tarsct") == 1; }));
}

TEST_F(Play, AnAreaReclaimGoesStraightForWhatIsNearest) {
    const std::int32_t builder = add("tareng", 600, 300), dead = add("tartnk", 760, 300);
    wreck(dead);
    // Gives an area and no single target, so the builder has to search for its work itself.
    give(builder, {.type = Cmd::ReclaimArea, .x2 = 1000, .z2 = 1000, .order = {}});
    for (int tick = 0; tick < 3; ++tick) {
        run(1);
        // A builder that set off before its search was done could head the wrong way first.
        EXPECT_EQ(unit(builder).speed, Fixed()) << "it has not yet chosen its work";
    }
    // A wreck goes by the negated id of the unit it came from, so the target is gone once -dead is
    // no longer valid.
    EXPECT_TRUE(runUntil(900, [&] { return !build::reclaimTargetValid(world, -dead, false); }));
}

TEST_F(Play, ASiloFiresOverWhatStandsInBetween) {
    const std::int32_t silo = add("tarnuk", 120, 900), target = add("scrsol", 896, 128, 1);
    // Stands almost on the line of fire: at x = 224 the straight line from silo to target passes z
    // = 796.5, which is 3.5 from the middle of the store.
    add("tarsto", 224, 800);
    unit(silo).weapons.stockpile[0] = 1;
    tell(silo, Cmd::Attack, target);
    // The stockpile drops to 0 when the missile leaves, so this waits for the launch and not for
    // the hit.
    EXPECT_TRUE(runUntil(300, [&] { return unit(silo).weapons.stockpile[0] == 0; }));
}

TEST_F(Play, HoldFireSilencesAGunThatHasATarget) {
    const std::int32_t tower = add("tarlit", 608, 208), target = add("scrsto", 800, 208, 1);
    // The tower must already be shooting when the order comes, as a gun without a target would be
    // silent anyway.
    ASSERT_TRUE(runUntil(300, [&] { return isHurt(target); }));
    give(tower, {.type = Cmd::StandingOrder, .param = fire_order::holds, .flags = 1, .order = {}});
    // Leaves time for shots that are already in the air to land before the health is noted.
    run(30);
    const Fixed health = unit(target).health;
    run(150);
    EXPECT_EQ(unit(target).health, health);
}

TEST_F(Play, AUnitThatIsSwitchedOffAttacksOnlyWhenItIsOnAgain) {
    const std::int32_t jammer = add("tarjam", 500, 200), target = add("screng", 900, 200, 1);
    tell(jammer, Cmd::Activate, 0);
    tell(jammer, Cmd::Attack, target);
    run(300);
    // While switched off it must not even drive towards the target, which is 400 away.
    EXPECT_EQ(unit(jammer).x.floorInt(), 500);
    tell(jammer, Cmd::Activate, 1);
    // The jammer's hit shows as paralysis, so that is what is waited for here.
    EXPECT_TRUE(runUntil(600, [&] { return unit(target).paralysisTicks > 0; }));
}

TEST_F(Play, AResurrectedBuildingClosesItsCells) {
    const std::int32_t healer = add("tarrez", 500, 208), store = add("tarsto", 608, 208);
    wreck(store);
    tell(healer, Cmd::Resurrect, store);
    ASSERT_TRUE(runUntil(1500, [&] { return countOf("tarsto") == 1; }));
    // Cells are 16 map units wide, so the store at (608, 208) stands on cell 608 / 16 = 38, 208 /
    // 16 = 13.
    EXPECT_FALSE(world.terrain.landNav.open({38, 13}));
}

TEST_F(Play, ToolsWorkOnUnitsThatAreNoBuilders) {
    // Takes away the builder flag, so that resurrecting, capturing and reclaiming have to work
    // from their own abilities alone.
    change("tarrez").builder = false;
    change("tarrez").canCapture = 1;
    const std::int32_t healer = add("tarrez", 500, 200), dead = add("tarsct", 600, 200);
    wreck(dead);
    tell(healer, Cmd::Resurrect, dead);
    EXPECT_TRUE(runUntil(900, [&] { return countOf("tarsct") == 1; }));
    // The risen unit gets the next free id, dead + 1. It is told to hold fire so that it does not
    // shoot the prize before that is captured.
    tell(dead + 1, Cmd::Stance, stance::holdsFire);
    const std::int32_t prize = add("scrrad", 496, 112, 1);
    tell(healer, Cmd::Capture, prize);
    EXPECT_TRUE(runUntil(3000, [&] { return unit(prize).owner == 0; }));
    // The prize keeps its id when it changes hands, so the same one now names a unit of the
    // player's own.
    tell(healer, Cmd::ReclaimUnit, prize);
    EXPECT_TRUE(runUntil(3000, [&] { return isGone(prize); }));
}

TEST_F(Play, ArtilleryBacksOffFromATargetThatIsTooNear) {
    // The pairs share one target place, and the gun starts at 900 - away: 800, 656, 644 and 632 in
    // turn.
    for (const float away : {100.0f, 244.0f, 256.0f, 268.0f}) {
        const std::int32_t gun = add("tarart", 900 - away, 200), target = add("scrsto", 900, 200, 1);
        tell(gun, Cmd::Attack, target);
        EXPECT_TRUE(runUntil(1500, [&] { return isHurt(target); })) << away;
        for (const std::int32_t id : {gun, target}) {
            // Removes both units and gives them time to go, so that the next pair finds the ground
            // free.
            unit(id).health = Fixed();
            unit(id).death.deathCause = death_cause::givenUp;
        }
        run(150);
    }
}

struct NavigatedPlay : Play {
    NavigatedPlay() : Play("plainfield", PathfindingMode::Rirozo) {}
};

// The navigator would take all who are sent off in one tick without a convoy for one crowd.
TEST_F(NavigatedPlay, AGunThatBacksOffGetsAConvoy) {
    const std::int32_t gun = add("tarart", 800, 200), target = add("scrsto", 900, 200, 1);
    tell(gun, Cmd::Attack, target);
    // The second order is the move that backs the gun off, put in front of the attack. The attack
    // stays behind it and is taken up again afterwards.
    ASSERT_TRUE(runUntil(30, [&] { return unit(gun).orders.size() == 2; }));
    // A convoyId of -1 means that the order belongs to no convoy.
    EXPECT_NE(unit(gun).orders.front().convoyId, -1);
    EXPECT_TRUE(runUntil(1500, [&] { return isHurt(target); }));
}

TEST_F(Play, AGunThatCanNeitherFireNorBackOffGivesUp) {
    // Changes the type before the gun is added, so that the gun has no shot at a target about 104
    // away.
    change("tarhvy").weapons[0].minBarrelAngle = 0.1f;
    const std::int32_t gun = add("tarhvy", 600, 200), target = add("scrsto", 704, 208, 1);
    tell(gun, Cmd::Attack, target);
    run(30);
    // The attack must be dropped, since an order that can neither be carried out nor ended would
    // hold up the queue.
    EXPECT_TRUE(unit(gun).orders.empty());
}

TEST_F(Play, HighTeamNumbersKeepWhoIsAlliedWithWhom) {
    MatchConfig config;
    config.dataSet = &match.data;
    config.mapName = "maps/kilnfloor.tnt";
    for (const std::int32_t team : {7, 0, 9, 7}) config.slots.push_back({.active = true, .team = team});
    // The fixture has already set up a match in this world, so that one is cleared before the next
    // is set up.
    world.resetForMatch();
    setupMatch(world, match.types, config);
    std::vector<std::int32_t> teams;
    for (const Player& player : world.roster.players) teams.push_back(player.team);
    // Teams are renumbered from 0 in rising order and equal ones stay equal: 0 becomes 0, 7
    // becomes 1 and 9 becomes 2.
    EXPECT_EQ(teams, (std::vector{1, 0, 2, 1}));
}

TEST_F(Play, OrdersThatCannotBeCarriedOutLeaveTheQueueAlone) {
    const std::int32_t transport = add("tartrn", 600, 200), tank = add("tartnk", 700, 200);
    send(transport, Cmd::Move, 900, 300);
    // The transport carries nothing, so there is nothing to unload. The order must be refused
    // without replacing the move or going in front of it.
    give(transport, {.type = Cmd::Unload, .x = 500, .z = 500, .flags = net::queueFront, .order = {}});
    EXPECT_EQ(unit(transport).orders.size(), 1U);

    change("tarcmd").canMove = false;
    send(1, Cmd::Build, 320, 352, "tarsol");
    // The building has to be under way before the next two orders come, or they would have no work
    // to interrupt.
    ASSERT_TRUE(runUntil(600, [&] { return unit(1).work.buildTarget != 0; }));
    // Unit 1 can no longer move, so it cannot get to the tank or to unit 2. Both orders must leave
    // its building work alone.
    tell(1, Cmd::ReclaimUnit, tank);
    tell(1, Cmd::Capture, 2);
    EXPECT_TRUE(runUntil(600, [&] { return countOf("tarsol") == 1; }));
}

TEST_F(Play, AMissionsWaitGoesOnAfterWhatIsPutInFront) {
    for (const std::int32_t lookOut : {0, 100}) {
        const std::int32_t tank = add("tartnk", 300, 300);
        missions::orderWait(world, tank, 10, false, lookOut);
        give(tank, {.type = Cmd::Move, .x = 400, .z = 300, .flags = net::queueFront, .order = {}});
        run(250);
        // After 250 ticks the move in front is done and only the wait is left. It must then run
        // out within 300 more, with or without a look-out distance.
        EXPECT_EQ(unit(tank).orders.size(), 1U) << lookOut;
        EXPECT_TRUE(runUntil(300, [&] { return unit(tank).orders.empty(); })) << lookOut;
    }
}

TEST_F(Play, AFinishedWallIsNoLoss) {
    const std::int32_t builder = add("tareng", 600, 200);
    send(builder, Cmd::Build, 664, 200, "tarwal");
    // A finished wall turns from a unit into an entry in corpses, so that is the sign that it is
    // done.
    ASSERT_TRUE(runUntil(900, [&] { return !world.combat.corpses.empty(); }));
    EXPECT_EQ(world.roster.players[0].stats.losses, 0);
    // The two are the builder and the unit the player began with. The wall is not counted, just as
    // its change is not counted as a loss.
    EXPECT_EQ(world.roster.players[0].stats.unitCount, 2);
}

TEST_F(Play, BombersOfBothSidesHitASmallBuilding) {
    // The first entry settles the type of the list, and the second is converted to it. The rows
    // are 384 apart, which keeps the two attacks separate.
    for (const auto& [bomber, z] : {std::pair("tarbmr", 112.0f), {"scrbmr", 496.0f}}) {
        const std::int32_t plane = add(bomber, 60, z), target = add("scrrad", 896, z, 1);
        tell(plane, Cmd::Attack, target);
        EXPECT_TRUE(runUntil(400, [&] { return isHurt(target); })) << bomber;
    }
}

class PlayAtSea : public Play {
  protected:
    PlayAtSea() : Play("sevenweirs") {}
};

TEST_F(PlayAtSea, OnlyExtractorsStandOnTheSeaFloor) {
    constexpr float x = 1500, z = 1000;
    // Makes sure that the place is well under water, as both checks below would mean little on
    // land.
    ASSERT_LT(groundHeightAt(world.terrain, Fixed::fromFloat(x), Fixed::fromFloat(z)),
              world.terrain.seaLevel - 10);
    EXPECT_FALSE(yardTerrainFits(world.terrain, match.types.find("tarfac"), x, z));
    EXPECT_TRUE(yardTerrainFits(world.terrain, match.types.find("tarmex"), x, z));
}

class PlayInWoods : public Play {
  protected:
    PlayInWoods() : Play("broadlevels") {}

    // By looking at every cell of everything.
    std::int64_t awayFrom(const Unit& builder, const Feature& feature) {
        // The largest value stands for a thing that cannot be reclaimed or of which no cell is in
        // sight, so it never wins a search for the smallest.
        std::int64_t nearest = std::numeric_limits<std::int64_t>::max();
        if (!build::reclaimableFeature(world, feature.id)) return nearest;
        const CellRect cells = footprintAt(feature.x, feature.z, feature.footprintX, feature.footprintZ);
        // Feature cells are 16 wide and sight is kept in squares of two by two of them, so cell 38
        // is looked up as 19. Distance is measured to the corner of a cell, 16 * 38 = 608, and not
        // to its middle.
        for (std::int32_t z = cells.z; z < cells.z + cells.height; ++z)
            for (std::int32_t x = cells.x; x < cells.x + cells.width; ++x)
                if (playerSeesGround(world, 0, {x / 2, z / 2}))
                    nearest = std::min(nearest, distanceSq(builder.x, builder.z, Fixed::fromInt(16 * x),
                                                           Fixed::fromInt(16 * z)));
        return nearest;
    }
};

TEST_F(PlayInWoods, EachBuilderOfAnAreaReclaimTakesTheNearestThingInSight) {
    const std::vector<std::int32_t> builders = match.addRows("tareng", 30, 6, 900, 900, 610);
    run(5);
    for (const std::int32_t id : builders)
        give(id, {.type = Cmd::ReclaimArea, .x2 = 6144, .z2 = 6144, .order = {}});
    std::map<std::int32_t, std::int32_t> chosen;
    // The condition is run again and again as the game goes on, and does the checking itself. It
    // ends once each builder has chosen.
    ASSERT_TRUE(runUntil(20, [&] {
        for (const std::int32_t id : builders) {
            const Order* const job = currentOrder(unit(id));
            // emplace fails for a builder that is already noted, so a builder is judged once, when
            // its target is first seen and before it has gone far.
            if (!job || job->reclaimTarget == 0 || !chosen.emplace(id, job->reclaimTarget).second) continue;
            std::int64_t nearest = std::numeric_limits<std::int64_t>::max();
            for (const Feature& feature : world.terrain.features)
                nearest = std::min(nearest, awayFrom(unit(id), feature));
            // Compares distances and not ids, so that either of two equally near things is
            // accepted.
            EXPECT_EQ(awayFrom(unit(id), *build::reclaimableFeature(world, job->reclaimTarget)), nearest);
        }
        return chosen.size() == builders.size();
    }));
}

}  // namespace
}  // namespace vh::sim
