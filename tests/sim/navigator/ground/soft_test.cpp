/*
 * Checks the soft layer, which records cells held by units rather than by the map. Stamps go in
 * and out by unit id and update the owners, the shared cells, a digest and count tables for each
 * body size; a SoftView then decides for one key whether a body is blocked. Further tests cover
 * the events made from dense crowds and the passes that mark grounded flyers and building sites.
 * The soft state has to be prepared for the map's size before the first stamp, which the fixture
 * does.
 */
#include "sim/navigator/ground/soft.h"

#include "sim/navigator/ground/standing.h"
#include "tests/sim/navigator/ground/still_ground.h"

#include <algorithm>
#include <gmock/gmock.h>
#include <gtest/gtest.h>
#include <random>
#include <vector>

namespace vh::sim::nav {
namespace {

struct SoftOccupancy : testing::Test, test::StillGround {
    SoftOccupancy() { prepareSoft(soft, 64, 64, 5); }
    Soft& soft = nav.soft;
};

TEST_F(SoftOccupancy, CountsTheCellsUnderAndAroundEveryFootprint) {
    stamp(soft, 1, {.cells = {10, 10, 2, 2}, .kind = SoftKind::Keyed, .key = 5});
    // The low byte counts held cells under a 2 by 2 body, the next byte those under the body grown
    // by one cell on each side. At (9, 9) the body covers one held cell and the grown one, columns
    // and rows 8 to 11, covers all four: 0x0404 in front of 01. The top byte equals the second
    // here, where the sole stamp is keyed.
    const auto wordAt = [&](Cell cell) { return softCountsFor(soft, 2, 2).counts[at(indexOf(cell, 64))]; };
    EXPECT_EQ(wordAt({10, 10}), 0x040404U);
    EXPECT_EQ(wordAt({9, 9}), 0x040401U);
    EXPECT_EQ(wordAt({8, 8}), 0x010100U);
    EXPECT_EQ(wordAt({12, 10}), 0x020200U);
    EXPECT_EQ(wordAt({7, 10}), 0U);
}

// The stamps overlap each other and the edge of the map.
TEST_F(SoftOccupancy, DependsOnTheStampsAndNotOnHowTheyCameAndWent) {
    // Asked for before the first stamp, so this table has to be kept up to date through all the
    // changes, and the reference must stay valid.
    const SoftCounts& kept = softCountsFor(soft, 3, 2);
    std::mt19937 random(3);
    const auto below = [&](unsigned count) { return static_cast<std::int32_t>(random() % count); };
    for (int i = 0; i < 3000; ++i) {
        const std::int32_t id = 1 + below(60);
        // The id may have no stamp yet, so removing an absent stamp must change nothing.
        unstamp(soft, id);
        if (below(3) == 0) continue;
        const auto kind = static_cast<SoftKind>(1 + below(3));
        stamp(soft, id,
              {.cells = {below(16) - 2, 50 + below(16), 1 + below(4), 1 + below(4)},
               .kind = kind,
               .player = below(3),
               .key = kind == SoftKind::Keyed ? at(below(4)) : noSoftKey});
    }

    Soft fresh;
    prepareSoft(fresh, 64, 64, 5);
    // Ids go in from high to low, so the owner of a shared cell must not depend on the order of
    // stamping.
    for (std::int32_t id = 60; id > 0; --id)
        if (softStampOf(soft, id).stamped) stamp(fresh, id, softStampOf(soft, id).shape);
    // Without overlaps the comparison of owners would prove little.
    ASSERT_FALSE(fresh.sharedCells.empty());
    EXPECT_TRUE(std::ranges::equal(kept.counts, softCountsFor(fresh, 3, 2).counts));
    EXPECT_TRUE(std::ranges::equal(soft.softOwner, fresh.softOwner));
    EXPECT_EQ(soft.sharedCells, fresh.sharedCells);
    EXPECT_EQ(soft.softCells, fresh.softCells);
    EXPECT_EQ(soft.softDigest, fresh.softDigest);
    EXPECT_EQ(soft.goalKeySet, fresh.goalKeySet);
    EXPECT_EQ(soft.liftPlayers, fresh.liftPlayers);
}

TEST_F(SoftOccupancy, LetsOwnCommandsAndAlliesOfAFlyerPass) {
    world.roster.players[1].team = 0;
    const std::int32_t flyer = place(walker(1), {30, 10}, 1);
    const std::uint64_t own = softKeyOf(0, 7), later = softKeyOf(0, 8), enemy = softKeyOf(2, 7);
    stamp(soft, flyer, {.cells = {30, 10, 1, 1}, .kind = SoftKind::Liftable, .player = 1});
    stamp(soft, 20, {.cells = {32, 10, 1, 1}, .kind = SoftKind::Keyed, .key = own});
    stamp(soft, 21, {.cells = {0, 10, 1, 1}});

    // The body is two cells wide: from (0, 9) or (-1, 9) it covers the plain stamp on (0, 10),
    // from (1, 9) it does not. A keyed stamp lets its own key pass but not a later one of the same
    // player. The flyer of player 1 lets player 0 pass, who shares its team, but not player 2.
    const struct {
        Cell corner;
        std::uint64_t key;
        bool blocked;
    } cases[] = {{{0, 9}, own, true},      {{-1, 9}, own, true},   {{1, 9}, own, false},
                 {{0, 9}, softOff, false}, {{32, 10}, own, false}, {{32, 10}, later, true},
                 {{30, 10}, later, false}, {{30, 10}, enemy, true}};
    for (const auto& [corner, key, blocked] : cases)
        EXPECT_EQ(SoftView(world, planeKeyOf(walker(2)), key).blocks(corner), blocked)
            << corner.x << ',' << corner.z << " for " << std::hex << key;
}

TEST_F(SoftOccupancy, MakesAnEventOfACrowdThatIsDenseAndLong) {
    // The first and third crowd have the same size and differ by one column, so what counts is how
    // a crowd fills blocks fixed to the map. In the last case one crowd ends at the right edge and
    // the other starts at the left edge on the next rows: neighbours in row order, but not on the
    // map.
    const struct {
        const char* what;
        std::vector<CellRect> crowd;
        bool isEvent;
    } cases[] = {{"two dense blocks", {{8, 0, 20, 8}}, true},
                 {"a column too short", {{8, 0, 19, 8}}, false},
                 {"one of them too thin", {{9, 0, 20, 8}}, false},
                 {"corner to corner", {{16, 4, 12, 12}, {4, 16, 12, 12}}, true},
                 {"the ends of two rows", {{48, 0, 16, 16}, {0, 16, 16, 16}}, false}};
    Tick now = 0;
    for (const auto& [what, crowd, isEvent] : cases) {
        Box box;
        for (std::int32_t id = 1; const CellRect& cells : crowd) {
            stamp(soft, id, {.cells = cells});
            soft.restingUnits.insert(id++);
            // Each cell is listed twice, and the verdicts must hold in spite of the duplicates.
            for (int twice = 0; twice < 2; ++twice)
                eachCell(cells, 64, 64,
                         [&](std::size_t i) { soft.stillCells.push_back(static_cast<int>(i)); });
            box.include(boxOf(cells));
        }
        EXPECT_EQ(makeBlockEvents(soft, now), isEvent) << what;
        for (const std::vector<BlockEvent>& events : {soft.blockEvents, soft.restingBlocks}) {
            ASSERT_EQ(events.size(), isEvent ? 1U : 0U) << what;
            EXPECT_TRUE(!isEvent || events[0].box == box) << what;
        }

        for (const std::int32_t id : {1, 2}) unstamp(soft, id);
        // An event outlives the stamps of its crowd: it still counts after 1800 ticks and is gone
        // after 1801. Adding that to the clock lets the next case start without old events.
        EXPECT_EQ(makeBlockEvents(soft, now + 1800), isEvent) << what;
        EXPECT_FALSE(makeBlockEvents(soft, now += 1801)) << what;
    }
}

TEST_F(SoftOccupancy, FollowsAFlyerFromTheGroundIntoTheAir) {
    walker(2).canFly = true;
    Unit& flyer = *world.unit(place(walker(2), {15, 15}));
    flyer.flightState = flight_state::onGround;
    stampGrounded(world);
    stamp(soft, flyer.id, {.cells = {15, 15, 2, 2}, .kind = SoftKind::Liftable});
    stampGrounded(world);
    const CellIndex under = indexOf({16, 16}, 64);
    EXPECT_EQ(soft.layers.groundedCells[under], flyer.id);
    // Index columns + 1 is the block in row 1 and column 1. The count stays 1 although the pass
    // has run twice.
    EXPECT_EQ(soft.layers.flyerBlockCounts[at(soft.layers.flyerBlockCols + 1)], 1);
    EXPECT_EQ(soft.softCells, 4U);

    flyer.flight.liftRequested = true;
    flyer.flight.liftSpotX = flyer.x;
    flyer.flight.liftSpotZ = flyer.z;
    flyer.flightState = flight_state::airborne;
    // The flyer moves away from its lift spot, so the lift layer must mark the place it left and
    // not the one it is at. Its soft stamp goes too.
    flyer.x += Fixed::fromInt(100);
    stampGrounded(world);
    EXPECT_EQ(soft.layers.groundedCells[under], 0);
    EXPECT_EQ(soft.layers.liftCells[under], flyer.id);
    EXPECT_EQ(soft.softCells, 0U);
}

TEST_F(SoftOccupancy, MarksAUnitForAsLongAsItIsBeingBuiltAlsoInACopy) {
    place(walker(2), {5, 5});
    stampSites(world);
    const std::int32_t site = place(walker(2), {10, 10}, 0, false);
    const CellIndex under = indexOf({11, 11}, 64);
    stampSites(world);
    World copy = world;
    for (World* const each : {&world, &copy}) {
        const IdLayer& sites = each->navigator->soft.layers.siteCells;
        stampSites(*each);
        EXPECT_EQ(sites[under], site);
        // Four cells are those of the 2 by 2 site alone: the finished unit adds none, and repeated
        // passes add no duplicates.
        EXPECT_EQ(sites.touched.size(), 4U);
        each->unit(site)->underConstruction = false;
        stampSites(*each);
        EXPECT_TRUE(sites.empty());
    }
}

}  // namespace
}  // namespace vh::sim::nav
