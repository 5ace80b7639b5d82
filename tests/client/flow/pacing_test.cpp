#include "client/flow/command_sender.h"
#include "client/flow/intake.h"
#include "client/flow/result_pause.h"
#include "client/flow/stall_watch.h"
#include "net/session/mp_client.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

net::Command orderFor(std::int32_t members) {
    net::SelectionOrder order;
    for (std::int32_t id = 1; id <= members; ++id) order.members.push_back(id);
    net::Command command;
    command.type = net::Cmd::Selection;
    command.order = std::make_shared<net::SelectionOrder>(order);
    return command;
}

TEST(CommandSender, AFloodLeavesAsTicksAnswerItAndAnOrderBehindItLeavesLast) {
    net::MpClient session;
    CommandSender sender;
    Outbox outbox;
    for (std::int32_t unit = 0; unit < 1000; ++unit) outbox.pendingCommands.emplace_back().unit = unit;
    outbox.pendingCommands.push_back(orderFor(3));

    sender.send(outbox, session.game, 0);
    sender.send(outbox, session.game, 0);
    EXPECT_EQ(outbox.pendingCommands.front().unit, 64) << "one tick's worth";
    sender.send(outbox, session.game, 100);
    EXPECT_EQ(outbox.pendingCommands.front().unit, 512) << "no more than that unanswered";

    net::Bundle answers{std::vector<net::Command>(300), {}};
    sender.noteAnswers(answers, 1);
    sender.send(outbox, session.game, 110);
    EXPECT_EQ(outbox.pendingCommands.front().unit, 512) << "those were another player's";
    sender.noteAnswers(answers, 0);
    sender.send(outbox, session.game, 120);
    EXPECT_EQ(outbox.pendingCommands.front().unit, 812);
    EXPECT_EQ(outbox.nextOrderId, 1U);

    session.game.droppedInputs.push_back({.commands = 200});
    sender.send(outbox, session.game, 130);
    EXPECT_TRUE(outbox.pendingCommands.empty());
    EXPECT_EQ(outbox.nextOrderId, 2U);
}

TEST(CommandSender, TheSixtyFifthOrderWaitsForAnAnswer) {
    net::MpClient session;
    CommandSender sender;
    Outbox outbox{std::vector(66, orderFor(2))};
    sender.send(outbox, session.game, 0);
    EXPECT_EQ(outbox.pendingCommands.size(), 2U);
    session.game.droppedInputs.push_back({.orderNumber = 7});
    sender.send(outbox, session.game, 0);
    EXPECT_EQ(outbox.pendingCommands.size(), 1U);
}

TEST(Intake, KeepsMoreTicksInHandOnAWorseLine) {
    const struct {
        std::uint8_t speed;
        float rtt, jitter;
        int delay;
    } cases[] = {{10, 1, 0, 3}, {10, 150, 90, 5}, {10, 1, 5000, 14}, {110, 1, 0, 8}};
    for (const auto& c : cases) {
        Intake intake;
        for (std::uint64_t frame = 0; frame < 200; ++frame)
            intake.ticksDue({c.speed, c.rtt, c.jitter, 0}, Intake::Pace::Even, 1000 + frame * 17);
        EXPECT_EQ(intake.delay(), c.delay) << c.rtt << ' ' << c.jitter;
    }
}

TEST(Intake, WorksABacklogOffAndThenRunsInStepWithTheServer) {
    Intake intake;
    Intake::Line line{10, 1, 0, 2};
    EXPECT_FALSE(intake.ticksDue(line, Intake::Pace::Even, 1000));
    line.buffered = 2000;
    EXPECT_EQ(intake.ticksDue(line, Intake::Pace::Burst, 1001), 512);
    EXPECT_EQ(intake.ticksDue(line, Intake::Pace::Hold, 1200), 0);

    line.buffered = 40;
    for (std::uint64_t frame = 1; frame <= 1200; ++frame) {
        line.buffered += frame % 2;
        const int due = *intake.ticksDue(line, Intake::Pace::Even, 1200 + frame * 1000 / 60);
        ASSERT_LE(due, 1);
        ASSERT_LE(static_cast<std::size_t>(due), line.buffered);
        line.buffered -= static_cast<std::size_t>(due);
    }
    EXPECT_NEAR(static_cast<double>(line.buffered), 3, 1);
}

TEST(StallWatch, ReportsAfterFiveSecondsThenEveryThirtyAndTheEnd) {
    StallWatch watch;
    std::vector<std::string> reports;
    for (std::uint64_t second = 1; second < 100; ++second) {
        const bool paused = second > 70;
        if (const auto report = watch.look({10, 9}, !paused, second * 1000))
            reports.push_back(std::string(report->what) + ' ' + std::to_string(report->forMs / 1000));
    }
    EXPECT_EQ(reports, (std::vector<std::string>{"STALLED 5", "STALLED 35", "STALLED 65", "resumed 70"}));
}

TEST(ResultPause, LastsWhileSomebodyTypesAndNoLongerThanAMinuteWithoutAKey) {
    struct Moment {
        std::uint64_t seconds;
        bool lineOpen;
        const char* line;
        bool isOver;
    };
    const auto play = [](std::initializer_list<Moment> moments) {
        ResultPause pause;
        for (const Moment& now : moments)
            EXPECT_EQ(pause.isOver(now.lineOpen, now.line, 3000, 1000 * now.seconds), now.isOver)
                << now.seconds;
    };
    play({{100, false, "", false}, {102, false, "", false}, {103, false, "", true}});
    play({{100, true, "g", false},
          {150, true, "gg", false},
          {209, true, "gg", false},
          {210, true, "gg", true}});
    play(
        {{100, true, "gg", false}, {150, false, "", false}, {152, false, "", false}, {153, false, "", true}});
}

}  // namespace
}  // namespace vh::client
