/*
 * Tests who holds a ground cell and who is found standing on it, which need not be the same unit.
 * A unit that is stamped takes the free cells under it; where another came first it holds nothing,
 * yet the search still finds it. Cells that fall free pass to one of those who stand on them, in a
 * fixed order. Yards, the border and flight decide where a unit counts as a body, and the score of
 * a planned position rests on the same search.
 */
#include "sim/planes/bodies.h"

#include "sim/planes/search_grades.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

struct Ground : test::FlatWorld {
    UnitType& bodyType(const std::string& name, std::int32_t size) {
        UnitType& made = type(name);
        made.footprintX = made.footprintZ = size;
        return made;
    }
    Unit& at(const UnitType& type, std::int32_t x, std::int32_t z) {  // first cell
        return add(type, static_cast<float>(x * 16 + type.footprintX * 8),
                   static_cast<float>(z * 16 + type.footprintZ * 8));
    }
    // Zero stands for a cell without a holder. Ids start at 1, and the tests below rely on 1 going
    // to the first unit added.
    std::int32_t holder(std::int32_t x, std::int32_t z) const {
        return world.movement.groundCells[world.terrain.landNav.indexOf({x, z})];
    }
    std::int32_t body(std::int32_t x, std::int32_t z, std::int32_t except = 0) const {
        const Unit* const found = SearchBodyRect(world, {x, z, 1, 1}, except).at({x, z});
        return found ? found->id : 0;
    }
};

TEST(Bodies, HandTheirCellsToThoseWhoStandThere) {
    Ground ground;
    const UnitType& tank = ground.bodyType("tank", 2);
    ground.at(tank, 10, 10);
    ground.at(tank, 11, 11);
    EXPECT_EQ(ground.holder(11, 11), 1);
    EXPECT_EQ(ground.body(11, 11, 1), 2) << "who stands there but for the first";
    Unit &first = *ground.world.unit(1), &second = *ground.world.unit(2);
    groundUnstamp(ground.world, first);
    EXPECT_EQ(ground.holder(11, 11), 2);
    EXPECT_EQ(ground.holder(10, 10), 0);
    EXPECT_EQ(first.motion.stampFlags, 1);
    EXPECT_EQ(second.motion.stampFlags, 13);
}

TEST(Bodies, LooseOnesAreFoundOnceAndOnlyWhereTheyStand) {
    using Ids = std::vector<std::int32_t>;
    LooseBodies loose;
    loose.list({7, {7, 7, 2, 2}}, true);    // on four blocks
    loose.list({3, {263, 7, 2, 2}}, true);  // filed under the same four
    loose.list({5, {-1, -1, 2, 2}}, true);
    // 263 is 256 past 7, or 32 blocks of 8, which leads back to the same lists. Body 3 is
    // therefore met here too, and has to be dropped by comparing its real cells.
    EXPECT_EQ(loose.on({8, 8, 1, 1}), Ids{7});
    // 600 cells are 75 blocks, more than the 32 after which the lists repeat, so the same list
    // comes up several times and must still yield a body once. The ids come out in ascending
    // order, not in that of listing.
    EXPECT_EQ(loose.on({0, 0, 600, 600}), (Ids{3, 5, 7}));
    // Listing an id again moves it instead of adding a second entry, and false takes it out.
    loose.list({7, {40, 40, 2, 2}}, true);
    loose.list({5, {}}, false);
    EXPECT_EQ(loose.on({0, 0, 16, 16}), Ids{});
    EXPECT_EQ(loose.on({41, 41, 1, 1}), Ids{7});
}

// In a heap the latest of those who stand on a cell has to be found among hundreds beside it.
TEST(Bodies, AreFoundInAHeap) {
    Ground ground;
    const UnitType &tank = ground.bodyType("tank", 2), &cart = ground.bodyType("cart", 1);
    // The steps 7 and 5 share no factor with 12 and 11, so the first cells run through all 132
    // places, and the 400 units stack about three deep on them.
    for (std::int32_t i = 0; i < 400; ++i)
        ground.at(i % 3 == 0 ? cart : tank, 20 + i * 7 % 12, 20 + i * 5 % 11);
    // Nothing unstamps the carried units here, so their marks stay behind, and the search must
    // agree with isBody about them all the same.
    for (std::int32_t id = 2; id < 400; id += 9) ground.world.unit(id)->carrierId = 1;
    const auto standsThere = [&](const Unit& unit, Cell cell) {
        return isBody(unit) && standsOn(ground.world, unit, cell);
    };
    for (std::int32_t z = 19; z < 33; ++z)
        for (std::int32_t x = 19; x < 34; ++x) {
            const std::int32_t holder = ground.holder(x, z);
            std::int32_t latest = 0;
            // Units further on in the roster overwrite latest, so the last match wins. The holder
            // is left out here just as the search leaves it out below.
            for (const Unit& unit : ground.world.roster.units)
                if (unit.id != holder && standsThere(unit, {x, z})) latest = unit.id;
            EXPECT_EQ(ground.body(x, z, holder), latest) << x << ' ' << z;
        }
}

// Of all who wait for the same cell, the western block comes first, then the northern, then the latest comer.
TEST(Bodies, AreServedInAFixedOrder) {
    Ground ground;
    const UnitType &large = ground.bodyType("large", 8), &tank = ground.bodyType("tank", 4);
    ground.at(large, 12, 12);
    const std::int32_t east = ground.at(tank, 15, 13).id;  // its centre lies in the next block
    const std::int32_t early = ground.at(tank, 12, 13).id, late = ground.at(tank, 13, 13).id;
    // The centres of the tanks lie at columns 14, 15 and 17. Cell 15, 14 is under all three: east
    // falls behind because of its block, and late beats early as the newer one. The other two
    // cells have a single claimant.
    groundRemove(ground.world, *ground.world.unit(1));
    EXPECT_EQ(ground.holder(15, 14), late);
    EXPECT_EQ(ground.holder(12, 14), early);
    EXPECT_EQ(ground.holder(17, 14), east);
}

TEST(Bodies, LieUnderWhatTheirYardLeavesOpen) {
    const test::ScriptSource door{.scripts = {{"Create", {cob::Opcode::Return}}}, .pieces = {"base"}};
    Ground ground;
    UnitType& factory = ground.scripted("factory", door);
    factory.footprintX = factory.footprintZ = 3;
    factory.maxVelocity = Fixed();
    factory.yardMap = "oooCCCy.C";
    Unit& built = ground.at(factory, 20, 20);
    const auto row = [&](std::int32_t z) {
        std::string cells;
        for (std::int32_t x = 20; x < 23; ++x) cells += ground.body(x, z) ? '#' : '.';
        return cells;
    };
    // While the yard is shut, C closes its cell as o does, and y and the dot leave theirs open.
    // Once it opens, the o cells alone remain closed.
    EXPECT_EQ(row(20) + row(21) + row(22), "######..#");
    scriptOf(ground.world, built).yardOpen = true;
    yardChanged(ground.world, built);
    EXPECT_EQ(row(20) + row(21) + row(22), "###......");

    // Made while the door was shut, it stands inside without holding a cell.
    scriptOf(ground.world, built).yardOpen = false;
    yardChanged(ground.world, built);
    const std::int32_t child = ground.at(ground.bodyType("tank", 1), 21, 21).id;
    EXPECT_EQ(ground.body(21, 21), 1);
    scriptOf(ground.world, *ground.world.unit(1)).yardOpen = true;
    yardChanged(ground.world, *ground.world.unit(1));
    EXPECT_EQ(ground.body(21, 21), child);
}

TEST(Bodies, AreSeenAtTheBorderAndOnLandedAircraft) {
    Ground ground;
    const UnitType& tank = ground.bodyType("tank", 2);
    const std::int32_t border = ground.at(tank, 62, 5).id;
    EXPECT_EQ(ground.holder(62, 5), 0) << "nobody holds the last column";
    EXPECT_EQ(ground.body(63, 6), border);

    UnitType& plane = ground.bodyType("plane", 2);
    plane.canFly = true;
    Unit& flyer = ground.at(plane, 30, 30);
    EXPECT_EQ(ground.body(30, 30), flyer.id);
    flyer.flightState = flight_state::airborne;
    // The flight state was written directly, so the old stamp is taken off and a new one tried by
    // hand. In the air the unit gets no cell.
    groundUnstamp(ground.world, flyer);
    groundStamp(ground.world, flyer);
    EXPECT_EQ(ground.holder(30, 30), 0);
    EXPECT_EQ(ground.body(30, 30), 0);
}

TEST(Bodies, ScoreHowAUnitWouldStand) {
    Ground ground;
    const UnitType& tank = ground.bodyType("tank", 2);
    UnitType& wall = ground.bodyType("wall", 1);
    wall.maxVelocity = Fixed();
    wall.yardMap = "c";  // a gate, and shut
    const std::int32_t mover = ground.at(tank, 10, 10).id, other = ground.at(tank, 14, 10).id;
    ground.at(wall, 15, 12);
    // In these cases 6 stands for a free place, 2 for a mobile unit in the way, 0 for a building
    // and -1 for no place at all. The search is not told to leave out the mover, so cellScore has
    // to do that itself.
    const auto score = [&](std::int32_t x, std::int32_t z) {
        return cellScore(ground.world, *ground.world.unit(mover), {x, z},
                         SearchBodyRect(ground.world, {x, z, 2, 2}));
    };
    EXPECT_EQ(score(11, 10), 6) << "not in its own way";
    EXPECT_EQ(score(13, 9), 2);
    EXPECT_EQ(score(15, 12), 0);
    EXPECT_EQ(score(14, 11), 2) << "two in the way: the older decides";
    EXPECT_EQ(score(62, 10), -1) << "too near the border";

    // What drives ahead at nearly the same speed makes way by itself.
    Unit &self = *ground.world.unit(mover), &ahead = *ground.world.unit(other);
    self.speed = self.maxSpeed;
    ahead.speed = self.speed;
    EXPECT_EQ(score(14, 10), 6);
    // One step further and the other is turned too far from the mover's heading to be let off. The
    // last check goes back to 0x4000, so that speed alone is to blame there.
    ahead.heading = 0x4001;
    EXPECT_EQ(score(14, 10), 2);
    ahead.heading = 0x4000;
    self.speed = Fixed();
    // This is one raw step below three quarters of the mover's top speed. The mover itself stands
    // still, so the measure is its maxSpeed and not its present speed.
    ahead.speed = Fixed::fromRaw((self.maxSpeed.raw() * 3 >> 2) - 1);
    EXPECT_EQ(score(14, 10), 2) << "too slow";
}

}  // namespace
}  // namespace vh::sim
