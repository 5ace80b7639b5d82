#include "sim/planes/nav_classes.h"
#include "sim/world/world.h"
#include "tests/support/client/captured_match.h"

#include <gtest/gtest.h>
#include <thread>

namespace vh::client {
namespace {

using test::CapturedMatch;

// Enough units for the capture to use its pool.
void addArmies(CapturedMatch& match) {
    for (int row = 0; row < 42; ++row)
        for (int column = 0; column < 50; ++column)
            match.add(column < 25 ? "tartnk" : "scrtnk",
                      400.0f + static_cast<float>(column * 40 + (column < 25 ? 0 : 100)),
                      400.0f + static_cast<float>(row * 40), column < 25 ? 0 : 1);
}

TEST(SimDriver, LookingAtAMatchChangesNothing) {
    constexpr std::uint32_t ticks = 61;
    CapturedMatch unseen("broadlevels"), seen("broadlevels");
    addArmies(unseen), addArmies(seen);
    ASSERT_GE(seen.world().roster.units.size(), 2000U);
    for (std::uint32_t tick = 0; tick < ticks; ++tick) unseen.world().tick();

    seen.driver.startSimThread();
    for (std::uint32_t tick = 0; tick < ticks; ++tick) {
        seen.viewer.viewPlayer = static_cast<int>(tick / 7 % 2);
        seen.driver.queue({{}, tick, seen.viewer.facts(), tick % 30 == 0, false, true});
        seen.clock.advance(std::chrono::milliseconds(33));
        seen.snapshots.presentByClock(seen.clock.ns(), 1);
        for (const UnitR* const unit : seen.frame().liveUnits) ASSERT_EQ(unit, seen.frame().unit(unit->id));
        seen.snapshots.events.takeDue(seen.frame().tick);
        // Grids are made when somebody first asks for them, also through the door.
        const sim::UnitType& type = std::next(seen.data.registry.types().begin(), tick % 40)->second;
        seen.driver.door().ask([&](const sim::World& world) {
            return sim::navFor(world.terrain, &type).fits({9, 9}, 1);
        });
    }
    seen.driver.stopSimThread(SimDriver::Stop::Drain);

    std::vector<HashJob> reports;
    seen.driver.takeHashes(reports);
    ASSERT_EQ(reports.size(), 3U);
    EXPECT_EQ(reports.back().tick, ticks - 1);
    EXPECT_EQ(reports.back().stateHash, unseen.world().stateHash());
    EXPECT_EQ(reports.back().posDigest, unseen.world().posDigest());
}

TEST(SimDriver, APlanIsShownAsTheTickWillTakeItAndLeavesTheWorldAlone) {
    CapturedMatch match;
    const std::int32_t tank = match.add("tartnk", 400, 400), builder = match.add("tareng", 400, 500);
    match.run(1);
    const std::uint64_t untouched = match.world().stateHash();
    const auto move = [&](float x, std::uint8_t flags) {
        return net::Command{.unit = tank, .x = x, .z = 400, .flags = flags};
    };
    net::Command build{.type = net::Cmd::Build, .unit = builder, .x = 608, .z = 608};
    build.setTypeName("tarsol");
    constexpr std::uint8_t shift = net::queueAppend | net::queueRemove;
    using enum SimJob::Kind;
    const struct {
        SimJob::Kind kind;
        std::vector<net::Command> orders;
        std::size_t legs;
        std::ptrdiff_t sites;
    } steps[] = {
        {PlanAnew, {move(500, 0), build}, 1, 1},
        {Plan, {move(600, shift), move(700, shift)}, 3, 1},
        {Plan, {move(600, shift), {.type = net::Cmd::Attack, .unit = tank, .param = 999}}, 2, 1},
        {PlanAnew, {build}, 0, 1},
        {PlanAnew, {}, 0, 0},
    };
    match.driver.startSimThread();
    for (const auto& [kind, orders, legs, sites] : steps) {
        match.driver.queue({.bundle = {orders, {}}, .viewerFacts = match.viewer.facts(), .kind = kind});
        const std::uint32_t before = match.frame().stamp;
        while (match.snapshots.presentNewest(match.clock.ns()), match.frame().stamp == before)
            std::this_thread::yield();
        EXPECT_EQ(match.unit(tank).orders.size(), legs);
        EXPECT_EQ(std::ranges::count_if(match.unit(builder).orders, &RenderOrder::hasSite), sites);
        const auto isBusy = [&](const sim::World& world) { return !world.unit(builder)->orders.empty(); };
        EXPECT_EQ(match.driver.door().ask(isBusy), sites > 0) << "a click that follows must know of the site";
    }
    match.driver.stopSimThread(SimDriver::Stop::Drain);
    EXPECT_EQ(match.world().stateHash(), untouched);
}

TEST(SimDriver, ATickThatThrowsEndsTheThreadWithItsText) {
    CapturedMatch match;
    match.world().runtime.isKeyframe = true;
    match.driver.startSimThread();
    match.driver.queue({});
    match.driver.queue({});
    match.driver.stopSimThread(SimDriver::Stop::Drain);
    EXPECT_TRUE(
        match.driver.fault().starts_with("simulation error: a keyframe is restored from, not run (src/"));
    EXPECT_EQ(match.driver.door().tryAsk([](const sim::World& world) { return world.clock.tick; }), 0U);
}

TEST(SimDriver, ALocalWorldRunsWholeTicksAndDropsWhatALongFrameOwes) {
    CapturedMatch match;
    const struct {
        float seconds;
        std::uint32_t ticksSoFar;
    } frames[] = {{0.1f, 3}, {0.05f, 4}, {0.02f, 5}, {5.0f, 21}, {0.01f, 21}};
    for (const auto& frame : frames) {
        match.driver.update(frame.seconds, {});
        EXPECT_EQ(match.world().clock.tick, frame.ticksSoFar);
    }
}

TEST(SimDriver, TheOutcomeIsDecidedOnceAndOnlyWhereThereWasAnEnemy) {
    const struct {
        int players, loser, outcome;
    } cases[] = {{2, 1, 1}, {2, 0, -1}, {3, 0, -1}, {3, 1, 0}, {1, 0, 0}};
    for (const auto& c : cases) {
        CapturedMatch match("broadlevels", test::matchOf(c.players));
        match.run(5);
        match.wipeOut(c.loser);
        match.run(300);
        EXPECT_EQ(match.driver.matchOutcome(), c.outcome) << c.players << ' ' << c.loser;
        EXPECT_EQ(match.driver.takeResultReached(), c.outcome != 0);
        EXPECT_FALSE(match.driver.takeResultReached());
    }
}

TEST(SimDriver, AFallenPlayerSharesTheFateOfHisTeam) {
    sim::MatchConfig config = test::matchOf(5);
    config.slots[1].team = 0;
    const struct {
        std::vector<int> losers;
        bool carriesOthers;
        int outcome;
    } cases[] = {{{0}, false, 0},
                 {{0, 1}, false, -1},
                 {{0, 1}, true, 0},
                 {{0, 2, 3, 4}, false, 1},
                 {{0, 1, 2, 3}, true, -1}};
    for (const auto& c : cases) {
        CapturedMatch match("broadlevels", config);
        match.viewer.carriesOthers = c.carriesOthers;
        match.run(5);
        for (const int loser : c.losers) match.wipeOut(loser);
        match.run(300);
        EXPECT_EQ(match.driver.matchOutcome(), c.outcome) << c.losers.size() << c.carriesOthers;
    }
}

}  // namespace
}  // namespace vh::client
