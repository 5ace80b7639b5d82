/*
 * Drives scripts through Vm, which takes frame times in seconds, turns them into whole ticks and
 * starts or calls scripts by name. start() runs a script at once up to its first sleep, so the
 * tests find results before any tick() and count ticks from there. Around this they check the
 * slowed gait, the hiding of pieces that explode and the question whether a running script may
 * still reach an Explode.
 */
#include "data/scripts/vm.h"

#include "tests/support/script_source.h"

#include <gtest/gtest.h>
#include <limits>

namespace vh::cob {
namespace {

using test::ScriptSource;
using enum Opcode;

Vm machine(const ScriptSource& source) { return Vm(std::make_shared<const File>(source.load())); }

// Static 0 counts its ticks.
const test::Code count = {PushStatic, 0, PushConst, 1, Add, PopStatic, 0, PushConst, 34, Sleep, Jump, 0};

TEST(CosmeticVm, StepsWholeTicks) {
    // A tick is 1/30 s, and a sleep of 34 ms lets count pass once in each. Two half ticks add up
    // to one, times that are negative or not finite are ignored, and a frame of an hour is cut to
    // 30 ticks.
    const struct {
        std::vector<double> frames;
        std::int32_t ticks;
    } cases[] = {
        {{1 / 60.0}, 0},
        {{1 / 60.0, 1 / 60.0}, 1},
        {{0.1}, 3},
        {{-1, std::numeric_limits<double>::quiet_NaN(), std::numeric_limits<double>::infinity()}, 0},
        {{3600}, 30},
    };
    for (const auto& one : cases) {
        Vm vm = machine({.scripts = {{"Main", count}}, .statics = 1});
        vm.start("main");
        for (const double seconds : one.frames) vm.tick(seconds);
        EXPECT_EQ(vm.getStatic(0), one.ticks + 1) << "after the run that starts it";
    }
}

TEST(CosmeticVm, SlowsTheGaitAndNothingElse) {
    const test::Code swing = {PushConst, 30, PushConst, 1000, Turn, 0, 0};
    test::Code walk = swing, beside = {PushConst, 30, PushConst, 1000, Turn, 1, 0};
    // Jump targets count words from the start of the file's code, not of the script. Walk has 7
    // words of Turn and 12 of loop, so Smoke begins at 19, and its loop, behind its own Turn, at
    // 26.
    const int second = static_cast<int>(walk.size() + 12);
    for (const test::Word word :
         test::Code{PushStatic, 0, PushConst, 1, Add, PopStatic, 0, PushConst, 34, Sleep, Jump, 7})
        walk.push_back(word);
    ASSERT_EQ(walk.size(), static_cast<std::size_t>(second));
    for (const test::Word word :
         test::Code{PushStatic, 1, PushConst, 1, Add, PopStatic, 1, PushConst, 34, Sleep, Jump, second + 7})
        beside.push_back(word);
    const auto file = std::make_shared<const File>(
        ScriptSource{.scripts = {{"Walk", walk}, {"Smoke", beside}}, .pieces = {"leg", "gun"}, .statics = 2}
            .load());
    const std::vector<std::uint8_t> gait = gaitCode(*file);
    Vm vm(file);
    vm.setGaitCode(gait);
    vm.start("Walk");
    vm.start("Smoke");
    const std::int32_t before = vm.getStatic(0);
    vm.setGaitRate(0.5F);
    vm.tick(10 / 30.0);
    // At half rate Walk and its leg advance in 5 of the 10 ticks. Smoke runs in all ten and once
    // at its start, which makes 11.
    EXPECT_EQ(vm.getStatic(0) - before, 5);
    EXPECT_EQ(vm.getStatic(1), 11);
    EXPECT_EQ(vm.retailPieces()[0].angle[0], 5);
    EXPECT_EQ(vm.retailPieces()[1].angle[0], 10);

    vm.setGaitRate(7);
    EXPECT_EQ(vm.gaitRate(), 1);
    vm.setGaitRate(std::numeric_limits<float>::quiet_NaN());
    EXPECT_EQ(vm.gaitRate(), 0);
}

TEST(CosmeticVm, CallsScriptsAsFunctions) {
    Vm vm = machine({.scripts = {{"Query", {PushConst, 3, PopLocal, 0, Return}},
                                 {"Dice", {PushConst, 1, PushConst, 100, Rand, PopLocal, 0, Return}}}});
    EXPECT_EQ(vm.call("QUERY", {-1, 5, 6, 7, 8}), (std::array<std::int32_t, 4>{3, 5, 6, 7}));
    EXPECT_EQ(vm.call("nothing"), std::nullopt);
    // An unknown name is answered before the arguments are counted; with a known name the same
    // five throw.
    EXPECT_FALSE(vm.start("nothing", {1, 2, 3, 4, 5}));
    EXPECT_THROW(vm.start("Query", {1, 2, 3, 4, 5}), std::invalid_argument);
    for (const std::int32_t dice : {16, 25, 17, 97, 32, 100}) EXPECT_EQ((*vm.call("Dice"))[0], dice);
}

TEST(CosmeticVm, HidesPiecesThatExplode) {
    // Piece 0 takes piece 2 with it when flag 0x40 is set; the 99 lies beyond the three pieces and
    // must be passed over.
    const std::vector<std::vector<std::int32_t>> dependents{{2, 99}};
    const struct {
        std::int32_t flags;
        bool hookHides;
        std::array<int, 3> visible;
    } cases[] = {
        {0, true, {0, 1, 1}}, {0x20, true, {1, 1, 1}}, {0x40, true, {0, 1, 0}}, {0x40, false, {1, 1, 1}}};
    for (const auto& one : cases) {
        Vm vm = machine({.scripts = {{"Dying", {PushConst, one.flags, Explode, 0, Return}}},
                         .pieces = {"turret", "base", "gun"}});
        vm.dependents = dependents;
        vm.explodeHook = [&](std::uint32_t, std::int32_t) { return one.hookHides; };
        vm.start("Dying");
        for (std::size_t i = 0; i < 3; ++i) EXPECT_EQ(vm.pieces()[i].visible, one.visible[i]) << one.flags;
    }
}

TEST(CosmeticVm, KnowsWhetherItMayStillExplode) {
    const ScriptSource source{
        .scripts = {{"Dying", {PushConst, 9999, Sleep, PushConst, 0, Explode, 0, Return}},
                    {"Idle", {PushConst, 9999, Sleep, Return}}},
        .pieces = {"base"}};
    Vm vm = machine(source);
    const std::vector<std::uint8_t> table = explosionReachability(source.load());
    vm.start("Idle");
    EXPECT_FALSE(vm.mayReachExplosion(table));
    // An empty table tells nothing about the code, so the answer has to be yes.
    EXPECT_TRUE(vm.mayReachExplosion({}));
    vm.start("Dying");
    EXPECT_TRUE(vm.mayReachExplosion(table));
    vm.reset();
    EXPECT_FALSE(vm.mayReachExplosion(table));
}

}  // namespace
}  // namespace vh::cob
