#include "sim/missions/look_outs.h"

#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/planes/features.h"
#include "tests/support/flat_world.h"

#include <gtest/gtest.h>

namespace vh::sim {
namespace {

using missions::PatrolFind;

// A builder between two patrol points, beside a dry tree.
struct Rounds : test::FlatWorld {
    explicit Rounds(bool flies) {
        UnitType& wright = type("wright");
        wright.canFly = flies;
        wright.builder = true;
        wright.canReclamate = 1;
        wright.workerTime = 100;
        world.rules.patrolReclaim = false;  // it looks when the test says so
        FeatType tree;
        tree.name = "tree";
        tree.energy = 200;
        tree.reclaimable = true;
        world.terrain.featTypes = {tree};
        features::addFeature(world, {.id = 21 * world.terrain.mapWidth + 21,
                                     .x = Fixed::fromInt(344),
                                     .z = Fixed::fromInt(344),
                                     .type = 0});
        world.roster.units.reserve(4);
        id = add(wright, 320, 320).id;
        orders::patrolTo(world, id, 800, 320, false);
        orders::patrolTo(world, id, 100, 320, true);
        stores().energyStorage = stores().metalStorage = 1000;
        stores().energy = stores().metal = 900;
    }
    PlayerEconomy& stores() { return world.roster.players[0].economy; }
    PatrolFind look() {
        Unit& unit = *world.unit(id);
        run(1);  // the others are known by where they stood at the end of a tick
        return unit.type->canFly ? missions::flyingPatrolLook(world, unit)
                                 : missions::groundPatrolLook(world, unit);
    }
    const std::vector<Order>& queue() { return world.unit(id)->orders; }
    std::int32_t id = 0;
};

TEST(LookOuts, FindWhatIsNeeded) {
    struct Case {
        const char* what;
        bool flies;
        void (*change)(Rounds&);
        PatrolFind found;
    };
    const auto hurt = [](Rounds& r) { r.add(r.type("tank"), 400, 320).health = Fixed::fromInt(100); };
    const auto needEnergy = [](Rounds& r) { r.stores().energy = 190; };
    const Case cases[] = {
        {"nothing but a tree that would not fit", false, [](Rounds&) {}, missions::NothingToDo},
        {"a damaged tank", false, hurt, missions::RepairJob},
        {"a damaged tank of others", false,
         [](Rounds& r) { r.add(r.type("tank"), 400, 320, 1).health = Fixed::fromInt(100); },
         missions::NothingToDo},
        {"energy is short", false, needEnergy, missions::ReclaimJob},
        {"energy is short, and a tank is damaged", false,
         [](Rounds& r) {
             r.add(r.type("tank"), 400, 320).health = Fixed::fromInt(100);
             r.stores().energy = 190;
         },
         missions::ReclaimJob},
        {"a tree that only orders touch", false,
         [](Rounds& r) {
             r.stores().energy = 190;
             r.world.terrain.featTypes[0].autoReclaimable = false;
         },
         missions::NothingToDo},
        {"room for a tree, on the ground", false, [](Rounds& r) { r.stores().energy = 500; },
         missions::NothingToDo},
        {"room for a tree, from the air", true, [](Rounds& r) { r.stores().energy = 500; },
         missions::ReclaimJob},
    };
    for (const Case& c : cases) {
        Rounds rounds(c.flies);
        c.change(rounds);
        EXPECT_EQ(rounds.look(), c.found) << c.what;
        EXPECT_TRUE(std::ranges::any_of(rounds.queue(), &Order::patrol)) << c.what;
    }
}

TEST(LookOuts, ComeBackToTheirRoundsAfterARepair) {
    Rounds rounds(false);
    rounds.add(rounds.type("tank"), 400, 320).health = Fixed::fromInt(100);
    ASSERT_EQ(rounds.look(), missions::RepairJob);
    const std::vector<Order>& queue = rounds.queue();
    ASSERT_EQ(queue.size(), 4u);
    EXPECT_NE(queue[0].repairTarget, 0);
    EXPECT_EQ(orderPoint(queue[1]).x.floorInt(), 320) << "where it left";
    EXPECT_TRUE(queue[2].patrol && queue[3].patrol);
    EXPECT_EQ(orderPoint(queue[3]).x.floorInt(), 800) << "the point that it was going to";
}

}  // namespace
}  // namespace vh::sim
