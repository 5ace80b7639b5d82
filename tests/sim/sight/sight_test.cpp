/*
 * Tests sight from single rays up to the enemies that a player sees. The first tests check the ray
 * tables and the cells that visitSight reports over fixed hills. Movers then keeps a crowd of
 * units changing while the world updates its viewCounts, and recount adds up the same views from
 * nothing for comparison. The remaining tests place a few units in a FlatWorld, run some ticks and
 * read playerSees, the lists of a player or the explored plane. Much of this is renewed only when
 * a tick runs, so the number of ticks before a check matters.
 */
#include "sim/commands/power_codes.h"
#include "sim/planes/bodies.h"
#include "sim/planes/terrain.h"
#include "sim/sight/sight_footprint.h"
#include "sim/sight/views.h"
#include "sim/sight/visibility.h"
#include "sim/world/sight_tables.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>
#include <random>
#include <set>

namespace vh::sim {
namespace {

using test::FlatWorld;

TEST(SightTables, RaysReachEveryCellOfTheDisc) {
    struct Case {
        int radius;
        std::size_t rays, steps;
    };
    // For radius 32 the steps are compared with the size of the same table, so that case really
    // checks only the 240 rays and the reach.
    for (const Case& c :
         {Case{1, 8, 8}, {2, 12, 24}, {5, 32, 144}, {32, 240, retailRimRays(32).steps.size()}}) {
        const RaySet& set = retailRimRays(c.radius);
        EXPECT_EQ(set.ends.size(), c.rays) << c.radius;
        EXPECT_EQ(set.steps.size(), c.steps) << c.radius;
        EXPECT_EQ(set.reach, c.radius);
    }
    // This pins the order of the steps and not just their number: the second one already lies on
    // the rim of radius 2.
    const RaySet::Step first = retailRimRays(2).steps[1];
    EXPECT_EQ(first.dx, -1);
    EXPECT_EQ(first.dz, -2);
}

TEST(Sight, HillsHideWhatLiesBehindThem) {
    constexpr std::int32_t size = 64;
    // The sum is shifted first and masked afterwards, so heights stay within 0 to 127 and drop
    // back to 0 where they would pass it. Under the viewer, at x = 16 and z = 16, the height is
    // (256 + 768 + 256) >> 5 = 40.
    std::vector<std::uint8_t> hills;
    for (std::int32_t z = 0; z < size; ++z)
        for (std::int32_t x = 0; x < size; ++x)
            hills.push_back(static_cast<std::uint8_t>((x * x + 3 * z * z + x * z) >> 5 & 127));
    Terrain terrain;
    setTerrain(terrain, hills, size, size, 40);

    RetailSightTables tables;
    tables.rayTables.resize(7);
    RetailSightFootprint viewer{
        .cellX = 16, .cellY = 16, .sightRange = 320, .trueSight = true, .sightScale = 2};
    struct Case {
        std::int16_t eye;
        std::size_t cells, visits;
    };
    // A higher eye looks over more hills: 139 cells from 60, 273 from 255. Visits outnumber cells
    // because the callback runs again for a cell that was already reported, which is why both are
    // counted.
    for (const Case& c : {Case{60, 139, 347}, {100, 171, 421}, {130, 197, 467}, {255, 273, 574}}) {
        viewer.eyeHeight = c.eye;
        std::set<std::pair<std::int32_t, std::int32_t>> cells;
        std::size_t visits = 0;
        visitSight(tables, viewer, SightPlane(terrain), [&](std::int32_t column, std::int32_t row) {
            cells.emplace(column, row);
            ++visits;
        });
        EXPECT_EQ(cells.size(), c.cells) << c.eye;
        EXPECT_EQ(visits, c.visits) << c.eye;
    }
}

// Rays of every radius, as the game's own data would give them.
std::shared_ptr<const RetailSightTables> rayTables() {
    // The default tables are copied, as they are const behind their pointer and the radii from 1
    // to 18 have to be appended.
    auto tables = std::make_shared<RetailSightTables>(*retailDefaultSightTables());
    for (int radius = 1; radius <= 18; ++radius) tables->rayTables.push_back(retailRimRays(radius));
    return tables;
}

void roughen(World& world) {
    // The fixed seed gives two worlds the same ground, without which their views could not be
    // compared.
    std::minstd_rand random(5);
    std::uint16_t* const cells = world.terrain.sightHeights.edit();
    for (std::size_t i = 0; i < world.terrain.sightHeights.size(); ++i) {
        const auto low = static_cast<std::uint16_t>(random() % 120);
        // Two heights share a cell, the lower one in the low byte and the higher one in the high
        // byte. The higher one is at most 119 + 99 = 218, so it fits. A low of 100 with 50 on top
        // gives 150 << 8 | 100 = 38500.
        cells[i] = static_cast<std::uint16_t>(low | (low + random() % 100) << 8);
    }
}

// Every view that counts, taken together from nothing.
std::vector<std::int32_t> recount(const World& world) {
    // The planes of the players lie one after another, so a cell is found at player * plane.size()
    // + row * width + column.
    std::vector<std::int32_t> counts(world.sight.viewCounts.size());
    const SightPlane plane(world.terrain);
    const auto add = [&](const RetailSightFootprint& footprint, std::uint16_t players) {
        for (std::size_t player = 0; player < world.roster.players.size(); ++player)
            if (players >> player & 1)
                visitSight(*world.sight.sightTables, footprint, plane,
                           [&](std::int32_t column, std::int32_t row) {
                               // Visits are counted, not viewers: a cell that one footprint visits
                               // three times gets three. The world counts the same way, so
                               // removing doubles here would break the comparison.
                               ++counts[player * plane.size() +
                                        static_cast<std::size_t>(row * plane.width + column)];
                           });
    };
    // The footprint stored with the unit is used, not one made from its present place, because
    // that is what the world has counted. One that is not applied has no share in the counts.
    for (const Unit& unit : world.roster.units)
        if (unit.sight.viewFootprint.applied) add(unit.sight.viewFootprint, unit.sight.viewMask);
    // Sight that lingers still counts, and its record carries its own mask of players.
    for (const LingeringSight& record : world.sight.lingeringSight) add(record.footprint, record.viewers);
    return counts;
}

struct Movers : FlatWorld {
    // Two Movers built with the same count draw the same numbers, so they hold the same units and
    // change them alike. Drawing in one of them alone would make them drift apart.
    std::minstd_rand random{11};

    Movers(int count, bool rays, int workers) : FlatWorld(6, 400) {
        world.rules.trueLineOfSight = rays;
        world.sight.sightTables = rayTables();
        world.runtime.wantedWorkers = workers;
        roughen(world);
        UnitType& scout = type("scout");
        scout.sightDistance = 300;
        UnitType& tower = type("tower");
        tower.sightDistance = 480;
        for (int i = 0; i < count; ++i) add(i % 9 == 0 ? tower : scout, place(), place(), i % 6);
    }

    // The map has 400 cells of 16 units, so places run from 0 to 6399.
    float place() { return static_cast<float>(random() % 6400); }

    // Most units take a step, some jump, change sides or die.
    void stir() {
        for (Unit& unit : world.roster.units) {
            // A step goes from -20 to 19 units on one axis and is clamped to the map.
            const auto step = [&](Fixed& at) {
                at = std::clamp(at + Fixed::fromInt(static_cast<int>(random() % 40) - 20), Fixed(),
                                Fixed::fromInt(6399));
            };
            if (random() % 4 == 0) step(unit.x), step(unit.z);
            // One draw decides between four rare events, so a unit meets at most one of them in a
            // tick. With 4200 units, each event happens about ten times per tick.
            const unsigned chance = random() % 400;
            if (chance == 0) unit.x = Fixed::fromInt(static_cast<int>(random() % 6400));
            if (chance == 1) unit.owner = static_cast<int>(random() % 6);
            if (chance == 2 && unit.alive()) unit.deathAge = 0;
            if (chance == 3) unit.groundHeight = Fixed::fromInt(static_cast<int>(random() % 90));
        }
        // New teams and a switch of doubleSight change who shares a view or how far it reaches
        // even where no unit moves, so views must be renewed for these as well.
        if (random() % 10 == 0) world.roster.players[random() % 6].team = static_cast<int>(random() % 3);
        if (random() % 20 == 0) world.rules.doubleSight = !world.rules.doubleSight;
    }
};

TEST(Views, AgreeWithARecountHoweverUnitsMoveAndDie) {
    for (const bool rays : {false, true}) {
        // The two differ only in the workers they ask for, none and three, so any difference in
        // the results comes from sharing out the work.
        Movers alone(4200, rays, 0), pooled(4200, rays, 3);
        for (int tick = 1; tick <= 40; ++tick) {
            for (Movers* movers : {&alone, &pooled}) {
                movers->stir();
                // The clock is moved by hand because only the sight pass runs here, not a whole
                // tick.
                ++movers->world.clock.tick;
                sight::updateNavigationExploration(movers->world);
            }
            if (tick % 10 != 0) continue;
            const auto& counts = alone.world.sight.viewCounts;
            ASSERT_TRUE(std::ranges::equal(counts, pooled.world.sight.viewCounts)) << tick;
            ASSERT_TRUE(
                std::ranges::equal(alone.world.sight.exploredPlane, pooled.world.sight.exploredPlane));
            ASSERT_EQ(alone.world.sight.exploredBlocks, pooled.world.sight.exploredBlocks);

            // The pooled world has just been found equal, so one slow recount vouches for both.
            ASSERT_TRUE(std::ranges::equal(counts, recount(alone.world))) << rays << " " << tick;
        }
    }
}

TEST(Views, AreSharedWithAlliesAndOutliveTheUnit) {
    FlatWorld flat(3);
    World& world = flat.world;
    const std::int32_t scout = flat.add(flat.type("scout"), 500, 500, 0).id;
    const Unit& enemy = flat.add(flat.type("tank"), 520, 520, 2);
    flat.run(1);
    EXPECT_TRUE(playerSees(world, 0, enemy));
    EXPECT_FALSE(playerSees(world, 1, enemy));
    world.roster.players[1].team = world.roster.players[0].team;
    flat.run(1);
    EXPECT_TRUE(playerSees(world, 1, enemy));

    // The unit is taken off the ground before it is marked dead, since a dead unit must not keep
    // its stamp.
    groundRemove(world, *world.unit(scout));
    world.unit(scout)->deathAge = 0;
    flat.run(60);
    EXPECT_TRUE(playerSees(world, 0, enemy));
    // The view still lingers after 62 ticks and ends within the next two. Clearing the marks in
    // between proves that the one found below comes from that ending and not from earlier
    // movement.
    std::ranges::fill(world.sight.dirtyBlocks, std::uint8_t{0});
    flat.run(2);
    EXPECT_FALSE(playerSees(world, 0, enemy));
    EXPECT_FALSE(playerSees(world, 1, enemy));
    EXPECT_EQ(world.sight.dirtyBlocks[0], 1) << "or its place would stay clear of fog";
}

TEST(Visibility, FollowsWaterCloakRadarAndJammers) {
    FlatWorld flat(3);
    World& world = flat.world;
    // The ground is later set to 50, ten below the sea. A model top of 20, written in 16.16 fixed
    // point, reaches 70 and shows above the water, while the eel has no height and stays under.
    world.terrain.seaLevel = 60;
    UnitType& base = flat.type("base");
    base.isTargetingUpgrade = base.onOffable = true;
    base.radarDistance = 600;
    UnitType& tank = flat.type("tank");
    tank.modelTop = 20 << 16;
    UnitType& ghost = flat.type("ghost");
    ghost.modelTop = 20 << 16;
    ghost.stealth = true;
    UnitType& jammer = flat.type("jammer");
    jammer.modelTop = 20 << 16;
    jammer.radarDistanceJam = 100;
    UnitType& eel = flat.type("eel");  // never above the water
    UnitType& sonar = flat.type("sonar");
    sonar.sonarDistance = 100;

    Unit& home = flat.add(base, 100, 100, 0);
    home.activated = true;
    // Distances from the base at 100, 100 pick the outcome: this tank is about 28 away and seen,
    // the next is 400 away and inside the radar range of 600. The ghost at about 382 and the tank
    // at 500 would be in range too, but one is stealthy and the other stands 50 from a jammer that
    // covers 100.
    const std::uint32_t near = static_cast<std::uint32_t>(flat.add(tank, 120, 120, 1).id);
    const std::uint32_t far = static_cast<std::uint32_t>(flat.add(tank, 500, 100, 1).id);
    flat.add(ghost, 480, 140, 1);
    flat.add(tank, 100, 600, 1);
    flat.add(jammer, 100, 650, 1).activated = true;
    const std::int32_t deep = flat.add(eel, 150, 100, 1).id;
    for (Unit& unit : world.roster.units) unit.groundHeight = Fixed::fromInt(50);
    flat.run(8);
    const Player& player = world.roster.players[0];
    EXPECT_EQ(player.visibleEnemies, std::vector{near});
    EXPECT_EQ(player.radarTargets, (std::vector{near, far}))
        << "not the stealthy, the jammed and the submerged";

    // The eel is 50 away from the sonar, which reaches 100.
    Unit& ear = flat.add(sonar, 100, 100, 0);
    ear.activated = true;
    flat.run(1);
    EXPECT_TRUE(playerSees(world, 0, *world.unit(deep)));
    // No tick runs after this, so playerSees has to look at the cloak itself and not at a stored
    // list. The owner goes on seeing the unit.
    world.unit(static_cast<std::int32_t>(near))->cloaked = true;
    EXPECT_FALSE(playerSees(world, 0, *world.unit(static_cast<std::int32_t>(near))));
    EXPECT_TRUE(playerSees(world, 1, *world.unit(static_cast<std::int32_t>(near))));
}

// One pass over the units renews everybody's lists, for seats that nobody took as well.
TEST(Visibility, EachListHoldsTheEnemiesThatItsPlayerSees) {
    FlatWorld flat(11);
    World& world = flat.world;
    world.roster.playerLimit = 4;
    world.roster.players[2].team = world.roster.players[1].team;
    UnitType& tank = flat.type("tank");
    tank.sightDistance = 150;
    for (int i = 0; i < 60; ++i)
        flat.add(tank, static_cast<float>(50 + i * 97 % 900), static_cast<float>(50 + i * 61 % 900),
                 i % 5 == 4 ? specialPlayer : i % 5);
    flat.run(8);
    std::size_t seen = 0;
    for (int player = 0; player < specialPlayer; ++player) {
        std::vector<std::uint32_t> expected;
        // Units of specialPlayer belong in nobody's list, even when they are in view. The roster
        // order matters, as the lists are compared element by element.
        for (const Unit& unit : world.roster.units)
            if (unit.owner != specialPlayer && !world.allied(unit.owner, player) &&
                playerSees(world, player, unit))
                expected.push_back(static_cast<std::uint32_t>(unit.id));
        EXPECT_EQ(world.roster.players[static_cast<std::size_t>(player)].visibleEnemies, expected)
            << "player " << player;
        seen += expected.size();
    }
    // Without this, lists that are all empty would agree and the test would prove nothing.
    EXPECT_GT(seen, 10U);
}

TEST(Visibility, EnemiesCloseByBreakACloak) {
    FlatWorld flat;
    UnitType& spy = flat.type("spy");
    spy.cloakCost = 10;
    spy.minCloakDistance = 80;
    spy.initCloaked = true;
    const std::int32_t id = flat.add(spy, 500, 500, 0).id;
    const std::int32_t guard = flat.add(flat.type("tank"), 600, 500, 1).id;
    flat.run(10);
    EXPECT_EQ(flat.world.unit(id)->sight.cloakBlockedUntil, 0U);
    // The distance shrinks from 100 to 80, exactly minCloakDistance, so the limit itself counts as
    // too close.
    flat.world.unit(guard)->x = Fixed::fromInt(580);
    flat.run(1);
    // Ten ticks and one more make it tick 11, and the cloak stays blocked for 90 ticks from there.
    EXPECT_EQ(flat.world.unit(id)->sight.cloakBlockedUntil, 11U + 90U);
}

TEST(Exploration, PowerCodesShowTheMapAndHideItAgain) {
    test::FlatWorld flat;
    flat.type("scout").sightDistance = 200;
    flat.add(flat.type("scout"), 500, 500);
    flat.run(1);
    // Bit 0 of a cell belongs to player 0, who owns the scout and enters the codes.
    const auto known = [&] {
        return std::ranges::count_if(flat.world.sight.exploredPlane,
                                     [](std::uint16_t cell) { return cell & 1; });
    };
    const auto around = known(), all = static_cast<decltype(known())>(flat.world.sight.exploredPlane.size());
    ASSERT_GT(around, 0);
    applyPowerCode(flat.world, 0, net::PowerCode::ExploreMap, 0, 0);
    EXPECT_EQ(known(), around) << "not allowed in this match";
    flat.world.rules.powerCodes = true;
    applyPowerCode(flat.world, 0, net::PowerCode::ExploreMap, 0, 0);
    EXPECT_EQ(known(), all);
    applyPowerCode(flat.world, 0, net::PowerCode::ExploreMap, 0, 0);
    // Taking the map away needs a tick before the surroundings of the scout are compared again.
    flat.run(1);
    EXPECT_EQ(known(), around);
    applyPowerCode(flat.world, 0, net::PowerCode::SeeAll, 0, 0);
    // The second SeeAll switches the first one off, but the map stays explored.
    applyPowerCode(flat.world, 0, net::PowerCode::SeeAll, 0, 0);
    EXPECT_EQ(known(), all);

    // The planes are empty now, so the code has nothing to fill and must still take effect once
    // the next tick has made them.
    flat.world.sight = {};  // as before the first tick
    applyPowerCode(flat.world, 0, net::PowerCode::SeeAll, 0, 0);
    flat.run(1);
    EXPECT_EQ(known(), all);
}

}  // namespace
}  // namespace vh::sim
