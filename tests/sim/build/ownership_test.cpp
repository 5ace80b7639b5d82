#include "sim/build/ownership.h"

#include "sim/build/production.h"
#include "sim/orders/entry.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim::build {
namespace {

using test::FlatWorld;
using enum cob::Opcode;

TEST(Gifts, GoToAlliesWhoMayHaveThem) {
    struct Case {
        const char* what;
        void (*spoil)(World&, Unit&);
    };
    const Case cases[] = {
        {"to an enemy", [](World& w, Unit&) { w.roster.players[1].team = 7; }},
        {"to the defeated", [](World& w, Unit&) { w.roster.players[1].defeated = true; }},
        {"of the defeated", [](World& w, Unit&) { w.roster.players[0].defeated = true; }},
        {"to whom owns enough", [](World& w, Unit&) { w.rules.unitLimit = 1; }},
        {"of somebody else's unit", [](World&, Unit& u) { u.owner = 2; }},
        {"of a frame", [](World&, Unit& u) { u.underConstruction = true; }},
        {"in the air", [](World&, Unit& u) { u.flightState = flight_state::airborne; }},
        {"on board", [](World&, Unit& u) { u.carrierId = 2; }},
        {"with a load",
         [](World& w, Unit& u) {
             u.transport.attached = {2};
             w.unit(2)->carrierId = u.id;
         }},
    };
    for (std::size_t i = 0; i <= std::size(cases); ++i) {
        FlatWorld flat(3);
        flat.world.roster.players[1].team = 0;
        flat.add(flat.type("tank"), 100, 100);
        flat.add(flat.type("tank"), 200, 100, 1);
        if (i < std::size(cases)) cases[i].spoil(flat.world, *flat.world.unit(1));
        EXPECT_EQ(giveUnit(flat.world, 1, 0, 1), i == std::size(cases))
            << (i < std::size(cases) ? cases[i].what : "nothing speaks against it");
    }
}

// A works in full swing, with a helper, a guard and a foe: nothing of it goes on under the new player.
TEST(ChangeOfOwner, EndsAllThatWasBegun) {
    FlatWorld flat;
    World& world = flat.world;
    const auto say = [](std::int64_t on) { return test::Code{PushConst, on, PopStatic, 0, Return}; };
    UnitType& works =
        flat.scripted("works", {.scripts = {{"Activate", say(1)}, {"Deactivate", say(2)}}, .statics = 1});
    works.maxVelocity = Fixed();
    works.builder = works.onOffable = works.activateWhenBuilt = true;
    UnitType& gun = flat.type("gun");
    gun.weapons.resize(1);
    flat.add(works, 300, 300);
    const std::int32_t child = flat.add(flat.type("tank"), 300, 300, 0, false).id;
    const std::int32_t helper = flat.add(flat.type("truck"), 400, 300).id;
    const std::int32_t foe = flat.add(gun, 600, 300, 1).id;
    Unit& unit = *world.unit(1);
    unit.factory.productionQueue = {&flat.type("tank"), &flat.type("tank")};
    unit.factory.childId = child;
    unit.squad = 3;
    unit.hits.kills = 7;
    unit.weapons.stockpile[0] = 2;
    unit.health = Fixed::fromInt(123);
    units::setActive(world, 1, false);
    orders::order(world, 1, 500, 500, false);
    world.unit(child)->site.yardHostId = 1;
    world.unit(helper)->work.repairTarget = 1;
    Order attack;
    attack.targetId = 1;
    attack.base = true;
    world.unit(foe)->orders = {attack, attack};
    world.unit(foe)->weapons.slotTarget[0] = 1;

    ASSERT_TRUE(changeOwner(world, unit, 1));
    EXPECT_EQ(unit.owner, 1);
    EXPECT_EQ(world.roster.players[0].stats.unitCount, 1) << "the truck";
    EXPECT_EQ(world.roster.players[1].stats.unitCount, 2);
    EXPECT_FALSE(world.unit(child)->alive());
    EXPECT_TRUE(unit.factory.productionQueue.empty());
    EXPECT_TRUE(unit.standing.rallyOrders.empty());
    EXPECT_EQ(unit.squad + unit.hits.kills, 0);
    EXPECT_EQ(unit.weapons.stockpile[0], 2) << "missiles stay in the silo";
    EXPECT_EQ(unit.health, Fixed::fromInt(123));
    EXPECT_EQ(world.unit(helper)->work.repairTarget, 0);
    EXPECT_TRUE(world.unit(foe)->orders.empty());
    EXPECT_EQ(world.unit(foe)->weapons.slotTarget[0], 0);
    EXPECT_FALSE(isOn(world, unit)) << "what was switched off stays off";
    EXPECT_EQ(scriptOf(world, unit).machine.statics()[0], 2);
    EXPECT_FALSE(changeOwner(world, unit, 1)) << "it is his already";
}

}  // namespace
}  // namespace vh::sim::build
