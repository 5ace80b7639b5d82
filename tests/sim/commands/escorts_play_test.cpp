// Units that go with others or make room for them, played by commands alone.

#include "sim/core/cells.h"
#include "tests/support/play.h"

namespace vh::sim {
namespace {

using net::Cmd;
using test::Play;

// Gives units orders as a player would and checks what becomes of them around others: guards
// behind a ward, planes over tanks, wrecks, air pads, barges and ways round what stands near. A
// test places units in the shared match, orders them by id, lets time pass with run or runUntil,
// and reads their state back. Where a test chooses a pathfinding mode, it does so before
// match.begin. Distances are compared squared, so a limit of 300 is written 300 * 300.
constexpr PathfindingMode bothModes[] = {PathfindingMode::Retail, PathfindingMode::Rirozo};

TEST_F(Play, GuardsFollowAWardThatDrivesAway) {
    for (const PathfindingMode mode : bothModes) {
        for (const int guards : {4, 32}) {
            SCOPED_TRACE(testing::Message() << guards << " guards, mode " << static_cast<int>(mode));
            match.pathfinding = mode;
            match.begin("plainfield", 2);
            const std::int32_t ward = add("tartnk", 300, 300);
            const std::vector<std::int32_t> ids = match.addRows("tartnk", guards, 8, 400, 300, 40);
            for (const std::int32_t id : ids) tell(id, Cmd::Guard, ward);
            run(900);
            send(ward, Cmd::Move, 900, 850);
            run(3000);
            // Shows that the ward has really left. A guard that stayed near (400, 300) would then
            // be 500 and 550 away from the goal (900, 850), which is 552500 squared against a
            // limit of 90000.
            EXPECT_GT(unit(ward).x, Fixed::fromInt(800));
            for (const std::int32_t id : ids)
                EXPECT_LT(distanceSq(unit(id).x, unit(id).z, unit(ward).x, unit(ward).z), 300 * 300);
        }
    }
}

TEST_F(Play, APlaneLandsBesideWhoHasDrivenUnderIt) {
    for (const PathfindingMode mode : bothModes) {
        SCOPED_TRACE(testing::Message() << "mode " << static_cast<int>(mode));
        match.pathfinding = mode;
        match.begin("plainfield", 2);
        for (Feature& rock : world.terrain.features) features::swapFeature(world, rock, -1);
        struct Meeting {
            float x, z;
            std::int32_t plane, tank;
        };
        std::vector<Meeting> meetings;
        for (int place = 0; place < 40; ++place) {
            // The integer division puts the places in pairs, two to a row: place 5 gives x = 800
            // and z = 130 + 40 * 2 = 210, with its plane starting at 860 and its tank at 650.
            const float x = place % 2 == 0 ? 300.0f : 800.0f, z = 130.0f + 40 * static_cast<float>(place / 2);
            meetings.push_back({x, z, add("tarbmr", x + 60, z), add("tartnk", x - 150, z)});
        }
        for (const Meeting& at : meetings) send(at.plane, Cmd::Move, at.x, at.z);
        // The planes have their orders by now. The tanks set out one by one, the last 39 * 5 = 195
        // after the first, so they meet the planes at different stages of landing.
        for (const Meeting& at : meetings) {
            send(at.tank, Cmd::Move, at.x, at.z);
            run(5);
        }
        run(900);
        for (const Meeting& at : meetings) send(at.tank, Cmd::Move, at.x - 150, at.z);
        run(1200);
        // A tank held under a plane would still be near at.x. For x = 300 it is sent to 150 and
        // must get below 220.
        for (const Meeting& at : meetings) EXPECT_LT(unit(at.tank).x, Fixed::fromFloat(at.x - 80));
        for (const Meeting& at : meetings) EXPECT_EQ(unit(at.plane).flightState, flight_state::onGround);
    }
}

// A heap of scrap on top of a unit would hold it for good.
TEST_F(Play, WhatFallsFromAboveLeavesNoWreckOnAUnit) {
    const std::int32_t below = add("tartnk", 300, 300), plane = add("tartrn", 400, 300);
    send(plane, Cmd::Move, 300, 300);
    // The plane must have come to rest over the tank before it is wrecked, or it would fall
    // somewhere on the way.
    ASSERT_TRUE(runUntil(300, [&] { return unit(plane).orders.empty() && unit(plane).speed == Fixed(); }));
    const std::int32_t works = add("tarfac", 700, 700), newest = add("tartnk", 700, 700);
    wreck(plane);
    wreck(works);
    for (const std::int32_t id : {below, newest}) send(id, Cmd::Move, 500, 500);
    run(900);
    // Both start 200 and 200 away from the goal, 80000 squared, so neither meets the limit of 3600
    // without having moved. The 60 leaves room for two tanks sent to one point.
    for (const std::int32_t id : {below, newest})
        EXPECT_LT(distanceSq(unit(id).x, unit(id).z, Fixed::fromInt(500), Fixed::fromInt(500)), 60 * 60);
}

TEST_F(Play, WhoIsWholeMakesRoomOnAnAirPad) {
    const std::int32_t pad = add("tarpad", 500, 500);
    std::vector<std::int32_t> planes;
    for (int place = 0; place < 8; ++place) {
        planes.push_back(add("tarftr", 200 + 60 * static_cast<float>(place), 200));
        unit(planes.back()).health = Fixed::fromInt(100);
        tell(planes.back(), Cmd::LandAtAirBase, pad);
    }
    const auto isMended = [&](std::int32_t id) { return !isHurt(id); };
    // All eight must be whole at the same moment, though they share a single pad.
    EXPECT_TRUE(runUntil(6000, [&] { return std::ranges::all_of(planes, isMended); }));
    for (const std::int32_t id : planes)  // or whoever shoots at planes would shoot at them
        EXPECT_NE(unit(id).flightState, flight_state::airborne);
}

TEST_F(Play, APatrolIsTakenBackWithBothItsEnds) {
    for (const char* name : {"tartnk", "tarftr"}) {
        SCOPED_TRACE(name);
        const std::int32_t id = add(name, 300, 300);
        // Sends the patrol point again with the append and remove flags together, which takes the
        // matching order out of the queue.
        const auto takeBack = [&](float x, float z) {
            give(id, {.type = Cmd::Patrol,
                      .x = x,
                      .z = z,
                      .flags = net::queueAppend | net::queueRemove,
                      .order = {}});
        };
        send(id, Cmd::Patrol, 600, 300);
        run(60);
        takeBack(600, 300);
        // The test gave one point, and the patrol's other end came with it. Neither may stay
        // behind.
        EXPECT_TRUE(unit(id).orders.empty());

        send(id, Cmd::Move, 500, 500);
        sendNext(id, Cmd::Patrol, 700, 500);
        sendNext(id, Cmd::Patrol, 700, 700);
        takeBack(700, 700);
        // Here the Move and the first Patrol remain, since both points were ordered by hand.
        EXPECT_EQ(unit(id).orders.size(), 2U) << "its other point was the player's own";
    }
}

TEST_F(Play, EveryOrderCanBePutInFront) {
    const std::int32_t pad = add("tarpad", 300, 700), plane = add("tarftr", 300, 300),
                       chief = add("tarcmd", 700, 300), enemy = add("scrsol", 900, 300, 1);
    for (const std::int32_t id : {plane, chief}) send(id, Cmd::Move, 500, 900);
    give(plane, {.type = Cmd::LandAtAirBase, .param = pad, .flags = net::queueFront, .order = {}});
    give(chief, {.type = Cmd::DGun, .param = enemy, .flags = net::queueFront, .order = {}});
    EXPECT_TRUE(runUntil(900, [&] { return unit(plane).carrierId == pad; }));
    EXPECT_TRUE(runUntil(900, [&] { return isGone(enemy); }));
    // The move to (500, 900) has to wait behind the order put in front, not be replaced by it.
    EXPECT_FALSE(unit(chief).orders.empty());
}

// Starts on a map with water. Tests that choose a pathfinding mode begin their match anew on top
// of this one.
struct PlayAtLakes : Play {
    PlayAtLakes() : Play("sevenweirs") {}
};

TEST_F(PlayAtLakes, UnitsSetDownAtOnePointStandSideBySide) {
    const std::int32_t barge = add("tarbar", 1100, 1990);
    std::vector<std::int32_t> tanks;
    for (const float x : {620.0f, 660.0f, 700.0f, 740.0f}) {
        tanks.push_back(add("tartnk", x, 1900));
        // A Load given to a tank also puts an order in the barge's queue, as the next test
        // asserts, so the four are appended to one another.
        tellNext(tanks.back(), Cmd::Load, barge);
    }
    // One Unload for each tank, all at the same point. They are appended so that loading comes
    // first.
    for (int i = 0; i < 4; ++i) sendNext(barge, Cmd::Unload, 1600, 1700);
    EXPECT_TRUE(runUntil(12000, [&] { return unit(barge).orders.empty(); }));
    for (const std::int32_t id : tanks) {
        EXPECT_EQ(unit(id).carrierId, 0);
        EXPECT_LT(distanceSq(unit(id).x, unit(id).z, Fixed::fromInt(1600), Fixed::fromInt(1700)), 100 * 100);
    }
}

TEST_F(PlayAtLakes, ABargeGivesUpWhoCannotComeToIt) {
    for (const PathfindingMode mode : bothModes) {
        SCOPED_TRACE(testing::Message() << "mode " << static_cast<int>(mode));
        match.pathfinding = mode;
        match.begin("sevenweirs", 2);
        const std::int32_t barge = add("tarbar", 1100, 1990), tank = add("tartnk", 620, 1980);
        tell(tank, Cmd::Load, barge);
        // Without an order here the wait below would be over at once and prove nothing.
        ASSERT_FALSE(unit(barge).orders.empty());
        EXPECT_TRUE(runUntil(9000, [&] { return unit(barge).orders.empty(); }));
    }
}

// The route leads north first. Straight for its second corner the barge would press against the ship.
TEST_F(PlayAtLakes, ABargeFollowsItsRouteRoundAShip) {
    match.pathfinding = PathfindingMode::Rirozo;
    match.begin("sevenweirs", 2);
    const std::int32_t barge = add("tarbar", 1280, 450);
    add("tarshp", 1208, 442);
    send(barge, Cmd::Move, 416, 64);
    Order corner;
    corner.z = Fixed::fromInt(290);
    // Each corner goes to the very front, so the one inserted last is driven to first: the queue
    // becomes (1280, 290), (1080, 290) and then the ordered (416, 64).
    for (const int x : {1080, 1280}) {
        corner.x = Fixed::fromInt(x);
        unit(barge).orders.insert(unit(barge).orders.begin(), corner);
    }
    EXPECT_TRUE(runUntil(1800, [&] { return unit(barge).x < Fixed::fromInt(1200); }))
        << unit(barge).x.floorInt() << ", " << unit(barge).z.floorInt();
}

// The barge stands between it and its place, and the way round begins with a turn aside.
TEST_F(PlayAtLakes, AShipDoesNotTakeAnIdleStrangerForItsCrowd) {
    match.pathfinding = PathfindingMode::Rirozo;
    match.begin("broadlevels", 2);
    add("tartid", 248, 328);
    add("tarbar", 336, 240);
    const std::int32_t ship = add("tarshp", 280, 280);
    send(ship, Cmd::Move, 456, 248);
    // An empty queue alone would also fit a ship that gave up early, so its place is checked
    // afterwards. It starts 32000 squared from the goal, far outside the limit of 1024.
    ASSERT_TRUE(runUntil(1800, [&] { return unit(ship).orders.empty(); }));
    EXPECT_LT(distanceSq(unit(ship).x, unit(ship).z, Fixed::fromInt(456), Fixed::fromInt(248)), 32 * 32)
        << unit(ship).x.floorInt() << ", " << unit(ship).z.floorInt();
}

// Turned away from its course, a body creeps. It has to get as far as the next cell all the same.
TEST_F(PlayAtLakes, ACommanderGetsOutOfTheCornerOfAGunAndABuilder) {
    match.pathfinding = PathfindingMode::Rirozo;
    match.begin("sevenweirs", 2);
    add("targun", 680, 936);
    add("tarsol", 720, 1008);
    add("tarwri", 608, 976);
    const std::int32_t commander = add("tarcmd", 601, 945);
    send(commander, Cmd::Move, 960, 992);
    // Past x = 900 the commander is clear of all three buildings, the farthest of which stands at
    // 720. Whether it arrives exactly does not matter here.
    EXPECT_TRUE(runUntil(1800, [&] { return unit(commander).x > Fixed::fromInt(900); }))
        << unit(commander).x.floorInt() << ", " << unit(commander).z.floorInt();
}

}  // namespace
}  // namespace vh::sim
