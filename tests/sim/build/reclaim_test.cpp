#include "sim/build/reclaim.h"

#include "sim/build/ownership.h"
#include "sim/build/reclaim_targets.h"
#include "sim/combat/death.h"
#include "sim/combat/hits.h"
#include "sim/planes/features.h"
#include "sim/units/units.h"
#include "tests/sim/build/building_site.h"

#include <gtest/gtest.h>

namespace vh::sim::build {
namespace {

constexpr std::int32_t rock = 0, wreck = 1;

// Tanks leave a wreck: their script says so.
struct ScrapYard : test::BuildingSite {
    ScrapYard() {
        using enum cob::Opcode;
        scripted("tank", {.scripts = {{"Killed", {PushConst, 1, PopLocal, 1, Return}}}});
        features::setMapPlacementFeatures(world, std::vector<std::uint16_t>(64 * 64, cell_code::empty), {},
                                          {}, {});
        FeatType stone, hull;
        stone.name = "rock";
        stone.reclaimable = true;
        stone.energy = 30;
        hull.name = "tank_dead";
        hull.footprintX = hull.footprintZ = 2;
        hull.reclaimable = true;
        hull.metal = 200;
        hull.decomposeTicks = 100;
        hull.raisedUnit = &type("tank");
        world.terrain.featTypes = {stone, hull};
        world.terrain.corpseTypes["tank"] = wreck;
        UnitType& trucks = type("truck");
        trucks.canReclamate = trucks.canResurrect = trucks.canCapture = 1;
        truck = add(trucks, 200, 200).id;
    }
    std::int32_t put(std::int32_t x, std::int32_t z) {
        const std::int32_t id = z * 64 + x;
        features::addFeature(
            world, {.id = id, .x = centreOf(x, 1), .z = centreOf(z, 1), .energy = 30, .type = rock});
        return id;
    }
    std::int32_t deadTank(float x, float z) {
        const std::int32_t id = add(type("tank"), x, z, 1).id;
        combat::vhDamageRecord(world, nullptr, *world.unit(id), 510, combat::damage_kind::script);
        run(2);
        return id;
    }
    Unit& builder() { return *world.unit(truck); }
    bool isIdle() { return builder().orders.empty(); }
    float metalMade() { return builder().account.metalMade + builder().account.lastMetalMade; }

    std::int32_t truck = 0;
};

TEST(Reclaim, PaysForAWreckAtTheEndAndKeepsItFromRotting) {
    ScrapYard yard;
    const std::int32_t tank = yard.deadTank(320, 200);
    ASSERT_TRUE(yard.world.combat.corpses.contains(tank));
    reclaim(yard.world, yard.truck, -tank, false);
    const auto stage = [&] { return yard.isIdle() ? 0 : yard.builder().orders.front().missionA.stage; };
    yard.ticksUntil([&] { return stage() == 3; });
    EXPECT_EQ(yard.ticksUntil([&] { return yard.metalMade() > 0; }), 118);
    EXPECT_EQ(yard.metalMade(), 200);
    EXPECT_TRUE(yard.isIdle());
    yard.run(40);
    EXPECT_FALSE(yard.world.combat.corpses.contains(tank));
}

TEST(Reclaim, MakesRoomForABuilding) {
    ScrapYard yard;
    for (const auto& [x, z] : {std::pair{25, 12}, {24, 11}})
        features::addFeature(
            yard.world,
            {.id = z * 64 + x, .x = centreOf(x, 1), .z = centreOf(z, 1), .blocking = true, .type = rock});
    yard.build(yard.truck, 408, 200);
    ASSERT_EQ(yard.builder().orders.size(), 3U);
    EXPECT_EQ(yard.builder().orders[0].reclaimTarget, 11 * 64 + 24) << "the nearest first";
    yard.ticksUntil([&] { return yard.isIdle(); });
    const Unit* const house = yard.world.unit(yard.houseAt(408, 200));
    EXPECT_TRUE(house && !house->underConstruction);
}

TEST(Reclaim, ClearsAnAreaFromNearToFarAndThenGoesOn) {
    ScrapYard yard;
    const std::int32_t far = yard.put(26, 15), near = yard.put(20, 15), outside = yard.put(50, 50);
    reclaimArea(yard.world, yard.truck, 260, 200, 600, 300, false);
    yard.ticksUntil([&] { return !reclaimTargetValid(yard.world, near, false); });
    EXPECT_TRUE(reclaimTargetValid(yard.world, far, false));
    EXPECT_LT(yard.ticksUntil([&] { return yard.isIdle(); }), 1500);
    EXPECT_FALSE(reclaimTargetValid(yard.world, far, false));
    EXPECT_TRUE(reclaimTargetValid(yard.world, outside, false));
}

TEST(Reclaim, FindsNothingOfTheMatchThatWasHereBefore) {
    ScrapYard before, next;
    before.put(20, 15);
    next.put(20, 16);
    for (ScrapYard* yard : {&before, &next}) reclaimArea(yard->world, yard->truck, 260, 200, 600, 300, false);
    const World begun(next.world);
    const int ticks = before.ticksUntil([&] { return before.builder().orders.front().reclaimTarget != 0; });
    before.world = begun;
    before.run(ticks);
    next.run(ticks);
    EXPECT_EQ(before.world.stateHash(), next.world.stateHash());
}

TEST(Reclaim, TakesUnitsApartForTheirMetal) {
    ScrapYard yard;
    yard.type("tank").buildCostMetal = 90;
    const std::int32_t tank = yard.add(yard.type("tank"), 320, 200, 1).id;
    reclaimUnit(yard.world, yard.truck, tank, false);
    EXPECT_LT(yard.ticksUntil([&] { return !yard.world.unit(tank) || !yard.world.unit(tank)->alive(); }),
              1500);
    EXPECT_EQ(yard.metalMade(), 90);
    EXPECT_FALSE(yard.world.combat.corpses.contains(tank)) << "nothing is left of it";
}

TEST(Capture, WinsAUnitOverUnlessThereIsNoRoomForIt) {
    for (const bool hasRoom : {true, false}) {
        ScrapYard yard;
        if (!hasRoom) yard.world.rules.unitLimit = 1;
        const std::int32_t tank = yard.add(yard.type("tank"), 320, 200, 1).id;
        capture(yard.world, yard.truck, tank, false);
        EXPECT_LT(yard.ticksUntil([&] { return yard.isIdle(); }), 1500);
        EXPECT_EQ(yard.world.unit(tank)->owner, hasRoom ? 0 : 1);
        EXPECT_STREQ(yard.world.output.speech.back().text, hasRoom ? nullptr : "Capture failed");
    }
}

TEST(Resurrection, RaisesATankWithOnePointWhichIsThenRepaired) {
    ScrapYard yard;
    yard.type("tank").buildTime = 300;
    const std::int32_t dead = yard.deadTank(320, 200);
    resurrect(yard.world, yard.truck, dead, false);
    const auto raised = [&]() -> const Unit* {
        const Unit& last = yard.world.roster.units.back();
        return last.type->name == "tank" && last.alive() ? &last : nullptr;
    };
    yard.ticksUntil([&] { return raised(); });
    ASSERT_TRUE(raised());
    EXPECT_EQ(raised()->owner, 0);
    EXPECT_EQ(raised()->health, Fixed::fromInt(1));
    EXPECT_LT(yard.ticksUntil([&] { return raised()->health == Fixed::fromInt(500); }), 1500);
}

}  // namespace
}  // namespace vh::sim::build
