#include "sim/missions/scripted.h"

#include "sim/build/production.h"
#include "sim/economy/stockpile.h"
#include "sim/orders/entry.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim::orders {
namespace {

using test::FlatWorld;

// Ticks until the unit has no orders left, at most `most`.
int ticksUntilIdle(FlatWorld& flat, std::int32_t id, int most = 1000) {
    int ticks = 0;
    while (ticks < most && !flat.world.unit(id)->orders.empty()) flat.run(1), ++ticks;
    return ticks;
}

TEST(ScriptedOrders, WaitAsLongAsTheScriptSays) {
    for (const auto& [seconds, ticks] : {std::pair{0.01f, 0}, {0.02f, 1}, {2.0f, 60}}) {
        FlatWorld flat;
        const std::int32_t id = flat.add(flat.type("tank"), 100, 100).id;
        missions::orderWait(flat.world, id, seconds, false, 0);
        EXPECT_EQ(ticksUntilIdle(flat, id), ticks) << seconds;
    }
}

TEST(ScriptedOrders, WaitForAnEnemyOrAHit) {
    for (const bool comes : {false, true}) {
        FlatWorld flat;
        const std::int32_t id = flat.add(flat.type("tank"), 100, 100).id;
        if (comes) flat.add(flat.type("tank"), 200, 100, 1);
        flat.run(10);  // until the players have looked round
        missions::orderWait(flat.world, id, 10, false, 100);
        const int ticks = ticksUntilIdle(flat, id);
        EXPECT_NEAR(ticks, comes ? 1 : 300, 14);
    }
    FlatWorld flat;
    const std::int32_t id = flat.add(flat.type("tank"), 100, 100).id;
    const std::int32_t watched = flat.add(flat.type("tank"), 400, 400).id;
    missions::orderWaitAttack(flat.world, id, false, watched);
    EXPECT_EQ(ticksUntilIdle(flat, id, 50), 50);
    flat.world.unit(watched)->hits.lastHitTick = 40;
    EXPECT_EQ(ticksUntilIdle(flat, id), 1);
}

TEST(ScriptedOrders, KeepTheirRecordsApartHoweverManyThereWere) {
    FlatWorld flat;
    const std::int32_t first = flat.add(flat.type("tank"), 100, 100).id;
    const std::int32_t other = flat.add(flat.type("tank"), 300, 300).id;
    for (int i = 0; i < 65535; ++i) missions::orderSelfDestruct(flat.world, other, false);
    missions::orderWait(flat.world, first, 2, false, 50);
    missions::orderMakeSelectable(flat.world, first);
    missions::orderMakeSelectable(flat.world, other);
    flat.world.unit(other)->orders.erase(flat.world.unit(other)->orders.begin());
    for (const std::int32_t id : {first, other}) flat.world.unit(id)->selectable = false;
    flat.run(100);
    for (const std::int32_t id : {first, other}) {
        EXPECT_TRUE(flat.world.unit(id)->selectable);
        EXPECT_TRUE(flat.world.unit(id)->alive());
    }
}

struct Silo {
    FlatWorld flat;
    Unit* unit = nullptr;
    Silo() {
        UnitType& type = flat.type("silo");
        type.maxVelocity = Fixed();
        Weapon& missile = type.weapons.emplace_back();
        missile.flags = 1U << static_cast<unsigned>(WeaponFlag::Stockpile);
        missile.reloadTicks = 12;
        missile.energyPerShot = 120;
        missile.metalPerShot = 12;
        unit = &flat.add(type, 100, 100);
    }
};

TEST(Stockpile, IsPaidForInSteps) {
    Silo silo;
    stockpile::orderBuildWeapon(silo.flat.world, 1, 0, 1);
    std::vector<std::pair<int, float>> payments;
    float paid = 0;
    for (int tick = 1; tick <= 20; ++tick) {
        silo.flat.run(1);
        if (silo.unit->account.energyUsed != paid)
            payments.emplace_back(tick, silo.unit->account.energyUsed - paid);
        paid = silo.unit->account.energyUsed;
    }
    EXPECT_EQ(payments, (std::vector<std::pair<int, float>>{{1, 50.0f}, {6, 50.0f}, {11, 20.0f}}));
    EXPECT_EQ(silo.unit->weapons.stockpile[0], 1);
    EXPECT_EQ(stockpile::queuedStock(*silo.unit, 0), 0);

    silo.unit->account.metalShortfall = 1;
    stockpile::orderBuildWeapon(silo.flat.world, 1, 0, 1);
    silo.flat.run(9);
    EXPECT_EQ(silo.unit->account.energyUsed, 120) << "no work while there are debts";
}

TEST(Stockpile, IsWishedForAndTakenBack) {
    Silo silo;
    World& world = silo.flat.world;
    const auto wish = [&](std::int32_t count) {
        stockpile::orderBuildWeapon(world, 1, 0, count);
        return stockpile::queuedStock(*silo.unit, 0);
    };
    EXPECT_EQ(wish(4), 4);
    EXPECT_EQ(wish(3), 7);
    EXPECT_EQ(wish(-2), 5);
    EXPECT_EQ(wish(-8), 0);
    stockpile::orderBuildWeapon(world, 1, 1, 1);
    EXPECT_EQ(stockpile::queuedStock(*silo.unit, 1), 0) << "there is no second weapon";
}

}  // namespace
}  // namespace vh::sim::orders
