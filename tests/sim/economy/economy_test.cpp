/*
 * Follows energy and metal through the economy: units earn and ask, a settlement pays debts and
 * wishes from the player's store, and shares pass between allies. The fixture gives each player
 * 1000 of both and can force a settlement without running the world. Work books a demand on the
 * unit that is settled later, whereas a shot takes its price from the store at once. Unpaid
 * amounts stay on the unit as a shortfall, which blocks further work or income of several kinds.
 */
#include "sim/economy/payments.h"
#include "sim/economy/settlement.h"
#include "sim/economy/sharing.h"
#include "sim/economy/stores.h"
#include "tests/support/flat_world.h"

#include <functional>
#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using test::FlatWorld;

// A flat world with a known store for each player, so that expected balances can be worked out by
// hand.
struct Budget : FlatWorld {
    explicit Budget(int players = 2) : FlatWorld(players) {
        for (int i = 0; i < players; ++i) setStartResources(world, i, 1000, 1000);
    }
    PlayerEconomy& account(int player = 0) {
        return world.roster.players[static_cast<std::size_t>(player)].economy;
    }
    // Zero velocity matters beyond standing still: the income tests treat negative energy use as
    // income only for types that cannot move.
    UnitType& building(const std::string& name) {
        UnitType& made = type(name);
        made.maxVelocity = Fixed();
        made.activateWhenBuilt = true;
        return made;
    }
    // Moves the clock by a full period and calls the settlement directly, so nothing else in the
    // world runs in between.
    void settle() {
        world.clock.tick += 30;
        economy::vhEconomyTick(world);
    }
};

TEST(Economy, SettlesEveryThirtyTicks) {
    Budget budget;
    budget.building("plant").energyMake = 10;
    budget.account().energy = 0;
    budget.add(budget.type("plant"), 100, 100);
    budget.run(1);
    EXPECT_EQ(budget.account().energy, 10);
    budget.run(28);
    EXPECT_EQ(budget.account().energy, 10);
    // The first tick brought 10 and the next 28 nothing; these 31 contain two settlements, so 10 +
    // 20 = 30.
    budget.run(31);
    EXPECT_EQ(budget.account().energy, 30);
}

TEST(Economy, PaysOldDebtsBeforeNewWishes) {
    Budget budget;
    budget.add(budget.type("tank"), 100, 100);
    budget.add(budget.type("tank"), 200, 100);
    Unit &debtor = budget.world.roster.units[0], &asker = budget.world.roster.units[1];
    // Resets debt, wish and store, then settles, so the cases don't depend on each other. With 90
    // in store, 80 clears the old debt and the remaining 10 goes towards the wish of 40, leaving
    // 30 short. With 60 the debt takes everything and the whole wish turns into debt.
    const auto after = [&](float inStore) {
        debtor.account.energyShortfall = 80;
        asker.account.energyShortfall = 0;
        asker.account.energyDemand = asker.account.energyUsed = 40;
        budget.account().energy = inStore;
        budget.settle();
        return std::array{debtor.account.energyShortfall, asker.account.energyShortfall,
                          budget.account().energy};
    };
    EXPECT_EQ(after(60), (std::array{20.0f, 40.0f, 0.0f}));
    EXPECT_EQ(after(90), (std::array{0.0f, 30.0f, 0.0f}));
    EXPECT_EQ(after(150), (std::array{0.0f, 0.0f, 30.0f}));
    // Only the new wish of 40 counts as expense, not the 80 of old debt paid in the same
    // settlement.
    EXPECT_EQ(budget.account().energyExpense, 40);
}

TEST(Economy, LosesWhatTheStoreCannotHold) {
    Budget budget;
    UnitType& plant = budget.building("plant");
    plant.energyMake = 300;
    plant.energyStorage = 100;
    budget.add(plant, 100, 100);
    // The last argument leaves this plant unfinished. Had it counted, 600 would have been produced
    // instead of 300. The finished one brings 1000 + 300 against room for 1100, so 200 are lost.
    budget.add(plant, 200, 100, 0, false);
    budget.settle();
    EXPECT_EQ(budget.account().energy, 1100) << "a frame neither earns nor stores";
    EXPECT_EQ(budget.account().energyProduced, 300);
    EXPECT_EQ(budget.account().energyWasted, 200);
}

TEST(Economy, EarnsWhatEachKindOfUnitMakes) {
    struct Case {
        const char* what;
        std::function<void(UnitType&)> type;
        float debt, energy, metal;  // debt before, income after
    };
    const auto extractor = [](UnitType& t) { t.extractsMetal = 0.5f, t.energyUse = 3; };
    // Expected incomes include the multiplier of 2 set below. An extractor on 2 by 2 cells gets 4
    // * (9 + 1) * 0.5 = 20 before it. A debt of 1 is enough to stop extractors and metal makers,
    // but not wind.
    const Case cases[] = {
        {"an extractor: four cells of 9, and 1 of bare ground each", extractor, 0, 0, 20 * 2},
        {"an extractor in debt", extractor, 1, 0, 0},
        {"a metal maker", [](UnitType& t) { t.makesMetal = 2, t.energyUse = 60; }, 0, 0, 2 * 2},
        {"a metal maker in debt", [](UnitType& t) { t.makesMetal = 2, t.energyUse = 60; }, 1, 0, 0},
        {"half the full wind, debts or not", [](UnitType& t) { t.windGenerator = 100; }, 1, 50 * 2, 0},
        {"the tide", [](UnitType& t) { t.tidalGenerator = 10; }, 0, 5 * 2, 0},
        {"a solar plant", [](UnitType& t) { t.energyUse = -20; }, 0, 20 * 2, 0},
        {"a vehicle that stands still",
         [](UnitType& t) { t.energyUse = -20, t.maxVelocity = Fixed::fromInt(1); }, 0, 0, 0},
    };
    for (const Case& c : cases) {
        Budget budget;
        budget.world.economy.defaultMetal = 9;
        budget.world.weather.wind.speed = 2500;
        budget.account().incomeMultiplier = 2;
        UnitType& type = budget.building("one");
        type.footprintX = type.footprintZ = 2;
        c.type(type);
        Unit& unit = budget.add(type, 96, 96);
        // Only types that cannot move are switched on, so the vehicle stays off.
        unit.activated = type.maxVelocity == Fixed();
        unit.account.energyShortfall = c.debt;
        budget.settle();
        EXPECT_EQ(budget.account().energyIncome, c.energy) << c.what;
        EXPECT_EQ(budget.account().metalIncome, c.metal) << c.what;
    }
}

TEST(Economy, LiftsTheCloakThatNobodyPaysFor) {
    Budget budget;
    UnitType& spy = budget.type("spy");
    spy.cloakCost = 100;
    spy.initCloaked = true;
    const Unit& unit = budget.add(spy, 100, 100);
    // The price is paid in full or not at all: 199 covers one settlement and leaves 99, which the
    // second leaves untouched while it lifts the cloak.
    budget.account().energy = 199;
    budget.settle();
    EXPECT_TRUE(unit.cloaked);
    EXPECT_EQ(budget.account().energy, 99);
    budget.settle();
    EXPECT_FALSE(unit.cloaked);
    EXPECT_EQ(budget.account().energy, 99);
}

TEST(Economy, SharesWithTheLastAllyWhoHasLess) {
    constexpr std::int32_t metal = 1;
    Budget budget(5);
    for (int i = 0; i < 5; ++i) {
        budget.world.roster.players[static_cast<std::size_t>(i)].team = i == 4;  // the last is an enemy
        // Players 1 to 4 hold 100, 200, 300 and 400. Allies 1 and 2 have less than player 3 but
        // come before it, and must get nothing.
        budget.account(i).metal = i == 0 ? 1000 : 100.0f * static_cast<float>(i);
    }
    budget.settle();
    setResourceSharing(budget.world, 0, metal, true);
    setShareThreshold(budget.world, 0, metal, 400);
    // The receiver's multiplier applies to gifts too: 200 leave player 0, but only 100 arrive,
    // taking player 3 from 300 to 400.
    budget.account(3).incomeMultiplier = 0.5f;
    economy::vhShare(budget.world);
    EXPECT_EQ(budget.account(0).metal, 800);
    EXPECT_EQ(budget.account(3).metal, 300) << "arrives with the next settlement";
    budget.settle();
    EXPECT_EQ(budget.account(3).metal, 400);
    EXPECT_EQ(budget.account(0).metalExpense, 200);
    for (const int other : {1, 2, 4}) EXPECT_EQ(budget.account(other).metalIncome, 0);
}

// --- Work and shots

TEST(Payments, BuildingTakesItsTime) {
    struct Case {
        float buildTime, workerTime;
        int builders, ticks;
    };
    // Worker time is spread over 30 ticks and cut to a whole number: 100 gives 3 per tick, so 1000
    // takes 334 ticks. 300 takes 101 and not 100, as 3/300 has no exact binary form and a
    // remainder is left; 2/64 is exact, so two builders need just 16. A build time of 0 still
    // takes one tick.
    for (const Case& c : {Case{300, 100, 1, 101}, {1000, 100, 1, 334}, {64, 60, 2, 16}, {0, 30, 1, 1}}) {
        Budget budget;
        UnitType& tower = budget.building("tower");
        tower.buildTime = c.buildTime;
        tower.buildCostEnergy = 500;
        budget.type("builder").workerTime = c.workerTime;
        // Ids are kept and looked up again later, so the test doesn't rely on references staying
        // valid while units are added.
        std::vector<std::int32_t> builders;
        for (int i = 0; i < c.builders; ++i)
            builders.push_back(budget.add(budget.type("builder"), 100, 100).id);
        Unit& target = budget.add(tower, 200, 100, 0, false);
        int ticks = 0;
        // A round counts only if some builder made progress, so the last, idle round ends the loop
        // without adding to `ticks`. The |= has no short circuit, so each builder works in each
        // round.
        for (bool grows = true; grows; ticks += grows) {
            grows = false;
            for (const std::int32_t id : builders)
                grows |= economy::econBuildFraction(budget.world, *budget.world.unit(id), target) > 0;
        }
        EXPECT_EQ(ticks, c.ticks) << c.buildTime;
        EXPECT_EQ(target.health, Fixed::fromInt(tower.maxDamage));
        float cost = 0;
        // However many builders share the work, their demands together must come to the full price
        // of 500.
        for (const std::int32_t id : builders) cost += budget.world.unit(id)->account.energyDemand;
        EXPECT_NEAR(cost, 500, 0.01);
    }
}

TEST(Payments, WorkStallsUntilTheDebtIsPaid) {
    Budget budget;
    UnitType& tower = budget.building("tower");
    tower.buildTime = 10;
    tower.buildCostMetal = 100;
    budget.type("builder").workerTime = 30;
    const std::int32_t id = budget.add(budget.type("builder"), 100, 100).id;
    Unit& target = budget.add(tower, 200, 100, 0, false);
    Unit& builder = *budget.world.unit(id);
    // Any metal debt halts work that costs metal: the call returns -1, and neither progress nor
    // demand changes. The usage shown is still that of one step, 1/10 of 100 metal.
    builder.account.metalShortfall = 1;
    EXPECT_EQ(economy::econBuildFraction(budget.world, builder, target), -1);
    EXPECT_EQ(target.site.buildLeft, 1);
    EXPECT_EQ(builder.account.metalDemand, 0);
    EXPECT_FLOAT_EQ(builder.account.metalUsed, 10) << "the player sees what the work would cost";

    target.health = Fixed::fromInt(400);
    // The metal debt is still open here, so success shows that repair looks at energy debt alone.
    EXPECT_TRUE(economy::econRepairStep(budget.world, builder, target)) << "repair takes energy alone";
    EXPECT_EQ(target.health, Fixed::fromInt(401));
    builder.account.energyShortfall = 1;
    EXPECT_FALSE(economy::econRepairStep(budget.world, builder, target));
}

TEST(Payments, ShotsArePaidAtOnceOrNotFired) {
    Budget budget;
    Unit& tank = budget.add(budget.type("tank"), 100, 100);
    Weapon gun;
    EXPECT_TRUE(economy::payShot(budget.world, tank, gun, 0));
    gun.energyPerShot = 1000;
    // Energy would just suffice but metal is one short. The refusal must come before anything is
    // taken, so energy stays at 1000.
    gun.metalPerShot = 1001;
    EXPECT_FALSE(economy::payShot(budget.world, tank, gun, 0));
    EXPECT_EQ(budget.account().energy, 1000);
    gun.metalPerShot = 0;
    EXPECT_TRUE(economy::payShot(budget.world, tank, gun, 0));
    EXPECT_EQ(budget.account().energy, 0);
    EXPECT_EQ(tank.account.energyUsed, 1000);

    gun.flags = 1U << static_cast<unsigned>(WeaponFlag::Stockpile);
    // Stockpiled weapons pay with a stored round from the slot given as last argument, which is
    // why slot 1 fires although the store holds no energy. Slot 0 is empty, and slot 3 lies past
    // the three entries and must be refused.
    tank.weapons.stockpile = {0, 1, 0};
    EXPECT_FALSE(economy::payShot(budget.world, tank, gun, 0));
    EXPECT_TRUE(economy::payShot(budget.world, tank, gun, 1));
    EXPECT_FALSE(economy::payShot(budget.world, tank, gun, 3));
}

}  // namespace
}  // namespace vh::sim
