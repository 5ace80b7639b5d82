#include "client/flow/auto_room.h"
#include "client/flow/loading.h"
#include "client/flow/match_result.h"
#include "client/flow/seating.h"
#include "net/session/mp_client.h"
#include "sim/world/world.h"
#include "tests/support/client/captured_match.h"
#include "tests/support/data_set.h"
#include "tests/support/ui/surface.h"

#include <gtest/gtest.h>

namespace vh::client {
namespace {

TEST(SkirmishPlan, SeatsThePlayerFirstAndNamesTeamsByAMembersSeat) {
    using enum SkirmishSetup::Controller;
    SkirmishSetup setup{.mapName = "Arena v1.2", .mapping = true, .difficulty = 12, .slots = {}};
    setup.slots = {{Computer, 1, 4, 1},
                   {Open, 0, 0, 1},
                   {Player, 0, 7, SkirmishSetup::noTeam, 2500, 50},
                   {Computer, 0, 2, 1},
                   {Computer, 1, 3, 0}};
    const RoomPlan plan = skirmishPlan(setup, 4, false);

    std::vector<std::array<int, 3>> seats;
    for (const net::SlotInfo& seat : plan.seats)
        seats.push_back({seat.kind == net::SeatKind::Human, seat.colour, seat.team});
    EXPECT_EQ(seats, (decltype(seats){{1, 7, 0}, {0, 4, 1}, {0, 2, 1}, {0, 3, 3}}));
    EXPECT_EQ(plan.seats[1].aiLevel, net::AiLevel::RetailHard);
    EXPECT_EQ(plan.room.map, "Arena v1.2");
    EXPECT_EQ(plan.room.options.startMetal, 25);
    EXPECT_EQ(plan.room.options.startEnergy, 1);
    EXPECT_EQ(plan.room.options.fog, 1);
}

// To the server, who says nothing while he loads is gone after half a minute.
TEST(Loading, AlsoALonePlayerSaysHowFarHeIs) {
    test::Surface surface;
    net::MpClient session;
    EXPECT_TRUE(loadScreenFor(session, surface.gpu, test::dataSet({}), surface.clock, "")->onProgress);
}

TEST(Seating, ChatBeginsAddressedToTheTeamAndTheResultListsWhoPlayed) {
    sim::MatchConfig config = test::matchOf(4);
    config.slots[1].active = false;
    config.slots[3].team = 2;
    test::CapturedMatch match("broadlevels", config);
    net::RoomView room;
    room.mySeat = 3;
    room.slots[0] = {.kind = net::SeatKind::Human, .team = 0, .name = "Ada"};
    room.slots[2] = {.kind = net::SeatKind::Ai, .colour = 13, .team = 2, .name = {}};
    room.slots[3] = {.kind = net::SeatKind::Human, .team = 2, .name = "Bo"};
    takeSeats(match.viewer, room, false);
    EXPECT_EQ(match.viewer.diplomacy.chatTargets, 0b1100);
    EXPECT_TRUE(match.viewer.voiceVolumeSlider(0));
    EXPECT_FALSE(match.viewer.voiceVolumeSlider(2));

    noteEvent({net::EventKind::AiTookOver, 0}, 5, match.viewer, match.messages);
    EXPECT_EQ(match.messages.notice, "Ada STOPPED RESPONDING: AN AI (NORMAL) TAKES OVER");

    const auto fateOfTheFirst = [&] { return std::string(match.viewer.seats.fateOf(0, match.frame())); };
    match.run(10);
    noteEvent({net::EventKind::Left, 0}, 9, match.viewer, match.messages);
    EXPECT_EQ(match.messages.notice, "Ada HAS LEFT THE GAME");
    EXPECT_EQ(match.messages.chatLines.back().text, "Ada HAS LEFT THE GAME");
    EXPECT_EQ(fateOfTheFirst(), " (LEFT)");
    EXPECT_EQ(resultStats(match.moment()).outcomeLine, "Your team plays on");

    match.wipeOut(0);
    match.world().roster.players[3].economy.metalProduced = 1e12;
    match.run(300);
    EXPECT_EQ(fateOfTheFirst(), " (OUT)");
    match.viewer.spectator = true;
    const ResultStats stats = resultStats(match.moment());
    ASSERT_EQ(stats.players.size(), 3U);
    EXPECT_EQ(stats.players[1].name, "AI 3");
    EXPECT_EQ(stats.players[1].colour, 3);
    EXPECT_EQ(stats.players[2].metalProduced, INT32_MAX);
    EXPECT_EQ(stats.headline, "Game Over") << "who only watched has not won";
    EXPECT_EQ(stats.outcomeLine, "Team 3 wins");
}

TEST(MatchResult, WhoLeavesReadsWhatBecomesOfHisTeam) {
    sim::MatchConfig config = test::matchOf(3);
    config.slots[1].team = 0;
    test::CapturedMatch match("broadlevels", config);
    match.run(10);
    match.wipeOut(0);
    match.run(300);
    constexpr bool onHisServer = true, elsewhere = false;
    const struct {
        const char* who;
        Departure departure;
        const char *headline, *line;
    } cases[] = {
        {"a fallen guest", {0, elsewhere}, "Game Over", "Your team plays on"},
        {"a guest who has won", {1, elsewhere}, "", ""},
        {"a guest who gives up", {-1, elsewhere}, "Game Over", "Your team plays on"},
        {"a fallen guest whose host leaves", {0, elsewhere, "gone"}, "Game Over", "gone"},
        {"a fallen host", {0, onHisServer}, "Game Over", "you closed the game"},
        {"a host who gives up", {-1, onHisServer}, "", ""},
    };
    for (const auto& c : cases) {
        const ResultStats stats = resultStats(match.moment(), c.departure);
        EXPECT_EQ(stats.headline, c.headline) << c.who;
        EXPECT_EQ(stats.outcomeLine, c.line) << c.who;
    }
    match.wipeOut(1);
    match.run(300);
    for (const auto& c : cases) EXPECT_EQ(resultStats(match.moment(), c.departure).headline, "") << c.who;
}

}  // namespace
}  // namespace vh::client
