/*
 * Checks who controls a unit's guns and when its script hears that a gun has lost its aim. Gunboat
 * sets up one boat with two aimed guns and a small script that counts the calls. The tests then
 * drop aims directly, or change the unit's state and let syncSlotMode decide, and read the result
 * from the slots and from the script's statics.
 */
#include "sim/units/slots.h"

#include "sim/orders/entry.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "tests/sim/combat/arms.h"

#include <gtest/gtest.h>

namespace vh::sim::combat {
namespace {

using test::beam;
using test::FlatWorld;
using enum cob::Opcode;

// Its script counts in 0 how often a gun was lowered, and keeps in 1 the number of the last one.
struct Gunboat : FlatWorld {
    Gunboat() {
        UnitType& type = scripted("boat", {.scripts = {{"TargetCleared",
                                                        {CreateLocal, PushStatic, 0, PushConst, 1, Add,
                                                         PopStatic, 0, PushLocal, 0, PopStatic, 1, Return}}},
                                           .statics = 2});
        type.weapons = {beam(200), beam(200)};
        // The second gun, index 1, is number 2 to the script, so a test can tell the two
        // numberings apart.
        type.scriptWeaponNumber = {0, 2, 0};
        add(type, 100, 100);
        // Both guns start with a target, so that dropping it is a change the script can hear of.
        for (int slot = 0; slot < 2; ++slot) setSlotTarget(boat(), slot, 77);
    }
    Unit& boat() { return world.roster.units.front(); }
    int lowered() { return scriptOf(world, boat()).machine.statics()[0]; }
    int lastLowered() { return scriptOf(world, boat()).machine.statics()[1]; }
};

TEST(WeaponSlots, TellTheScriptOnceThatAGunIsFree) {
    Gunboat sea;
    dropSlotTarget(sea.world, sea.boat(), 1);
    EXPECT_EQ(sea.lastLowered(), 2) << "the number that the script knows it by";
    // Nothing is left to drop, so the script is not called again and the count stays at 1.
    dropSlotTarget(sea.world, sea.boat(), 1);
    EXPECT_EQ(sea.lowered(), 1);
    setSlotPoint(sea.boat(), 1, {50, 50});
    dropSlotPoint(sea.world, sea.boat(), 1);
    EXPECT_EQ(sea.lowered(), 2);
    EXPECT_EQ(sea.boat().weapons.slotPointMask, 0);
}

TEST(WeaponSlots, BelongToWhomTheUnitsStateSays) {
    // Compared directly with slotManualKind, so the order of these names must match the numbers
    // stored there.
    enum Kind { automatic, ordered, working, disabled };
    struct Case {
        const char* what;
        void (*change)(Unit&);
        Kind kind;
    };
    const auto give = [](Unit& unit) -> Order& {
        Order& order = unit.orders.emplace_back();
        order.base = true;
        order.targetId = 5;
        return order;
    };
    // Static, so that the lambdas in the table can use it without a capture. With a capture they
    // would not convert to the plain function pointer in Case.
    static const auto order = give;
    const Case cases[] = {
        {"idle", [](Unit&) {}, automatic},
        {"attacks", [](Unit& u) { order(u); }, ordered},
        {"guards", [](Unit& u) { order(u).guard = true; }, automatic},
        {"gets in", [](Unit& u) { order(u).load = true; }, automatic},
        {"bombs a point",
         [](Unit& u) { order(u).airSuppress = air_suppress::bombs, u.orders[0].targetId = 0; }, ordered},
        {"carried, though it attacks", [](Unit& u) { order(u), u.carrierId = 9; }, disabled},
        {"paralysed", [](Unit& u) { u.paralysisTicks = 1; }, disabled},
        {"raises a wreck", [](Unit& u) { u.work.abilityTarget = 4; }, working},
        {"builds", [](Unit& u) { u.work.buildTarget = 4; }, automatic},
    };
    for (const Case& c : cases) {
        Gunboat sea;
        c.change(sea.boat());
        syncSlotMode(sea.world, sea.boat());
        EXPECT_EQ(sea.boat().weapons.slotManualKind, c.kind) << c.what;
        // One bit for each of three slots, although the boat has only two guns.
        EXPECT_EQ(sea.boat().weapons.slotAuto, c.kind == automatic ? 7 : 0) << c.what;
        // Taking the slots out of automatic mode drops both targets, one call for each gun. In
        // automatic mode they are kept and the script hears nothing.
        EXPECT_EQ(sea.lowered(), c.kind == automatic ? 0 : 2) << c.what;

        // With the causes removed, the next sync must hand the slots back, whichever state came
        // before.
        sea.boat().orders.clear();
        sea.boat().carrierId = sea.boat().paralysisTicks = sea.boat().work.abilityTarget = 0;
        syncSlotMode(sea.world, sea.boat());
        EXPECT_EQ(sea.boat().weapons.slotAuto, 7) << "after it: " << c.what;
    }
}

TEST(WeaponSlots, LoseThePointsOfOrdersThatAreGone) {
    Gunboat sea;
    UnitType& type = sea.type("boat");
    type.weapons[1].flags |= test::flag(WeaponFlag::Interceptor);
    setSlotPoint(sea.boat(), 0, {50, 50});
    setSlotPoint(sea.boat(), 1, {50, 50});
    syncSlotMode(sea.world, sea.boat());
    // The boat has no orders, so the point of slot 0 goes. Only bit 1 stays, which makes 2.
    EXPECT_EQ(sea.boat().weapons.slotPointMask, 2) << "an interceptor keeps its missile";
}

}  // namespace
}  // namespace vh::sim::combat
