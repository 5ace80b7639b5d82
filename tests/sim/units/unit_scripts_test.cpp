/*
 * Checks the traffic between a unit and its script: when functions are started, which values a
 * script can read and set, and where the pieces it moves end up. Each test writes a tiny script in
 * opcodes, puts a unit that runs it into a FlatWorld, and reads the script's static variables or
 * the state of the unit afterwards. Some calls take effect at once, while others need ticks to
 * pass.
 */
#include "sim/units/unit_scripts.h"

#include "sim/units/piece_points.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using test::FlatWorld;
using test::ScriptSource;
using enum cob::Opcode;

// A view into the running script and not a copy, so it must be read before the unit is moved or
// removed.
std::span<const std::int32_t> statics(const FlatWorld& flat, const Unit& unit) {
    return scriptOf(flat.world, unit).machine.statics();
}

TEST(UnitScripts, ActivateWaitsUntilCreateLetsGo) {
    FlatWorld flat;
    UnitType& plant =
        flat.scripted("plant", {.scripts = {{"Create", {PushConst, 1000, Sleep, Return}},
                                            {"Activate", {PushConst, 1, PopStatic, 0, Return}},
                                            {"Deactivate", {PushConst, 2, PopStatic, 0, Return}}},
                                .statics = 1});
    plant.activateWhenBuilt = plant.onOffable = true;
    const Unit& unit = flat.add(plant, 100, 100);
    // Create sleeps for 1000 milliseconds, which is 30 ticks. After 28 it still holds Activate
    // back, and after 32 Activate has run.
    flat.run(28);
    EXPECT_EQ(statics(flat, unit)[0], 0);
    flat.run(4);
    EXPECT_EQ(statics(flat, unit)[0], 1);
    switchScriptEdge(flat.world, flat.world.roster.units[0], false);
    EXPECT_EQ(statics(flat, unit)[0], 2) << "runs at once, not with the next tick";
}

TEST(UnitScripts, DoNotShutADoorOnSomebody) {
    FlatWorld flat;
    UnitType& factory = flat.scripted(
        "factory", {.scripts = {{"Open", {PushConst, 18, PushConst, 1, SetUnitValue, Return}},
                                {"Close", {PushConst, 18, PushConst, 0, SetUnitValue, Return}}}});
    factory.maxVelocity = Fixed();
    factory.footprintX = 2;
    // The factory covers x 96 to 128 in two cells of 16. The visitor at 120 stands in the middle
    // of the second one, marked C.
    factory.yardMap = "oC";
    const std::int32_t built = flat.add(factory, 112, 104).id;
    const auto tell = [&](const char* function) {
        // Looked up by id each time, because adding the visitor may move the units in memory.
        notifyUnitScript(flat.world, *flat.world.unit(built), function);
        return scriptOf(flat.world, *flat.world.unit(built)).yardOpen;
    };
    EXPECT_TRUE(tell("Open"));
    const std::int32_t visitor = flat.add(flat.type("tank"), 120, 104).id;
    // The script asks for the yard to be shut, but the request has no effect while somebody stands
    // in it.
    EXPECT_TRUE(tell("Close"));
    // A unit whose death has begun no longer holds the door.
    flat.world.unit(visitor)->deathAge = 0;
    EXPECT_FALSE(tell("Close"));
}

TEST(UnitScripts, AreNotNeededToBeOn) {
    // This type has no script, so whether it is on follows from the unit alone.
    FlatWorld flat;
    UnitType& radar = flat.type("radar");
    radar.activateWhenBuilt = true;
    EXPECT_TRUE(isOn(flat.world, flat.add(radar, 100, 100)));
    EXPECT_FALSE(isOn(flat.world, flat.add(radar, 200, 100, 0, false))) << "not yet built";
}

TEST(UnitScripts, ReadWhatTheUnitIs) {
    struct Case {
        const char* what;
        test::Code question;
        std::int32_t answer;
    };
    // Positions are packed with x in the high half and z in the low half, here 100 and 200.
    // Heights are in 16.16, so ground at 50 reads as 50 << 16, and off the map the answer is -1 in
    // the same form.
    const std::int32_t here = (100 << 16) + 200;
    // Get takes the number of the value and four arguments, and those not needed are 0. The
    // direction for 3 and 4 is 36.87 degrees, and 36.87 / 360 * 65536 is about 6712.
    const Case cases[] = {
        {"health in percent", {PushConst, 4, GetUnitValue}, 50},
        {"build percent left", {PushConst, 17, GetUnitValue}, 0},
        {"own position, packed",
         {PushConst, 9, PushConst, 1, PushConst, 0, PushConst, 0, PushConst, 0, Get},
         here},
        {"nobody's position", {PushConst, 9, PushConst, 8, PushConst, 0, PushConst, 0, PushConst, 0, Get}, 0},
        {"ground height",
         {PushConst, 16, PushConst, here, PushConst, 0, PushConst, 0, PushConst, 0, Get},
         50 << 16},
        {"ground off the map",
         {PushConst, 16, PushConst, 0x7FFF, PushConst, 0, PushConst, 0, PushConst, 0, Get},
         -65536},
        {"a direction",
         {PushConst, 14, PushConst, 3 << 16, PushConst, 4 << 16, PushConst, 0, PushConst, 0, Get},
         6712},
        {"a distance", {PushConst, 15, PushConst, 300, PushConst, 400, PushConst, 0, PushConst, 0, Get}, 500},
        {"no such value", {PushConst, 99, GetUnitValue}, 0},
    };
    for (const Case& c : cases) {
        test::Code code = c.question;
        // Completes the question: its answer is stored in static 0, where the test can read it.
        for (const test::Word word : {test::Word(PopStatic), test::Word(0), test::Word(Return)})
            code.push_back(word);
        // A new world for each case, so that the unit has the id 1 which the question about its
        // own position uses.
        FlatWorld flat;
        Unit& unit = flat.add(flat.scripted("one", {.scripts = {{"Ask", code}}, .statics = 1}), 100, 200);
        unit.health = Fixed::fromInt(250);
        notifyUnitScript(flat.world, unit, "Ask");
        EXPECT_EQ(statics(flat, unit)[0], c.answer) << c.what;
    }
}

TEST(UnitScripts, QueriesLeaveNoTrace) {
    FlatWorld flat;
    Unit& unit =
        flat.add(flat.scripted("gun", {.scripts = {{"QueryPrimary",
                                                    {PushConst, 1, PopStatic, 0, PushConst, 1, PushConst, 90,
                                                     Rand, PopStack, PushConst, 1, PopLocal, 0, Return}}},
                                       .pieces = {"base", "flare"},
                                       .statics = 1}),
                 100, 100);
    // The script writes a static and draws a random number before it answers through its first
    // local. Both would change the hash, so an equal hash shows that the query put them back.
    const std::uint64_t before = flat.world.stateHash();
    EXPECT_EQ(queryUnitScript(flat.world, unit, "QueryPrimary"), 1);
    // A function that the script lacks gives -1, which cannot be mistaken for a piece.
    EXPECT_EQ(queryUnitScript(flat.world, unit, "QuerySecondary"), -1);
    EXPECT_EQ(flat.world.stateHash(), before);
}

// A muzzle at the front of the model lies where the unit drives, and moves with the turret that carries it.
TEST(UnitScripts, PiecesStandWhereTheyAreDrawn) {
    FlatWorld flat;
    UnitType& tank = flat.scripted("tank", {.scripts = {{"Left", {PushConst, 0x4000, TurnNow, 0, 1, Return}}},
                                            .pieces = {"turret", "flare"}});
    const auto units = [](std::int32_t n) { return n * 65536; };
    // Offsets are relative to the parent, and the flare's height of 8 is the 5 of the base plus
    // the 3 of the turret. The script numbers its pieces differently: its piece 1 is model piece
    // 2.
    tank.modelPieces = {{.offset = {0, units(5), 0}},
                        {.offset = {0, units(3), 0}, .parent = 0, .script = 0},
                        {.offset = {0, 0, units(-10)}, .parent = 1, .script = 1}};
    Unit& unit = flat.add(tank, 100, 100);
    flat.world.runtime.ticking = true;  // So places are remembered, and must be forgotten in time.
    const auto expectMuzzle = [&](std::int32_t x, std::int32_t z) {
        const Point3 muzzle = unitPiecePoint(flat.world, unit, 1);
        EXPECT_EQ(muzzle[0].raw(), units(x));
        EXPECT_EQ(muzzle[1].raw(), units(8));
        EXPECT_EQ(muzzle[2].raw(), units(z));
    };
    expectMuzzle(100, 110);
    unit.heading = 0x4000;  // towards +x
    expectMuzzle(110, 100);
    // The turret adds a quarter turn to that of the hull. Together they make half a circle, so the
    // muzzle goes from z 110 to 90.
    notifyUnitScript(flat.world, unit, "Left");
    expectMuzzle(100, 90);
    EXPECT_EQ(unitPiecePoint(flat.world, unit, 77)[0], unit.x) << "a script may answer with any number";
}

TEST(UnitScripts, HearOfMovementOnce) {
    const auto count = [](int which) {
        return test::Code{PushStatic, which, PushConst, 1, Add, PopStatic, which, Return};
    };
    FlatWorld flat;
    Unit& unit = flat.add(flat.scripted("tank", {.scripts = {{"StartMoving", count(0)},
                                                             {"StopMoving", count(1)},
                                                             {"MoveRate1", count(2)},
                                                             {"MoveRate3", count(3)}},
                                                 .statics = 4}),
                          100, 100);
    // A crawl, full speed and a halt, three ticks each. A function called on every tick would
    // count to 3 or more instead of 1.
    for (const auto speed : {Fixed::fromRaw(1000), unit.maxSpeed, Fixed()}) {
        unit.speed = speed;
        flat.run(3);
    }
    const auto heard = statics(flat, unit);
    EXPECT_EQ((std::vector(heard.begin(), heard.end())), (std::vector<std::int32_t>{1, 1, 1, 1}));
}

}  // namespace
}  // namespace vh::sim
