#include "client/driver/fog_capture.h"
#include "sim/planes/bodies.h"
#include "sim/world/navigator/navigator_state.h"
#include "sim/world/world.h"
#include "tests/support/client/captured_match.h"

#include <cmath>
#include <gtest/gtest.h>

namespace vh::client {
namespace {

using test::CapturedMatch;

void send(CapturedMatch& match, net::Cmd type, std::int32_t id, float x, float z) {
    net::Command& command = match.outbox.pendingCommands.emplace_back();
    command.type = type;
    command.player = static_cast<std::uint8_t>(match.world().unit(id)->owner);
    command.unit = id;
    command.x = x, command.z = z;
}

sim::MatchConfig inTheDark() {
    sim::MatchConfig config = test::matchOf(2);
    config.mapExplored = false;
    config.trueLineOfSight = true;
    return config;
}

TEST(Capture, AMovingUnitIsDrawnOnItsWayFromTheTickBeforeAndOnlyItsOwnerSeesWhereTo) {
    CapturedMatch match;
    const auto own = match.add("tartnk", 300, 600), enemy = match.add("scrtnk", 900, 200, 1);
    send(match, net::Cmd::Move, own, 700, 600);
    send(match, net::Cmd::Move, enemy, 900, 100);
    match.run(120);
    const float xBefore = match.unit(own).x;
    match.run(1);

    const UnitR& tank = match.unit(own);
    EXPECT_TRUE(tank.interpolate);
    EXPECT_EQ(tank.fromX, xBefore);
    EXPECT_NEAR(tank.x - tank.fromX, tank.velX / 65536.0, 0.1);
    EXPECT_GT(tank.speedPercent, 80);
    EXPECT_GT(tank.moveRate, 0);
    ASSERT_TRUE(tank.hasDestination);
    EXPECT_NEAR(tank.destX, 700, 16);
    EXPECT_TRUE(match.unit(enemy).orders.empty());

    match.viewer.spectator = true;
    match.run(0);
    EXPECT_FALSE(match.unit(enemy).orders.empty());

    ++match.snapshots.epoch;
    match.run(5);
    EXPECT_EQ(match.unit(own).fromX, match.unit(own).x) << "nothing glides across a jump";
}

TEST(Capture, StoresHaveTheirSizeBeforeTheFirstTick) {
    CapturedMatch match;
    const FramePlayer before = match.frame().player(0);
    EXPECT_GE(before.metalMax, before.metal);
    match.run(1);
    EXPECT_EQ(match.frame().player(0).metalMax, before.metalMax);
    EXPECT_EQ(match.frame().player(0).energyMax, before.energyMax);
}

sim::MatchConfig navigated() {
    sim::MatchConfig config = test::matchOf(2);
    config.pathfinding = sim::PathfindingMode::Rirozo;
    return config;
}

TEST(Capture, NavigatedUnitsShowTheirOwnPlacesAndGlideWhenTheyAreSwapped) {
    CapturedMatch match("plainfield", navigated());
    const auto first = match.add("tartnk", 304, 608), second = match.add("tartnk", 304, 656);
    for (const auto id : {first, second}) send(match, net::Cmd::Move, id, 900, 630);
    match.run(40);
    ASSERT_TRUE(match.unit(first).hasDestination && match.unit(second).hasDestination);
    EXPECT_GE(std::hypot(match.unit(first).destX - match.unit(second).destX,
                         match.unit(first).destZ - match.unit(second).destZ),
              32);

    sim::World& world = match.world();
    for (const auto& [way, ticks] : {std::pair{32, 8}, {160, 20}}) {
        float drawn = match.unit(first).z;
        sim::groundUnstamp(world, *world.unit(first));
        world.unit(first)->z -= sim::Fixed::fromInt(way);
        sim::groundStamp(world, *world.unit(first));
        world.navigator->steering.swapTicks[first] = world.clock.tick + 1;
        for (int tick = 0; tick < ticks; ++tick) {
            match.run(1);
            const UnitR& unit = match.unit(first);
            EXPECT_NEAR(unit.fromZ + unit.fromSwapZ, drawn, 0.01) << way << ' ' << tick;
            EXPECT_NEAR(unit.z + unit.swapZ, drawn, 12) << way << ' ' << tick;
            drawn = unit.z + unit.swapZ;
        }
        EXPECT_EQ(match.unit(first).swapZ, 0);
    }
}

TEST(Capture, EnemiesAreSeenHeardOfOrUnknown) {
    CapturedMatch match("broadlevels", inTheDark());
    const auto radar = match.add("tarrad", 300, 4000);
    const auto* const type = match.world().unit(radar)->type;
    const auto near = match.add("scrsol", 400, 4000, 1);
    const auto onRadar = match.add("scrsol", 300.0f + static_cast<float>(type->radarDistance) - 50, 4000, 1);
    match.run(60);

    EXPECT_TRUE(match.unit(radar).sharedView);
    EXPECT_TRUE(match.unit(near).inSight);
    EXPECT_FALSE(match.unit(onRadar).inSight);
    EXPECT_TRUE(match.unit(onRadar).onRadar);
    EXPECT_EQ(match.moment().fogCellR({400, 4000}), fog_cell::inSight);

    net::Command& off = match.outbox.pendingCommands.emplace_back();
    off.type = net::Cmd::Activate, off.unit = radar, off.param = 0;
    match.run(30);
    EXPECT_FALSE(match.unit(onRadar).onRadar);
}

TEST(Capture, FogKeptBlockByBlockEqualsFogMadeAnew) {
    CapturedMatch match("broadlevels", inTheDark());
    const WorldPoint commander = match.frame().liveUnits.front()->point();
    EXPECT_EQ(match.moment().fogCellR(commander), fog_cell::inSight) << "before the first tick";

    const auto scout = match.add("tarsct", 200, 4000);
    match.add("scrjam", 1400, 4000, 1);
    send(match, net::Cmd::Move, scout, 1400, 4040);
    for (int step = 0; step < 400; ++step) {
        match.run(3);
        Frame anew;
        FogCapture().capture(match.world(), match.viewer.facts(), anew);
        ASSERT_EQ(match.frame().fog, anew.fog) << step;
    }
    EXPECT_EQ(match.moment().fogCellR({700, 4000}), fog_cell::explored);
}

TEST(Capture, NoShotOfAFightIsLostWhenManyTicksRunForOneFrame) {
    const auto fight = [](int ticksAFrame) {
        CapturedMatch match;
        const auto loser = match.add("tarsct", 600, 600);
        for (const float z : {550.0f, 600.0f, 650.0f}) match.add("scrtnk", 720, z, 1);
        std::array<std::size_t, 3> counts{};
        for (int tick = 0; tick < 600; tick += ticksAFrame) {
            match.run(ticksAFrame);
            const TickEvents& due = match.snapshots.events.takeDue(match.frame().tick);
            counts[0] += due.shots.size(), counts[1] += due.hits.size(), counts[2] += due.smokeTicks.size();
        }
        const UnitR* const wreck = match.frame().unit(loser);
        EXPECT_TRUE(!wreck || (wreck->corpseShown && wreck->corpseFootX > 0));
        return counts;
    };
    const auto singly = fight(1);
    EXPECT_GT(singly[0], 0U);
    EXPECT_GT(singly[1], 0U);
    EXPECT_EQ(singly[2], 600U);
    EXPECT_EQ(fight(15), singly);
}

}  // namespace
}  // namespace vh::client
