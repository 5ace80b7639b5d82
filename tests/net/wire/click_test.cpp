#include "net/wire/click.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::net {
namespace {

Command order(Cmd type, std::int32_t unit, float x = 0) {
    Command command;
    command.type = type;
    command.player = 4;
    command.unit = unit;
    command.x = x;
    return command;
}

// "Move 3 5 7" for an order of those members, "(Build 2)" for a command that stayed as it was.
std::string summary(const std::vector<Command>& commands) {
    std::string text;
    for (const Command& command : commands) {
        if (!command.order) {
            text += "(" + std::to_string(int(command.type)) + " " + std::to_string(command.unit) + ")";
            continue;
        }
        EXPECT_TRUE(validOrder(*command.order));
        EXPECT_EQ(command.player, 4);
        text += "[" + std::to_string(int(command.order->templateCommand.type)) + "/" +
                std::to_string(int(command.order->shape)) + ":";
        for (const std::int32_t id : command.order->members) text += " " + std::to_string(id);
        text += "]";
    }
    return text;
}

TEST(ClickPacking, FoldsWhatSaysTheSame) {
    const ClickShape plain;
    const ClickShape formation{.formation = true, .x = 50, .z = 60};
    const ClickShape spread{.x = 50, .z = 60, .spread = true};
    struct Case {
        std::vector<Command> commands;
        ClickShape click;
        const char* packed;
    };
    const Case cases[] = {
        {{}, plain, ""},
        {{order(Cmd::Move, 7), order(Cmd::Move, 3), order(Cmd::Move, 5)}, plain, "[0/0: 3 5 7]"},
        {{order(Cmd::Move, 1, 8), order(Cmd::Move, 2, 9)}, plain, "[0/0: 1][0/0: 2]"},
        {{order(Cmd::Move, 1, 8), order(Cmd::Move, 2, 9)}, formation, "[0/1: 1 2]"},
        {{order(Cmd::Patrol, 1, 8), order(Cmd::Patrol, 2, 9)}, spread, "[3/2: 1 2]"},
        {{order(Cmd::Attack, 1), order(Cmd::Attack, 2)}, formation, "[1/0: 1 2]"},
        {{order(Cmd::Stop, 1), order(Cmd::Build, 2), order(Cmd::Stop, 3)}, plain, "[4/0: 1](6 2)[4/0: 3]"},
        {{order(Cmd::Stop, 1), order(Cmd::Stop, 1)}, plain, "[4/0: 1][4/0: 1]"},
        {{order(Cmd::Stop, -2)}, plain, "(4 -2)"},
    };
    for (const Case& c : cases) {
        std::uint32_t counter = 1;
        const auto packed = packClick(c.commands, c.click, counter);
        EXPECT_EQ(summary(packed), c.packed);
        EXPECT_EQ(counter,
                  1 + static_cast<std::uint32_t>(std::ranges::count(packed, Cmd::Selection, &Command::type)));
        if (!packed.empty() && packed[0].order && packed[0].order->shape != OrderShape::Exact) {
            EXPECT_EQ(packed[0].order->templateCommand.x, 50);
        }
    }
}

TEST(ClickPacking, LargeSelectionsTakeSeveralOrders) {
    std::vector<Command> commands;
    for (std::int32_t unit = 0; unit < 20000; ++unit) commands.push_back(order(Cmd::Move, unit));
    std::uint32_t counter = 9;
    const auto packed = packClick(commands, {}, counter);
    ASSERT_EQ(packed.size(), 2U);
    EXPECT_EQ(packed[0].order->members.size(), 16384U);
    EXPECT_EQ(packed[1].order->members.size(), 3616U);
    EXPECT_EQ(packed[1].order->number, 10U);
}

TEST(ClickPacking, NothingIsFoldedWithoutANumber) {
    for (const std::uint32_t start : {0U, 0x7fffffffU}) {
        std::uint32_t counter = start;
        EXPECT_EQ(summary(packClick({order(Cmd::Move, 1)}, {}, counter)), "(0 1)");
        EXPECT_EQ(counter, start);
    }
}

}  // namespace
}  // namespace vh::net
