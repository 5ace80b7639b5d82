/*
 * Sends planes to a repair pad and follows them until they stand on it, wait for it or give it up.
 * Airfield builds a pad whose small script names its one landing place, and a plane type to go
 * with it. Trips begin in three ways: by the plane's own autoRepair, by airRepairNow() or by a
 * landing command. A plane is on the pad once its carrierId is the pad's id, which is what
 * ticksUntilOn() waits for.
 */
#include "demo/writers/script.h"
#include "sim/combat/stop.h"
#include "sim/commands/commands.h"
#include "sim/missions/pads.h"
#include "sim/orders/entry.h"
#include "sim/types/type_registry.h"
#include "sim/units/cargo.h"
#include "sim/world/unit_facts.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

// A pad with one place and rich owners, and planes that can lose three quarters of their health.
struct Airfield : test::FlatWorld {
    Airfield() : FlatWorld(2, 128) {
        demo::Script script;
        // The script answers with the number of its piece "place", and the model puts that piece
        // 20 above the pad's origin. That is why a plane on the pad is expected 20 above the pad's
        // ground height.
        script.function("QueryLandingPad", [&] {
            const demo::Variable answer = script.local();
            script.set(answer, static_cast<std::int32_t>(script.piece("place")));
        });
        UnitType& pad = type("pad");
        pad.script = std::make_shared<const cob::File>(cob::load(script.write(), "pad"));
        pad.modelPieces = {{.offset = {0, demo::length(20), 0}, .script = 0}};
        pad.maxVelocity = Fixed();
        pad.footprintX = pad.footprintZ = 4;
        pad.builder = pad.isAirBase = pad.activateWhenBuilt = true;
        pad.workerTime = 300;
        UnitType& plane = type("plane");
        plane.canFly = true;
        plane.cruiseAlt = 100;
        plane.maxVelocity = Fixed::fromInt(6);
        plane.turnRate = 900;
        plane.buildTime = 100;
        for (Player& player : world.roster.players) {
            player.economy.energy = player.economy.metal = 10000;
            player.economy.energyStorage = player.economy.metalStorage = 10000;
        }
    }

    std::int32_t addPlane(float x, float z, std::int32_t health) {
        Unit& plane = add(type("plane"), x, z);
        plane.health = Fixed::fromInt(health);
        return plane.id;
    }
    Unit& unit(std::int32_t id) { return *world.unit(id); }
    // Returns the limit when the plane does not get there, so that a check for fewer ticks fails;
    // a plane already on the pad gives 0.
    int ticksUntilOn(std::int32_t id, std::int32_t pad, int most = 3000) {
        int ticks = 0;
        while (ticks < most && unit(id).carrierId != pad) run(1), ++ticks;
        return ticks;
    }
};

TEST(AirPads, RepairADamagedPlaneAndLetItGoOn) {
    Airfield field;
    const std::int32_t pad = field.add(field.type("pad"), 1000, 1000).id;
    const std::int32_t plane = field.addPlane(300, 300, 100);
    field.run(31);  // a new pad is known within a second
    field.unit(plane).flight.autoRepair = true;
    EXPECT_LT(field.ticksUntilOn(plane, pad), 1500);
    EXPECT_EQ(field.unit(plane).flightHeight, field.unit(pad).groundHeight + Fixed::fromInt(20));
    // The repair order goes away when the work is done, while the plane stays on the pad. So the
    // wait is for an empty queue and not for a change of carrier.
    for (int tick = 0; tick < 3000 && !field.unit(plane).orders.empty(); ++tick) field.run(1);
    EXPECT_EQ(field.unit(plane).health, Fixed::fromInt(500));
    EXPECT_EQ(field.unit(plane).carrierId, pad) << "stays until it has somewhere to go";

    orders::order(field.world, plane, 300, 300, false);
    field.run(300);
    EXPECT_EQ(field.unit(plane).carrierId, 0);
    EXPECT_LT(field.unit(plane).x.toFloat(), 500);
}

TEST(AirPads, TellAFlyerToOpenItsClawOnTheWayDown) {
    Airfield field;
    demo::Script script;
    // Busy serves as a signal: the test can read it from outside and so knows that EndTransport
    // has run.
    script.function("EndTransport", [&] { script.set(demo::Fact::Busy, 1); });
    field.type("plane").script = std::make_shared<const cob::File>(cob::load(script.write(), "plane"));
    const std::int32_t pad = field.add(field.type("pad"), 1000, 1000).id,
                       plane = field.addPlane(900, 900, 500);
    applyCommand(field.world, {},
                 {.type = net::Cmd::LandAtAirBase, .unit = plane, .param = pad, .order = {}});
    for (int tick = 0; tick < 1500 && !scriptOf(field.world, field.unit(plane)).busy; ++tick) field.run(1);
    // Still in the air when the signal comes, so the claw opens before the plane touches the pad.
    // The landing then follows within 300 ticks.
    EXPECT_EQ(field.unit(plane).flightState, flight_state::airborne);
    EXPECT_LT(field.ticksUntilOn(plane, pad), 300);
}

TEST(AirPads, TakeOneAfterTheOther) {
    Airfield field;
    const std::int32_t pad = field.add(field.type("pad"), 1000, 1000).id;
    const std::int32_t first = field.addPlane(900, 900, 100), second = field.addPlane(300, 300, 100);
    field.run(31);
    EXPECT_TRUE(pads::airRepairNow(field.world, first));
    field.ticksUntilOn(first, pad);
    EXPECT_TRUE(pads::airRepairNow(field.world, second));
    // The second plane has 990 units to fly at 6 a tick, about 165 ticks. After 300 it has had
    // time to arrive and is still not on the pad, which the first one holds.
    field.run(300);
    EXPECT_EQ(field.unit(second).carrierId, 0);
    EXPECT_FALSE(field.unit(second).orders.empty()) << "circles";
    orders::order(field.world, first, 300, 300, false);
    EXPECT_LT(field.ticksUntilOn(second, pad), 1500);
}

// On the water, say. The plane is just coming down when a transport takes the pad away.
TEST(AirPads, AreLostOnceSomebodyCarriesThem) {
    Airfield field;
    field.type("pad").maxVelocity = Fixed::fromInt(1);
    field.type("crane").canLoad = true;
    const std::int32_t pad = field.add(field.type("pad"), 1000, 1000).id,
                       crane = field.add(field.type("crane"), 1100, 1000).id,
                       plane = field.addPlane(300, 300, 100);
    const auto land = [&](std::uint8_t flags) {
        applyCommand(
            field.world, {},
            {.type = net::Cmd::LandAtAirBase, .unit = plane, .param = pad, .flags = flags, .order = {}});
    };
    land(net::queueReplace);
    orders::order(field.world, plane, 300, 1000, true);
    // Waits for the last part of the trip, in which the front order's goal is the landing place
    // itself. Taking the pad away any sooner would test a plane that is merely on its way.
    for (int tick = 0; tick < 1500 && field.unit(plane).orders.front().goalMode != goal_mode::landsOnPlace;
         ++tick)
        field.run(1);
    ASSERT_EQ(field.unit(plane).orders.size(), 2U);
    ASSERT_TRUE(embarkInto(field.world, pad, crane));
    field.run(900);
    EXPECT_EQ(field.unit(plane).carrierId, 0);
    EXPECT_NEAR(field.unit(plane).x.toFloat(), 300, 60) << "it goes on with its next order";

    orders::order(field.world, plane, 600, 600, false);
    // The pad is still in the crane. The command would replace the queue if it were accepted, so a
    // front order without a carrier shows that the plain move has survived.
    land(net::queueReplace);
    EXPECT_EQ(field.unit(plane).orders.front().carrierId, 0)
        << "no order to land there takes the place of another";
}

TEST(AirPads, SendNobodyAgainWhomThePlayerHasStopped) {
    Airfield field;
    const std::int32_t pad = field.add(field.type("pad"), 1000, 1000).id;
    const std::int32_t plane = field.addPlane(300, 300, 100);
    field.run(31);
    field.unit(plane).flight.autoRepair = true;
    field.run(31);
    ASSERT_TRUE(pads::isOnPadTrip(field.unit(plane)));
    combat::stop(field.world, plane);
    // Two seconds in which autoRepair is still on and the plane still damaged. It took no more
    // than one to send it off before, so staying put is due to the stop.
    field.run(61);
    EXPECT_FALSE(pads::isOnPadTrip(field.unit(plane)));
    // Less health than at the time of the stop, 50 after 100, makes the plane go by itself again.
    field.unit(plane).health = Fixed::fromInt(50);
    EXPECT_LT(field.ticksUntilOn(plane, pad), 1500) << "after another hit";
}

}  // namespace
}  // namespace vh::sim
