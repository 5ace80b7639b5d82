#include "sim/orders/entry.h"
#include "sim/planes/nav_classes.h"
#include "sim/units/units.h"
#include "tests/support/expected_digests.h"
#include "tests/support/flat_world.h"
#include "tests/support/new_state.h"

#include <gtest/gtest.h>
#include <stdexcept>

namespace vh::sim {
namespace {

using test::FlatWorld;
using enum cob::Opcode;

// Turns a piece for ever, draws a random pause each time and now and then looks at its health.
const test::ScriptSource busyScript{
    .scripts = {{"Create",
                 {PushConst,  10,    PushConst,  60, Rand,      PopStatic, 0,    PushConst, 4, GetUnitValue,
                  PopStatic,  1,                                                                   //
                  PushConst,  30000, PushStatic, 0,  PushConst, 500,       Mul,  Turn,      0, 1,  //
                  PushStatic, 0,     PushConst,  33, Mul,       Sleep,     Jump, 0}}},
    .pieces = {"turret"},
    .statics = 2};

std::vector<std::uint64_t> digests(World& world, int ticks) {
    std::vector<std::uint64_t> found;
    for (int i = 0; i < ticks; ++i) {
        world.tick();
        if (world.clock.tick % 30 == 0) found.push_back(world.stateHash());
    }
    return found;
}

// Everybody is on the way to somewhere else, and in the way of others.
struct Crowd : FlatWorld {
    explicit Crowd(int workers = 0) : FlatWorld(3, 400) {
        const UnitType& tank = scripted("tank", busyScript);
        buildNavClasses(world.terrain, types);
        for (int i = 0; i < 4200; ++i) {
            const auto column = static_cast<float>(i % 100), row = static_cast<float>(i / 100);
            const std::int32_t id = add(tank, 20 + column * 60, 20 + row * 60, i % 3).id;
            orders::order(world, id, 6000 - column * 60, 20 + row * 60, false);
        }
        world.weather.windEnabled = true;
        world.runtime.wantedWorkers = workers;
    }
};

TEST(World, RunsTheSameForEveryNumberOfWorkersAndFromEveryCopy) {
    Crowd alone;
    const std::vector<std::uint64_t> expected = digests(alone.world, 120);
    EXPECT_EQ(expected.back(), test::expected::crowdOnItsWay) << test::afterANewRule();
    for (const int workers : {1, 3, 7}) {
        Crowd crowd(workers);
        EXPECT_EQ(digests(crowd.world, 120), expected) << workers;
    }
    Crowd shuffled(3);
    shuffled.world.simPool().shuffle(1);
    EXPECT_EQ(digests(shuffled.world, 120), expected) << "jobs in another order";

    Crowd again;
    digests(again.world, 45);
    const World copy(again.world);
    const std::unique_ptr<const World> kept = again.world.keyframe();
    const std::uint64_t there = again.world.stateHash();
    EXPECT_EQ(digests(again.world, 75), std::vector(expected.begin() + 1, expected.end()));

    World fromCopy(copy);
    EXPECT_EQ(fromCopy.stateHash(), there);
    EXPECT_EQ(digests(fromCopy, 75), std::vector(expected.begin() + 1, expected.end()));
    again.world.restoreFrom(*kept);
    EXPECT_EQ(again.world.stateHash(), there);
    EXPECT_EQ(digests(again.world, 75), std::vector(expected.begin() + 1, expected.end()));
}

TEST(World, AKeyframeIsRestoredFromAndNotRun) {
    FlatWorld flat;
    auto kept = flat.world.keyframe();
    EXPECT_THROW(kept->stateHash(), std::logic_error);
    EXPECT_THROW(const_cast<World&>(*kept).tick(), std::logic_error);
    flat.world.restoreFrom(*kept);
    EXPECT_NO_THROW(flat.world.tick());

    EXPECT_GE(kept->copyOnWriteBytes(), flat.world.terrain.heights.size()) << "part of what it costs to keep";
    kept.reset();
    EXPECT_EQ(flat.world.copyOnWriteBytes(), 0U);
}

TEST(World, IsAsGoodAsNewAfterAReset) {
    Crowd used;
    used.run(40);
    used.world.resetForMatch();
    EXPECT_EQ(used.world.stateHash(), World().stateHash());
    EXPECT_TRUE(used.world.output.scriptEmissions.empty());
    EXPECT_EQ(used.world.runtime.wantedWorkers, 0) << "settings of the machine are not part of a match";
}

TEST(World, FindsUnitsByIdWhileOthersComeAndGo) {
    FlatWorld flat;
    const UnitType& tank = flat.type("tank");
    for (int i = 0; i < 6; ++i) flat.add(tank, 100, 100, i % 2);
    for (const int id : {1, 4, 5}) flat.world.unit(id)->deathAge = 30000;
    flat.world.combat.corpses[5] = {};  // its wreck still lies there
    flat.run(1);

    const int left[] = {2, 3, 5, 6};
    ASSERT_EQ(flat.world.roster.units.size(), std::size(left));
    for (const int id : left) EXPECT_EQ(flat.world.unit(id)->id, id);
    for (const int id : {1, 4, 7, 0, -1}) EXPECT_EQ(flat.world.unit(id), nullptr) << id;
    EXPECT_EQ(flat.add(tank, 50, 50).id, 7) << "ids are never used again";
    EXPECT_EQ(flat.world.roster.players[0].stats.unitCount, 3)
        << "units 3 and 7, and 5, whose death nobody counted yet";
}

TEST(World, RefusesUnitsThatHaveNoPlace) {
    FlatWorld flat;
    const UnitType& tank = flat.type("tank");
    const float edge = 64 * 16;
    struct Case {
        const UnitType* type;
        float x, z;
        int owner;
        bool taken;
    };
    for (const Case& c : {Case{&tank, 0, 0, 0, true},
                          {&tank, edge - 1, 10, 1, true},
                          {&tank, edge, 10, 1, false},
                          {&tank, -1, 10, 1, false},
                          {&tank, 10, 10, 2, false},
                          {&tank, 10, 10, -1, false},
                          {nullptr, 10, 10, 0, false}})
        EXPECT_EQ(units::spawn(flat.world, c.type, c.x, c.z, {}, c.owner, true) > 0, c.taken)
            << c.x << " " << c.owner;
}

TEST(World, GivesEveryUnitASlotAtThePathSearch) {
    FlatWorld flat;
    flat.world.rules.unitLimit = 20;
    const UnitType& tank = flat.type("tank");
    for (int i = 0; i < 25; ++i) flat.add(tank, 100, 100);
    const EntitySlotTable& slots = flat.world.roster.entitySlots;
    EXPECT_EQ(slots.slotOf(25), 24) << "a full list grows";
    flat.world.unit(3)->deathAge = 0;
    flat.add(tank, 100, 100);
    EXPECT_EQ(slots.slotOf(26), 2) << "the place of a dead unit is free";
    EXPECT_EQ(slots.slotOf(3), -1);
}

TEST(World, IsWonByTheLastTeamOnceThereHaveBeenTwo) {
    FlatWorld flat(3);
    flat.world.roster.players[2].team = 0;  // allied with player 0
    const UnitType& tank = flat.type("tank");
    const std::int32_t first = flat.add(tank, 100, 100, 0).id;
    flat.run(2);
    EXPECT_EQ(flat.world.roster.winningTeam, -1) << "nobody to win against yet";

    const std::int32_t rival = flat.add(tank, 200, 100, 1).id;
    flat.add(tank, 300, 100, 2);
    flat.world.unit(first)->deathAge = 30000;
    flat.run(2);
    EXPECT_TRUE(flat.world.roster.players[0].defeated);
    EXPECT_EQ(flat.world.roster.winningTeam, -1);

    flat.world.unit(rival)->deathAge = 30000;
    flat.run(2);
    EXPECT_EQ(flat.world.roster.winningTeam, 0) << "its ally is still there";
}

TEST(World, ReportsEveryDrawWithItsPlace) {
    FlatWorld flat;
    std::vector<RandomDraw> draws;
    flat.world.runtime.randTrace = [&](const RandomDraw& draw) { draws.push_back(draw); };
    flat.add(flat.type("tank"), 100, 100);
    ASSERT_EQ(draws.size(), 2U);  // phase and speed; a given heading draws nothing
    EXPECT_EQ(draws[0].range, 65536);
    EXPECT_EQ(draws[0].after, draws[1].before);
    EXPECT_NE(std::string(draws[1].where.file_name()).find("units.cpp"), std::string::npos);
}

}  // namespace
}  // namespace vh::sim
