/*
 * Checks how clicks, dragged lines and area orders become commands, building sites and walking
 * routes. The click and placement tests use a captured match, and the click test reads the outbox
 * before the next tick lets the commands reach the units. The remaining tests feed small hand-made
 * inputs to the code, so most expected values can be worked out on paper. The trail test instead
 * compares its result with an exhaustive search over pseudo-random targets.
 */
#include "client/orders/build_line.h"
#include "client/orders/click_orders.h"
#include "client/orders/line_walk.h"
#include "client/orders/order_trail.h"
#include "net/wire/bundle.h"
#include "sim/world/world.h"
#include "tests/support/client/captured_match.h"

#include <gtest/gtest.h>
#include <random>

namespace vh::client {
namespace {

// The tower takes no part in either run. Without the group navigator each tank gets its own
// command in selection order, b at 360 before a at 300, hence the difference of 60. With it, one
// formation order carries both tanks, listed as a, b and not in selection order.
TEST(OrderIssuer, FoldsAClickIntoOneOrderOnlyForTheGroupNavigator) {
    for (const bool navigator : {false, true}) {
        test::CapturedMatch match;
        if (navigator) match.snapshots.facts.pathfindingMode = sim::PathfindingMode::Rirozo;
        const std::int32_t a = match.add("tartnk", 300, 500), b = match.add("tartnk", 360, 500),
                           tower = match.add("tarlit", 300, 600);
        match.run(1);
        OrderIssuer orders(OrderIssuer::Receiver::Server, match.outbox, match.messages, match.driver.door(),
                           match.control);
        const Moment m = match.moment();
        const std::int32_t selection[] = {b, tower, a};
        issueClickPlan(
            orders, m,
            planClick(m, selection, {.queue = keyQueue({.shift = true})}, {{400, 300}, nullptr, 0, {}}));

        const std::vector<net::Command> sent = match.outbox.pendingCommands;
        ASSERT_EQ(sent.size(), navigator ? 1u : 2u);
        if (navigator) {
            EXPECT_EQ(sent[0].order->members, (std::vector{a, b}));
            EXPECT_EQ(sent[0].order->shape, net::OrderShape::Formation);
            EXPECT_EQ(sent[0].order->templateCommand.x, 400);
            EXPECT_TRUE(net::isSound(sent[0]));
        } else {
            EXPECT_EQ(sent[0].x - sent[1].x, 60);  // They keep their places among each other.
        }
        match.run(1);
        EXPECT_FALSE(match.unit(a).orders.empty() || match.unit(b).orders.empty());
    }
}

TEST(Placement, FindsTheSpotsOfTheDemosMaps) {
    const std::pair<const char*, std::size_t> maps[] = {
        {"plainfield", 2}, {"alderbrook", 16}, {"broadlevels", 52}};
    for (const auto& [map, count] : maps) {
        test::CapturedMatch match(map);
        Placement placement(match.driver.door(), match.control);
        // Searching for spots and previewing buildings must not change the simulation, so this
        // hash is compared again after both types were tried.
        const std::uint64_t before = match.world().stateHash();
        const auto& spots = placement.metalSpots(match.moment(), *match.data.registry.find("tarmex"));
        ASSERT_EQ(spots.size(), count) << map;
        for (const char* const name : {"tarmex", "targeo"}) {
            const sim::UnitType& type = *match.data.registry.find(name);
            for (const metalspots::Spot& spot : placement.metalSpots(match.moment(), type))
                EXPECT_TRUE(placement.canPlacePreview(match.moment(), type, {spot.x, spot.z}))
                    << map << name << spot.x;
        }
        EXPECT_EQ(match.world().stateHash(), before);
        if (count != 2) continue;
        EXPECT_EQ(spots[0].first, (sim::Cell{21, 11}));
        EXPECT_EQ(spots[1].metal, 2259);
    }
}

// Over 2 by 2 cells the west sums to 396, of which three fifths are 237.6. An eastern value of 60
// gives 240 and counts, while 58 gives 232 and does not. A surface of 20 rules out even the west,
// so that limit applies besides the ratio.
TEST(MetalSpots, ASecondSpotNeedsThreeFifthsOfTheFirst) {
    const auto spotsOn = [](std::uint8_t eastern, int surface) {
        const std::vector<std::uint8_t> plane{99, 99, eastern, eastern, 99, 99, eastern, eastern};
        return metalspots::find({plane, 4, 2, surface}, 2, 2, {}).size();
    };
    EXPECT_EQ(spotsOn(60, 19), 2u);
    EXPECT_EQ(spotsOn(58, 19), 1u);
    EXPECT_EQ(spotsOn(60, 20), 0u);
}

// Footprint 4 plus spacing 1 makes a step of 5 cells of 16 units, or 80. The longer axis, 320,
// holds four steps; the other climbs about 25 each time and snaps to multiples of 16. Without
// spacing, a run of 130 holds two whole steps of 64 and the rest is dropped. A line of no length
// still yields one site.
TEST(BuildLine, FollowsTheSlopeInWholeSteps) {
    sim::UnitType type;
    type.footprintX = type.footprintZ = 4;
    EXPECT_EQ(buildLinePositions(type, 1, {300, 500}, {620, 600}),
              (std::vector<WorldPoint>{{304, 496}, {384, 528}, {464, 544}, {544, 576}, {624, 592}}));
    EXPECT_EQ(buildLinePositions(type, 0, {300, 500}, {300, 370}),
              (std::vector<WorldPoint>{{304, 496}, {304, 432}, {304, 368}}));
    EXPECT_EQ(buildLinePositions(type, 0, {300, 500}, {300, 500}).size(), 1u);
}

TEST(LineWalk, LeadsOutOfAPocketOfPlannedBuildings) {
    // Three walls around the builder, open away from the line.
    const std::vector<sim::CellRect> line{{30, 18, 2, 2}, {30, 20, 2, 2}};
    const std::vector<sim::CellRect> walls{{14, 14, 12, 2}, {24, 14, 2, 12}, {14, 24, 12, 2}};
    LineWalk walk({{20, 19}, 2, 2, [](sim::Cell) { return true; }}, line, walls);
    const std::vector<sim::Cell> way = walk.approach(line[0]);
    ASSERT_GE(way.size(), 3u);
    // The walls begin at x 14, so a builder two cells wide clears them only at x 12 or less. At x
    // 28 it fills 28 and 29, right beside the line at 30.
    EXPECT_LE(std::ranges::min(way, {}, &sim::Cell::x).x, 12);
    EXPECT_EQ(way.back().x, 28);
}

TEST(OrderTrail, VisitsAnAreaAsAPlainScanWould) {
    constexpr std::int32_t cell = 1 << 20;
    std::mt19937 random(1);
    std::vector<OrderTrailTarget> targets;
    for (int id = 1; id <= 1000; ++id) {
        const int x = static_cast<int>(random() % 40), z = static_cast<int>(random() % 40);
        targets.push_back({id, x * cell, z * cell, {x, z, 1, 1}});
    }
    // The first order sets the start of the walk, cell 3, 3, and claims target 7, so the area
    // order must not visit 7 again.
    const RenderOrder orders[] = {{.x = 3 * cell, .z = 3 * cell, .reclaimTarget = 7, .shown = true},
                                  {.x2 = 30 * cell, .z2 = 30 * cell, .shown = true, .hasSpot = true}};
    std::vector<RenderOrder> trail;
    expandOrderTrail(orders, {}, {}, targets, trail);

    std::erase_if(targets,
                  [](const OrderTrailTarget& t) { return t.id == 7 || t.cells.x > 30 || t.cells.z > 30; });
    ASSERT_EQ(trail.size(), targets.size() + 1);
    for (std::size_t i = 1; i < trail.size(); ++i) {
        // Distances are compared in whole cells, with ties settled by z, x and then id, since
        // targets may share a cell. The size check above ensures that a target is left for each
        // step.
        const auto next = std::ranges::min_element(targets, {}, [&](const OrderTrailTarget& t) {
            const int dx = t.cells.x - trail[i - 1].x / cell, dz = t.cells.z - trail[i - 1].z / cell;
            return std::tuple{dx * dx + dz * dz, t.z, t.x, t.id};
        });
        ASSERT_EQ(trail[i].reclaimTarget, next->id) << i;
        targets.erase(next);
    }
}

}  // namespace
}  // namespace vh::client
