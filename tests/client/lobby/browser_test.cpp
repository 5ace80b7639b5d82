#include "tests/client/lobby/club.h"

namespace vh::test {
namespace {

using namespace std::chrono_literals;
using As = client::Entrance::As;
using Browser = Club;

TEST_F(Browser, ASecondClickDoesNotFallIntoTheRoom) {
    host();
    Visitor& me = arrive("Me");
    click(me, 100, 150);
    ASSERT_TRUE(me.state.links.inRoom());
    pass(100ms);
    me.press(100, 353);
    settle();
    EXPECT_FALSE(me.room().slots[1].ready);
    EXPECT_TRUE(rig.logged("lobby: press dropped"));
    click(me, 100, 353);
    EXPECT_TRUE(me.room().slots[1].ready);
}

TEST_F(Browser, AWrongPasswordCanBeMendedInTheWindow) {
    host("sesame");
    Visitor& me = arrive("Me");
    click(me, 100, 150);
    const auto enter = [&](const SDL_Event& edit) {
        me.lobby.input(edit);
        me.lobby.input(keyDown(SDLK_RETURN));
        me.draw();
        settle();
        me.draw();
    };
    enter(typed("sesame!"));
    EXPECT_TRUE(me.state.window.form.message.starts_with("CANNOT JOIN: ")) << me.state.window.form.message;
    EXPECT_EQ(me.state.entrance.statusLine(), "");
    me.picture("password");

    enter(keyDown(SDLK_BACKSPACE));
    ASSERT_TRUE(me.state.links.inRoom());
    EXPECT_EQ(me.state.entrance.roomPassword().view(), "sesame");
    EXPECT_TRUE(me.state.window.form.password.empty());
    me.state.roomLeave();
    settle();
    EXPECT_TRUE(me.state.entrance.roomPassword().empty());
    EXPECT_FALSE(me.requests.leave);
    EXPECT_FALSE(rig.logged("sesame"));
}

TEST_F(Browser, CreateMakesALockedGameThatOthersSee) {
    Visitor &me = arrive("Zo\xC3\xAB"), &other = arrive("Other");
    click(me, 850, 87);
    EXPECT_EQ(me.state.window.form.gameName, "Zo's Game");
    for (const char* letter : {"D", "en"}) me.lobby.input(typed(letter));
    me.lobby.input(keyDown(SDLK_TAB));
    me.lobby.input(typed("pw"));
    me.picture("create");
    me.lobby.input(keyDown(SDLK_RETURN));
    pass(1001ms);
    pass(1001ms);
    ASSERT_EQ(other.session.lobby.gameList.size(), 1U);
    EXPECT_EQ(other.session.lobby.gameList[0].name, "Den");
    EXPECT_TRUE(other.session.lobby.gameList[0].locked);
}

TEST_F(Browser, LongListsScrollAndLeaveBackFree) {
    Visitor& me = arrive("Me");
    for (std::uint32_t id = 1; id <= 16; ++id)
        me.session.lobby.gameList.push_back({id, "WWWWWMMMMM's long game number " + std::to_string(id),
                                             "broadlevels", 10, 10, id % 3 == 0, id % 2 == 0, 0,
                                             id % 9 != 0});
    me.picture("browser");
    me.clock.advance(300ms);
    me.lobby.input(mouseMove(100, 150));
    me.lobby.input(wheel(-20));
    me.draw();
    me.press(880, 515);
    EXPECT_TRUE(me.requests.leave);
    me.press(100, 455);
    EXPECT_EQ(me.state.window.form.gameId, 16U);
}

TEST_F(Browser, ARequestWithoutAnAnswerIsGivenUpAfterTenSeconds) {
    Visitor& me = arrive("Me");
    client::Entrance& entrance = me.state.entrance;
    EXPECT_TRUE(entrance.join(7, {}, As::Player));
    me.state.step(me.clock.ms() + 10000);
    EXPECT_FALSE(entrance.join(8, {}, As::Player));
    me.state.step(me.clock.ms() + 10001);
    EXPECT_EQ(entrance.statusLine(), "NO ANSWER FROM THE SERVER");
    EXPECT_TRUE(entrance.join(8, {}, As::Player));
}

TEST_F(Browser, OnTheLanAGuestGoesStraightInAndAWatcherWaitsForTheStart) {
    Visitor &owner = arrive("Host"), &guest = arrive("Guest"), &watcher = arrive("Watcher");
    owner.state.hostLanGame(Secret("pw"));
    guest.state.joinLanGame(As::Player, Secret("pw"));
    watcher.state.joinLanGame(As::Watcher, Secret("pw"));
    settle();
    pass(1001ms);
    ASSERT_TRUE(guest.state.links.inRoom());
    EXPECT_TRUE(watcher.state.lanJoin->waitsForStart());

    click(owner, 380, 353);
    EXPECT_TRUE(owner.state.lanLeavePromptOpen);
    owner.picture("leave");
    click(owner, 100, 353);
    EXPECT_FALSE(owner.room().slots[0].ready) << "the prompt covers the room";
    click(owner, 560, 310);

    for (Visitor* player : {&owner, &guest}) click(*player, 100, 353);
    click(owner, 240, 353);
    pass(1001ms);
    EXPECT_TRUE(watcher.session.line.isInGame());
}

TEST_F(Browser, TheWindowsCloseButtonLeavesTheRoomAndAsksAHostWithGuests) {
    Visitor &owner = arrive("Host"), &guest = arrive("Guest");
    owner.state.hostLanGame({});
    guest.state.joinLanGame(As::Player, {});
    settle();
    pass(1001ms);
    owner.state.askToClose();
    EXPECT_TRUE(owner.state.lanLeavePromptOpen && !owner.requests.leave);
    guest.state.askToClose();
    EXPECT_TRUE(guest.requests.leave);
    settle();
    owner.state.askToClose();
    EXPECT_TRUE(owner.requests.leave);
}

TEST_F(Browser, AGuestOnTheLanReadsThatTheHostHasRemovedHim) {
    Visitor &owner = arrive("Host"), &guest = arrive("Guest");
    owner.state.hostLanGame({});
    guest.state.joinLanGame(As::Player, {});
    settle();
    pass(1001ms);
    owner.session.lobby.kick(1);
    settle();
    EXPECT_EQ(guest.state.farewell().reason, "the host removed you from the game");
}

TEST_F(Browser, AnEmptyLanServerIsGivenUpWithAReason) {
    Visitor& me = arrive("Me");
    me.state.joinLanGame(As::Player, {});
    settle();
    pass(5001ms);
    EXPECT_EQ(me.state.farewell().heading, "CANNOT JOIN");
    EXPECT_EQ(me.state.farewell().reason, "the host has not opened a game on this server yet");
    me.picture("closed");
    click(me, 480, 322);
    EXPECT_TRUE(me.requests.leave);
}

}  // namespace
}  // namespace vh::test
