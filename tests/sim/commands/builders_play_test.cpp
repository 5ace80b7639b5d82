// Builders and factories, played by commands alone: no click costs a job that it does not replace, and every
// job ends.

#include "sim/combat/corpses.h"
#include "sim/core/cells.h"
#include "sim/planes/build_site.h"
#include "sim/planes/footprint.h"
#include "sim/world/order_facts.h"
#include "tests/support/play.h"

namespace vh::sim {
namespace {

using net::Cmd;

// Puts up a fresh match for each pathfinding mode and gives the tests shorthands for orders, hurt
// units and places in the water. The tests act by clicks and then let ticks pass, looking at
// orders, counts and what the world says aloud.
class PlayBuilders : public test::Play {
  protected:
    // Plays a scene from its beginning in each of the pathfinding modes.
    template <class Scene>
    void inBothModes(const char* map, Scene&& scene) {
        for (const PathfindingMode mode : {PathfindingMode::Retail, PathfindingMode::Rirozo}) {
            SCOPED_TRACE(testing::Message() << "mode " << static_cast<int>(mode));
            match.pathfinding = mode;
            // The match starts anew for each mode, so a scene has to add all its units itself, and
            // ids from the first round mean nothing in the second.
            match.begin(map, 2);
            // The entries stay in the list, since one test still clicks on the first of them.
            for (Feature& rock : world.terrain.features) features::swapFeature(world, rock, -1);
            world.roster.players[1].team = 1;
            // The two commanders come with the match as units 1 and 2, and hold their fire so that
            // they leave the scene's units alone.
            for (const std::int32_t commander : {1, 2}) tell(commander, Cmd::Stance, stance::holdsFire);
            scene();
        }
    }
    void buildNext(std::int32_t id, float x, float z, const char* name) {
        give(id, {.type = Cmd::Build, .x = x, .z = z, .flags = net::queueAppend, .order = {}}, name);
    }
    std::int32_t addHurt(const std::string& name, float x, float z) {
        const std::int32_t id = add(name, x, z);
        unit(id).health = Fixed::fromInt(unit(id).type->maxDamage / 2);
        return id;
    }
    bool isNear(std::int32_t id, std::int32_t other, std::int64_t reach) {
        return distanceSq(unit(id).x, unit(id).z, unit(other).x, unit(other).z) < reach * reach;
    }
    struct Place {
        float x = 0, z = 0;
    };
    // Where a drydock can stand, and whether a submarine can lie in it.
    Place placeForDock(bool isDeep) {
        const UnitType& dock = *match.types.find("taryrd");
        const UnitType& submarine = *match.types.find("tarsub");
        for (Place at{0, 800}; at.z < 2400; at.z += 32)
            for (at.x = 400; at.x < 2400; at.x += 32) {
                const CellRect body = footprintOf(submarine, Fixed::fromFloat(at.x), Fixed::fromFloat(at.z));
                // The dock has to fit in either case; only the answer for the submarine is to
                // match what was asked for.
                if (canPlace(world, &dock, at.x, at.z) &&
                    mobilePlacement(world, submarine, 0, {body.x, body.z}) == isDeep)
                    return at;
            }
        // Marks the test as failed but lets it run on, with the corner of the map as the place.
        ADD_FAILURE() << "no water for a drydock";
        return {};
    }
    // Runs all the ticks even after the text has been heard, so that a repetition shows; the tests
    // also use it to let time pass. Output is read after each single tick.
    int timesSaid(int ticks, const std::string& text) {
        int times = 0;
        for (; ticks > 0; --ticks) {
            run(1);
            for (const auto& speech : world.output.speech) times += speech.text && text == speech.text;
        }
        return times;
    }
};

TEST_F(PlayBuilders, AClickThatComesToNothingCostsNoJob) {
    inBothModes("plainfield", [&] {
        const std::int32_t builder = add("tareng", 300, 304), whole = add("tartnk", 300, 400);
        // The site is 404 away, which leaves the builder with its job unfinished when the clicks
        // come.
        send(builder, Cmd::Build, 704, 304, "tarsto");
        run(60);
        // None of these can be carried out: the tank is whole, a negative id means a wreck and
        // this tank still lives, the builder cannot guard itself, and 0 and 9999 name nobody here.
        const std::pair<Cmd, std::int32_t> clicks[] = {
            {Cmd::Repair, whole},  {Cmd::Reclaim, world.terrain.features.front().id},
            {Cmd::Reclaim, 0},     {Cmd::Reclaim, -whole},
            {Cmd::Guard, 2},       {Cmd::Guard, builder},
            {Cmd::Capture, whole}, {Cmd::LandAtAirBase, whole},
            {Cmd::DGun, 2},        {Cmd::ReclaimUnit, 9999}};
        for (const auto& [click, target] : clicks) {
            tell(builder, click, target);
            ASSERT_NE(currentOrder(unit(builder)), nullptr) << static_cast<int>(click);
            EXPECT_EQ(kindOf(*currentOrder(unit(builder))), OrderKind::Build) << static_cast<int>(click);
        }
        EXPECT_TRUE(runUntil(2500, [&] { return countOf("tarsto") == 1; }));
    });
}

TEST_F(PlayBuilders, APatrolBeginsWhenTheWorkBeforeItIsDone) {
    inBothModes("plainfield", [&] {
        const std::int32_t builder = add("tareng", 300, 304);
        send(builder, Cmd::Build, 504, 304, "tarsto");
        sendNext(builder, Cmd::Patrol, 700, 700);
        ASSERT_TRUE(runUntil(2500, [&] { return countOf("tarsto") == 1; }));
        run(30);
        ASSERT_FALSE(unit(builder).orders.empty());
        EXPECT_EQ(kindOf(*currentOrder(unit(builder))), OrderKind::Patrol);
    });
}

TEST_F(PlayBuilders, AGuardLeavesItsWorkUnlessItIsToFollowLater) {
    inBothModes("plainfield", [&] {
        const std::int32_t leaves = add("tareng", 300, 304), stays = add("tareng", 300, 704),
                           ward = add("tartnk", 800, 500);
        send(leaves, Cmd::Build, 404, 304, "tarsto");
        send(stays, Cmd::Build, 404, 704, "tarsto");
        // Both must be at work in the same tick, so that each click meets a building already
        // begun.
        ASSERT_TRUE(runUntil(
            900, [&] { return unit(leaves).work.workedThisTick && unit(stays).work.workedThisTick; }));
        tell(leaves, Cmd::Guard, ward);
        tellNext(stays, Cmd::Guard, ward);
        EXPECT_TRUE(runUntil(900, [&] { return isNear(leaves, ward, 150); }));
        EXPECT_TRUE(runUntil(3000, [&] { return isNear(stays, ward, 150); }));
        // The builder that left at once never finished its own, so one of the two begun buildings
        // counts.
        EXPECT_EQ(countOf("tarsto"), 1);
    });
}

TEST_F(PlayBuilders, WorkGoesOnWhenWhatIsRepairedChangesHands) {
    inBothModes("plainfield", [&] {
        // As allies the two players stay at peace after the tank is given away.
        world.roster.players[1].team = world.roster.players[0].team;
        const std::int32_t builder = add("tareng", 300, 304), hurt = addHurt("tartnk", 400, 304);
        tell(builder, Cmd::Repair, hurt);
        buildNext(builder, 504, 504, "tarsto");
        const Fixed before = unit(hurt).health;
        ASSERT_TRUE(runUntil(900, [&] { return unit(hurt).health > before; }));
        tell(hurt, Cmd::Give, 1);
        ASSERT_EQ(unit(hurt).owner, 1);
        EXPECT_TRUE(runUntil(2500, [&] { return countOf("tarsto") == 1; }));
    });
}

TEST_F(PlayBuilders, WhoMayOwnNoMoreUnitsWaitsAndSaysSoOnce) {
    inBothModes("plainfield", [&] {
        const std::int32_t builder = add("tareng", 300, 304);
        // The limit is set to what the player already has, so not even one more unit is allowed.
        world.rules.unitLimit = world.roster.players[0].stats.unitCount;
        send(builder, Cmd::Build, 404, 304, "tarsto");
        buildNext(builder, 404, 504, "tarrad");
        EXPECT_EQ(timesSaid(1800, "Unit limit reached"), 1);
        // Waiting costs neither of the jobs, and two places more are just enough for both.
        EXPECT_EQ(unit(builder).orders.size(), 2U);
        world.rules.unitLimit += 2;
        EXPECT_TRUE(runUntil(3500, [&] { return countOf("tarsto") + countOf("tarrad") == 2; }));
    });
}

TEST_F(PlayBuilders, WorksAndHealersWaitForTheUnitLimitAsWell) {
    inBothModes("plainfield", [&] {
        const std::int32_t works = add("tarfac", 608, 608), healer = add("tarrez", 500, 200),
                           dead = add("tarsct", 600, 200);
        wreck(dead);
        world.rules.unitLimit = world.roster.players[0].stats.unitCount;
        tell(works, Cmd::Train, 2, "tarhov");
        tell(healer, Cmd::Resurrect, dead);
        // One message from the works and one from the healer, however long each waits.
        EXPECT_EQ(timesSaid(1800, "Unit limit reached"), 2);
        world.rules.unitLimit += 3;
        EXPECT_TRUE(runUntil(3000, [&] { return countOf("tarhov") == 2 && countOf("tarsct") == 1; }));
    });
}

TEST_F(PlayBuilders, ABuilderFollowsWhoItIsToRepair) {
    inBothModes("plainfield", [&] {
        const std::int32_t builder = add("tareng", 200, 200), hurt = addHurt("tartnk", 300, 200);
        send(hurt, Cmd::Move, 900, 200);
        sendNext(hurt, Cmd::Move, 900, 900);
        run(30);
        tell(builder, Cmd::Repair, hurt);
        EXPECT_TRUE(runUntil(4000, [&] { return !isHurt(hurt); }));
        EXPECT_TRUE(runUntil(30, [&] { return unit(builder).orders.empty(); }));
    });
}

// For more than a minute the builder comes no nearer.
TEST_F(PlayBuilders, ABuilderStaysWithWhoDrivesFar) {
    inBothModes("plainfield", [&] {
        const std::int32_t builder = add("tareng", 200, 200), hurt = addHurt("tartnk", 280, 200);
        // With equal top speeds the builder cannot catch up by being faster, and it must not give
        // up before the other stops.
        unit(hurt).maxSpeed = unit(builder).maxSpeed = Fixed::fromFloat(0.3f);
        send(hurt, Cmd::Move, 900, 200);
        sendNext(hurt, Cmd::Move, 900, 600);
        run(30);
        tell(builder, Cmd::Repair, hurt);
        // Ends as well when the builder drops its order; the check after it tells which of the two
        // happened.
        EXPECT_TRUE(runUntil(6000, [&] { return !isHurt(hurt) || unit(builder).orders.empty(); }));
        EXPECT_FALSE(isHurt(hurt));
    });
}

// Each step of the other asks for a new way, and a search takes its time on a busy map.
TEST_F(PlayBuilders, ABuilderFindsItsWayRoundAWallToWhoNeverStandsStill) {
    inBothModes("plainfield", [&] {
        // Wall pieces every 16 from z 200 to z 632, which puts a line between the builder at x 440
        // and the tank at x 600.
        for (int z = 12; z < 40; ++z) add("tarwal", 500, static_cast<float>(z) * 16 + 8);
        const std::int32_t builder = add("tareng", 440, 400), hurt = addHurt("tartnk", 600, 400);
        // Little work per tick makes each search last longer, while the tank keeps moving.
        world.movement.pathService.workPerTick = 12;
        send(hurt, Cmd::Patrol, 600, 480);
        tell(builder, Cmd::Repair, hurt);
        // Being near is not enough, since 150 reaches across the wall; the builder must also have
        // passed x 516, beyond the wall at 500.
        EXPECT_TRUE(runUntil(
            2400, [&] { return isNear(builder, hurt, 150) && unit(builder).x > Fixed::fromInt(516); }))
            << unit(builder).x.floorInt() << ", " << unit(builder).z.floorInt();
    });
}

TEST_F(PlayBuilders, WhoIsBeingCapturedCannotBeWonOverFromAfar) {
    inBothModes("plainfield", [&] {
        const std::int32_t chief = add("tarcmd", 300, 300), prize = add("scrart", 400, 300, 1);
        tell(chief, Cmd::Stance, stance::holdsFire);
        tell(prize, Cmd::Stance, stance::holdsFire);
        tell(chief, Cmd::Capture, prize);
        // The capture must have begun before the prize drives off, or nothing would be shown about
        // keeping it up from afar.
        ASSERT_TRUE(runUntil(900, [&] { return unit(chief).work.workAnimOn; }));
        run(30);
        send(prize, Cmd::Move, 900, 800);
        run(900);
        // Stops in the tick of the change of owner, so the distance below is that of the moment of
        // capture.
        ASSERT_TRUE(runUntil(3000, [&] { return unit(prize).owner == 0; }));
        EXPECT_TRUE(isNear(chief, prize, 200));
    });
}

TEST_F(PlayBuilders, WorkOnTheOtherShoreIsGivenUp) {
    inBothModes("sevenweirs", [&] {
        // With one team for both, the tanks that stand 100 apart do not fight.
        world.roster.players[1].team = world.roster.players[0].team;
        const std::int32_t hurt = addHurt("tartnk", 1600, 1700), foreign = add("scrtnk", 1700, 1700, 1),
                           dead = add("tartnk", 1600, 1800);
        wreck(dead);
        change("tareng").canCapture = 1;  // commanders wade through the water
        struct Job {
            const char* builder;
            Cmd click;
            std::int32_t target;
        };
        // A wreck is named by the negative id when it is reclaimed, but by the plain id when it is
        // to be raised.
        for (const auto& [name, click, target] :
             {Job{"tareng", Cmd::Repair, hurt}, Job{"tareng", Cmd::Reclaim, -dead},
              Job{"tareng", Cmd::ReclaimUnit, hurt}, Job{"tarrez", Cmd::Resurrect, dead},
              Job{"tareng", Cmd::Capture, foreign}}) {
            SCOPED_TRACE(static_cast<int>(click));
            const std::int32_t builder = add(name, 620, 1900);
            tell(builder, click, target);
            // The order must have been taken first; a builder that never had one would pass the
            // next check for nothing.
            ASSERT_FALSE(unit(builder).orders.empty());
            EXPECT_TRUE(runUntil(3000, [&] { return unit(builder).orders.empty(); }));
            // Clears the starting point for the next builder, which is added at the same place.
            send(builder, Cmd::Move, 620, 1700);
            run(300);
        }
    });
}

TEST_F(PlayBuilders, AWreckThatFallsOnTheSiteIsTakenAwayFirst) {
    inBothModes("plainfield", [&] {
        const std::int32_t builder = add("tareng", 200, 304);
        send(builder, Cmd::Build, 904, 304, "tarsto");
        // The wrecks appear at 880 and 930, on both sides of the middle at 904, after the order
        // has been given.
        for (const float x : {880.0f, 930.0f}) wreck(add("tartnk", x, 304));
        ASSERT_EQ(world.combat.corpses.size(), 2U);
        EXPECT_TRUE(runUntil(4000, [&] { return countOf("tarsto") == 1; }));
    });
}

TEST_F(PlayBuilders, WhoCannotClearTheSiteSaysSoAndGoesOn) {
    inBothModes("plainfield", [&] {
        change("tareng").canReclamate = 0;
        const std::int32_t builder = add("tareng", 200, 304);
        send(builder, Cmd::Build, 704, 304, "tarsto");
        // The second site is clear, so it shows that the first one does not hold up the queue.
        buildNext(builder, 704, 504, "tarrad");
        wreck(add("tartnk", 704, 304));
        EXPECT_EQ(timesSaid(2500, "Something stands in the way of the building"), 1);
        EXPECT_EQ(countOf("tarrad"), 1);
    });
}

// The hurt one would keep its distance from the other, and so run away from its helper.
TEST_F(PlayBuilders, TwoWhoGuardEachOtherMendEachOther) {
    inBothModes("plainfield", [&] {
        struct Pair {
            std::int32_t hurt, helper;
        };
        std::vector<Pair> pairs;
        for (const char* type : {"tareng", "tarcmd"})
            for (const float away : {40.0f, 80.0f, 160.0f}) {
                // Three pairs to a row, 300 apart: the fifth pair, with four already there, gets x
                // 500 and z 500.
                const float x = 200 + 300 * static_cast<float>(pairs.size() % 3),
                            z = 200 + 300 * static_cast<float>(pairs.size() / 3);
                pairs.push_back({add(type, x, z), add(type, x + away, z)});
                tell(pairs.back().hurt, Cmd::Guard, pairs.back().helper);
                tell(pairs.back().helper, Cmd::Guard, pairs.back().hurt);
            }
        // The pairs settle at their guard distance before anyone is hurt.
        run(120);
        for (const Pair& pair : pairs)
            unit(pair.hurt).health = Fixed::fromInt(unit(pair.hurt).type->maxDamage / 2);
        const auto isMended = [&](const Pair& pair) { return !isHurt(pair.hurt); };
        EXPECT_TRUE(runUntil(2500, [&] { return std::ranges::all_of(pairs, isMended); }));
        for (const Pair& pair : pairs)
            EXPECT_TRUE(isMended(pair) && isNear(pair.hurt, pair.helper, 250)) << unit(pair.hurt).type->name;
    });
}

TEST_F(PlayBuilders, NobodyBuildsForAPlayerWhoHasLeft) {
    inBothModes("plainfield", [&] {
        const std::int32_t builder = add("tareng", 300, 304);
        send(builder, Cmd::Build, 404, 304, "tarsto");
        // Without work already begun, an order that never started would look the same as one that
        // was stopped.
        ASSERT_TRUE(runUntil(900, [&] { return unit(builder).work.workedThisTick; }));
        applyEvent(world, {.kind = net::EventKind::Left, .player = 0});
        run(1500);
        EXPECT_EQ(countOf("tarsto"), 0);
    });
}

TEST_F(PlayBuilders, ADrydockDoesNotWaitForDeeperWater) {
    inBothModes("sevenweirs", [&] {
        const auto [x, z] = placeForDock(false);
        const std::int32_t dock = add("taryrd", x, z);
        // The submarines come first and cannot be made here, so they have to go before the ship
        // gets its turn; the three of them bring one message.
        tell(dock, Cmd::Train, 3, "tarsub");
        tell(dock, Cmd::Train, 1, "tarshp");
        EXPECT_EQ(timesSaid(300, "The water is too shallow for that"), 1);
        EXPECT_TRUE(runUntil(3000, [&] { return countOf("tarshp") == 1; }));
        EXPECT_FALSE(canPlace(world, unit(dock).type, x + 48, z)) << "another would stand in its yard";
    });
}

// There is room for a fighter, but not for a bomber.
TEST_F(PlayBuilders, AWorksAtTheEdgeOfTheMapGoesOnWithWhatFits) {
    inBothModes("plainfield", [&] {
        const std::int32_t works = add("tarair", 368, 896);
        tell(works, Cmd::Train, 2, "tarbmr");
        tell(works, Cmd::Repeat, 0, "tarftr");
        EXPECT_EQ(timesSaid(300, "There will never be room for that here"), 1);
        EXPECT_TRUE(runUntil(4000, [&] { return countOf("tarftr") == 2; }));
        EXPECT_EQ(countOf("tarbmr"), 0);
    });
}

TEST_F(PlayBuilders, WhoeverStandsInADrydockLeavesIt) {
    inBothModes("sevenweirs", [&] {
        const auto [x, z] = placeForDock(true);
        const std::int32_t dock = add("taryrd", x, z);
        int made = 0;
        for (const char* idler : {"tarhov", "tarcmd"}) {
            // The idler is put in the middle of the dock, just where the next submarine is to take
            // shape.
            const std::int32_t id = add(idler, x, z);
            tell(dock, Cmd::Train, 1, "tarsub");
            // Submarines from earlier rounds still count, so the expected number grows.
            ++made;
            EXPECT_TRUE(runUntil(4000, [&] { return countOf("tarsub") == made; })) << idler;
            send(id, Cmd::Move, x, z + 400);
            run(600);
        }
    });
}

TEST_F(PlayBuilders, AWorksWhoseDoorIsShutSaysSoOnce) {
    inBothModes("plainfield", [&] {
        const std::int32_t factory = add("tarfac", 608, 208);
        tell(factory, Cmd::Train, 1, "tarhov");
        // First with the way free: nothing may be said and one unit comes out, so a later message
        // or delay is due to the wreck.
        EXPECT_EQ(timesSaid(1500, "There is no way out of here"), 0);
        ASSERT_EQ(countOf("tarhov"), 1);
        // Stands 80 further along z than the works, before its door.
        const std::int32_t doorstop = add("tartnk", 608, 288);
        wreck(doorstop);
        tell(factory, Cmd::Train, 2, "tarhov");
        EXPECT_EQ(timesSaid(4000, "There is no way out of here"), 1);
        // The two waiting units must still come, which makes three with the first.
        corpses::retireCorpse(world, unit(doorstop));
        EXPECT_TRUE(runUntil(3000, [&] { return countOf("tarhov") == 3; }));

        tell(add("tarfac", 464, 848), Cmd::Train, 2, "tarhov");  // before the margin of the map
        EXPECT_EQ(timesSaid(4000, "There is no way out of here"), 1);
    });
}

}  // namespace
}  // namespace vh::sim
