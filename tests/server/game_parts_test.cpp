#include "server/game/benchmark_ramp.h"
#include "server/game/hash_judge.h"
#include "server/game/inbox.h"
#include "server/game/seat_waits.h"
#include "server/game/thread_share.h"
#include "tests/support/server/bot.h"

#include <cmath>
#include <gtest/gtest.h>
#include <numeric>

namespace vh::srv {
namespace {

using namespace test;
using Step = Inbox::Step;
using Ids = std::vector<U32>;

const MaySpend always = [](U64) { return true; }, refusing = [](U64) { return false; };

Bytes beginning(U32 number, U32 count) {
    return payload(number, net::Command(), net::OrderShape::Exact, count);
}

Step sendOrder(Inbox& inbox, U32 number, U32 count, const MaySpend& budget = always, U64 digestFault = 0) {
    std::vector<std::int32_t> ids(count);
    std::iota(ids.begin(), ids.end(), 1);
    EXPECT_EQ(inbox.beginOrder(beginning(number, count), 0, always), Step::Taken);
    std::int32_t previous = -1;
    for (U32 sent = 0; sent < count; sent += 2048) {
        const U32 part = std::min(count - sent, 2048U);
        net::Writer message{payload(number)};
        net::putMembers(message, ids.data() + sent, part, previous);
        EXPECT_EQ(inbox.addMembers(message.payload, budget), Step::Taken);
    }
    return inbox.commitOrder(payload(number, count, net::orderDigest(ids) + digestFault), 3);
}

TEST(Inbox, OrdersArriveInPiecesAndLeaveAsTheTickHasRoom) {
    Inbox inbox;
    for (U32 number = 1; number <= 23; ++number) ASSERT_EQ(sendOrder(inbox, number, 16384), Step::Taken);
    EXPECT_EQ(sendOrder(inbox, 24, 16384), Step::Dropped);
    EXPECT_EQ(sendOrder(inbox, 25, 1, refusing), Step::Dropped);
    EXPECT_EQ(sendOrder(inbox, 26, 1, always, 1), Step::Violation);

    std::vector<net::Command> commands;
    std::size_t bytes = 0;
    inbox.take(commands, bytes, refusing);
    EXPECT_TRUE(commands.empty());
    inbox.take(commands, bytes, always);
    ASSERT_EQ(commands.size(), 5U);
    EXPECT_EQ(commands[4].player, 3);
    EXPECT_EQ(commands[4].order->members.back(), 16384);
    for (U32 number = 27; number < 27 + 46; ++number) ASSERT_EQ(sendOrder(inbox, number, 1), Step::Taken);
    EXPECT_EQ(sendOrder(inbox, 100, 1), Step::Dropped);
}

TEST(Inbox, KnowsABrokenTransaction) {
    for (const Bytes& bad :
         {beginning(5, 1), beginning(0x7fffffff, 1), beginning(6, 0), beginning(6, 16385), payload(U32{6})})
        EXPECT_EQ(Inbox().beginOrder(bad, 5, always), Step::Violation);
    Inbox inbox;
    inbox.beginOrder(beginning(6, 1), 5, always);
    EXPECT_EQ(inbox.beginOrder(beginning(7, 1), 5, always), Step::Violation);
    EXPECT_EQ(inbox.addMembers(payload(U32{6}, U32{2}, U8{2}, U8{1}), always), Step::Violation);
    EXPECT_EQ(inbox.commitOrder(payload(U32{6}, U32{1}, U64{0}), 0), Step::Violation);
    EXPECT_EQ(inbox.cancelOrder(payload(U32{6})), Step::Taken);
    EXPECT_EQ(inbox.beginOrder(beginning(6, 1), 5, always), Step::Violation);
}

TEST(PlayerCommands, OnlyWhatAPlayerCanCommandIsTaken) {
    using net::Cmd;
    const struct {
        Cmd type;
        std::int32_t param;
        float x;
        bool taken;
    } cases[] = {{Cmd::Move, 0, -32768, true},       {Cmd::Move, 0, 32768, false},
                 {Cmd::Move, 0, NAN, false},         {Cmd::ApplyPowerCode, 12, 0, true},
                 {Cmd::ApplyPowerCode, 2, 0, false}, {Cmd::Train, -1, 0, false},
                 {Cmd::AiGroup, 0, 0, false},        {Cmd{40}, 0, 0, false}};
    for (const auto& c : cases) {
        net::Command command;
        command.type = c.type;
        command.param = c.param;
        command.x = c.x;
        EXPECT_EQ(parsePlayerCommands(payload(U32{1}, command)).has_value(), c.taken) << &c - cases;
    }
    EXPECT_FALSE(parsePlayerCommands(payload(U32{0xFFFFFFFF})));
    EXPECT_FALSE(parsePlayerCommands(payload(U32{0}, U8{0})));
}

TEST(HashJudge, NamesWhoDiffersOnceAndDoubtsTheRefereeWhenAllAgree) {
    HashJudge judge;
    for (U32 tick = 0; tick <= 90; tick += 30) judge.noteReferee(tick, 1);
    const Ids present = {1, 2};
    judge.report(0, 9, 2, Ids{1, 2, 9});  // This one leaves.
    EXPECT_FALSE(judge.report(0, 1, 2, present));
    EXPECT_EQ(judge.report(0, 2, 1, present).value().desynced, Ids{1});
    judge.report(30, 1, 2, present);
    EXPECT_EQ(judge.report(30, 2, 1, present).value().desynced, Ids{});

    judge.report(60, 1, 2, present);
    EXPECT_TRUE(judge.report(60, 2, 2, present).value().refereeSuspect);
    EXPECT_FALSE(judge.report(90, 2, 3, Ids{2}));
}

TEST(HashJudge, ASilentPlayerCannotShieldAnother) {
    HashJudge judge;
    std::optional<HashJudge::Verdict> verdict;
    for (U32 tick = 0; !verdict && tick < 30 * 300; tick += 30) {
        judge.noteReferee(tick, 1);
        verdict = judge.report(tick, 1, 2, Ids{1, 2});
    }
    EXPECT_EQ(verdict.value().desynced, Ids{1});
}

TEST(SeatWait, AHoldCostsTheSecondsBegunAfterItsFirstAndNothingWhileSuspended) {
    const Time start(1h);
    const std::pair<Millis, Millis> cases[] = {{1000ms, 0s}, {1001ms, 1s}, {2000ms, 1s}, {2001ms, 2s}};
    for (const auto& [held, cost] : cases) {
        SeatWait wait(30s);
        wait.keepHolding(start);
        wait.suspendHold();
        wait.keepHolding(start + 1min);
        wait.keepHolding(start + 1min + held);
        wait.endHold(start + 2min);
        EXPECT_EQ(wait.left(), 30s - cost);
    }
}

TEST(SeatWait, WhoFellSilentBeforeTheGameHadToWaitGetsNoTimeForIt) {
    const Time silentSince(1h);
    SeatWait wait(30s);
    wait.keepHolding(silentSince + 4s);
    wait.keepHolding(silentSince + 8s);
    wait.endHold(silentSince);
    wait.keepHolding(silentSince + 10s);
    wait.keepHolding(silentSince + 15s);
    EXPECT_EQ(wait.leftOfHold(), 26s);
}

TEST(SeatWait, ManyShortHoldsCostWhatTheTicksBetweenThemDoNotGiveBack) {
    const std::pair<Millis, Millis> cases[] = {{100ms, 0s}, {150ms, 14100ms}, {900ms, 30s}};
    for (const auto& [held, cost] : cases) {
        SeatWait wait(30s);
        Time now(1h);
        for (int tick = 0; tick < 300; ++tick) {
            wait.keepHolding(now);
            wait.keepHolding(now += held);
            wait.endHold(now);
            wait.regain(100ms);
        }
        EXPECT_EQ(wait.left(), 30s - cost);
        EXPECT_EQ(wait.isSlow(), cost > 0s);
    }
}

TEST(BenchmarkRamp, ReleasesItsWavesOverAMinute) {
    BenchmarkRamp ramp;
    const Time start(1h);
    EXPECT_FALSE(ramp.step(3, start));
    EXPECT_EQ(ramp.step(3, start + 30s).value().param, 120);
    EXPECT_FALSE(ramp.step(3, start + 30100ms));
    const net::Command last = ramp.step(3, start + 61s).value();
    EXPECT_EQ(std::pair(last.param, int{last.flags}), std::pair(240, 1));
    EXPECT_FALSE(ramp.step(3, start + 62s));
}

TEST(ThreadShare, DividesThreadsAndProcessors) {
    for (const auto [total, games, each] : {std::array{8U, 1U, 8U}, {8, 5, 2}, {1, 3, 1}, {200, 1, 64}})
        EXPECT_EQ(threadShare({true, total, {}}, games, 0).threads, each);
    const SimThreads pinned = {false, 4, {1, -1, 5}};
    EXPECT_EQ(threadShare(pinned, 3, 1).cpus, std::vector{5});
    EXPECT_NE(describeShares(pinned, 3).find("1 / 5 / none"), std::string::npos);
}

}  // namespace
}  // namespace vh::srv
