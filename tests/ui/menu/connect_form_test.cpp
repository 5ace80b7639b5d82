#include "ui/menu/connect_form.h"

#include <gtest/gtest.h>

namespace vh::menu {
namespace {

using Role = ConnectForm::Role;
using To = Connection::Kind;
using Servers = std::vector<std::string>;

net::LanGame lanGame(std::uint64_t id, bool started = false) {
    net::LanGame game;
    game.serverId = id;
    game.address = "10.0.0." + std::to_string(id);
    game.port = 7000;
    game.started = started;
    return game;
}

TEST(ConnectForm, APasswordNeverPassesBetweenAnAccountAndTheLan) {
    ConnectForm form({}, "anna");
    form.showGames(std::vector{lanGame(1)});
    form.type("of the account");
    form.select(2);
    EXPECT_EQ(form.submit(Role::Player).value().password.view(), "");

    form.type("of the game");
    form.showGames(std::vector{lanGame(2), lanGame(1)});
    EXPECT_EQ(form.submit(Role::Player).value().address, "tcp://10.0.0.1:7000");
    EXPECT_EQ(form.password.view(), "of the game");

    form.select(0);
    EXPECT_FALSE(form.submit(Role::Player));
}

TEST(ConnectForm, APasswordForAGameThatFallsSilentWaitsForThatGame) {
    ConnectForm form({}, "anna");
    form.showGames(std::vector{lanGame(1), lanGame(2)});
    form.select(3);
    form.type("of the ");
    form.showGames(std::vector{lanGame(1)});
    form.type("game");
    EXPECT_FALSE(form.submit(Role::Player)) << "neither the default server nor a stranger's game";

    form.showGames(std::vector{lanGame(1), lanGame(2)});
    const Connection chosen = form.submit(Role::Player).value();
    EXPECT_EQ(chosen.address, "tcp://10.0.0.2:7000");
    EXPECT_EQ(chosen.password.view(), "of the game");
}

TEST(ConnectForm, EachRowLeadsToItsOwnKindOfGame) {
    const struct {
        int row;
        Role role;
        std::optional<To> kind;
        std::string_view address = {};
    } cases[] = {{0, Role::Player, To::SignIn, defaultServer()},
                 {0, Role::Spectator, {}},
                 {1, Role::Player, To::HostLan},
                 {2, Role::Player, To::JoinLan, "tcp://10.0.0.1:7000"},
                 {3, Role::Player, {}},
                 {3, Role::Spectator, To::WatchLan, "tcp://10.0.0.2:7000"},
                 {4, Role::Player, To::SignIn, "127.0.0.1"},
                 {5, Role::Player, To::SignIn, "saved.test"}};
    for (const auto& c : cases) {
        SCOPED_TRACE(c.row);
        ConnectForm form(Servers{"saved.test"}, "anna");
        form.showGames(std::vector{lanGame(1), lanGame(2, true)});
        form.select(c.row);
        form.password = Secret("password");
        const auto connection = form.submit(c.role);
        ASSERT_EQ(connection.has_value(), c.kind.has_value());
        if (!connection) continue;
        EXPECT_EQ(connection->kind, c.kind);
        EXPECT_EQ(connection->address, c.address);
    }
}

TEST(ConnectForm, SaysWhyNobodyCanConnect) {
    const struct {
        int row;
        std::string_view account, password, obstacle;
    } cases[] = {{0, "anna", "", "ENTER A PASSWORD"},
                 {0, "", "secret", "ENTER A NAME"},
                 {0, "anna", "secret", ""},
                 {1, "anna", "", ""},
                 {2, "anna", "", "THE GAME HAS STARTED"}};
    for (const auto& c : cases) {
        ConnectForm form({}, std::string(c.account));
        form.showGames(std::vector{lanGame(1, true)});
        form.select(c.row);
        form.password = Secret(c.password);
        EXPECT_EQ(form.obstacle(), c.obstacle) << c.row;
        EXPECT_EQ(form.ready(Role::Player), c.obstacle.empty());
    }
}

TEST(ConnectForm, TheSelectionStaysWithItsServerWhileOthersComeAndGo) {
    ConnectForm form(Servers{"a.test", "A.TEST", "b.test", "c.test"}, "");
    ASSERT_EQ(form.count(ServerRow::Kind::Saved), 3);
    form.select(99);
    form.showGames(std::vector{lanGame(1)});
    form.removeSaved(4);
    EXPECT_EQ(form.row().address, "c.test");
    form.removeSaved(form.selected());
    EXPECT_EQ(form.row().address, "b.test");
    form.removeSaved(form.selected());
    EXPECT_EQ(form.selected(), 0);
}

TEST(ConnectForm, ASecondTryGoesToTheServerOfTheFirst) {
    ConnectForm form({}, "");
    form.resume({To::SignIn, "tcp://[::1]:9", "anna"});
    form.type("right this time");
    const Connection again = form.submit(Role::Player).value();
    EXPECT_EQ(again.address, "tcp://[::1]:9");
    EXPECT_EQ(again.account, "anna");

    ConnectForm guest({}, "");
    guest.resume({To::JoinLan, "tcp://10.0.0.2:7000", "anna"});
    guest.type("of the game");
    for (const std::vector<net::LanGame>& heard : {std::vector<net::LanGame>(), {lanGame(1)}}) {
        guest.showGames(heard);
        guest.select(guest.selected());
        EXPECT_FALSE(guest.submit(Role::Player)) << "neither a server of his own nor a stranger's game";
    }
    guest.showGames(std::vector{lanGame(1), lanGame(2)});
    const Connection back = guest.submit(Role::Player).value();
    EXPECT_EQ(back.address, "tcp://10.0.0.2:7000");
    EXPECT_EQ(back.password.view(), "of the game");
    guest.select(1);
    guest.showGames(std::vector{lanGame(1), lanGame(2)});
    EXPECT_EQ(guest.selected(), 1);
}

TEST(ConnectForm, FieldsSayWhatTheyCannotHoldAndABadNameIsExplained) {
    ConnectForm form({}, "");
    form.type("an na/\xC3\xA9_0123456789");
    EXPECT_EQ(form.account, "anna_0123456789");
    form.stepFocus(-1);
    form.type("a b");
    EXPECT_EQ(form.leftOut, "A NAME CAN ONLY USE A TO Z, NUMBERS, AND _ - .") << "for who types fast";
    form.type(
        "\xC3\xB6"
        "c");
    EXPECT_EQ(form.leftOut, "A PASSWORD CAN ONLY USE A TO Z, NUMBERS, AND PLAIN SIGNS");
    form.erase();
    EXPECT_EQ(form.password.view(), "a b");
    EXPECT_EQ(form.leftOut, "");
    form.stepFocus(1);
    form.type("ab");
    EXPECT_EQ(form.account, "anna_0123456789a");
    EXPECT_EQ(form.leftOut, "A NAME CAN HAVE 16 CHARACTERS AT MOST");

    form.account = "x";
    EXPECT_FALSE(form.submit(Role::Player));
    EXPECT_NE(form.error, "");
    EXPECT_EQ(form.focus, ConnectForm::Field::Account);
}

}  // namespace
}  // namespace vh::menu
