#include "tests/support/data_set.h"
#include "tests/support/server/player.h"
#include "tests/support/server/rig.h"

#include <gtest/gtest.h>

namespace vh::srv {
namespace {

using namespace test;
using State = net::SessionState;

// Real sessions with Worlds of their own, against a server whose time is made up.
class Sessions : public testing::Test {
  protected:
    Rig rig;
    std::list<Player> players;
    std::mt19937 random{1};

    Sessions() {
        std::string error;
        rig.house->listener.socket = platform::listenOn(0, error, platform::Reach::ThisMachine);
    }

    U64 nowMs() const { return static_cast<U64>(wholeMillis(rig.now - Time())); }

    void runUntil(const std::function<bool()>& done) {
        for (int step = 0; !done(); ++step) {
            if (step == 5000) throw std::runtime_error("it does not come to that");
            rig.pass(20ms);
            for (Player& player : players) player.step(nowMs());
        }
    }

    Player& arrive(const std::string& name) {
        Player& player = players.emplace_back(demoInstallation(), rig.folder.path / name);
        player.session.connect("127.0.0.1", rig.house->listener.socket.localPort(), name, nowMs());
        runUntil([&] { return player.session.state() == State::Lobby; });
        return player;
    }

    // The host, a guest and an AI.
    Player& startGame(Player& host, const net::GameOptions& rules) {
        host.session.createGame({.name = "Test", .map = "plainfield", .options = rules, .seats = 3});
        runUntil([&] { return host.session.room().mapReady; });
        host.session.lobby.setSlot(2, {net::SeatKind::Ai, 1, 2, 2, 1, net::AiLevel::Hard, ""});
        Player& guest = arrive("guest");
        guest.session.lobby.joinGame(host.session.room().gameId, "");
        runUntil([&] { return host.session.room().slots[1].ready && host.session.room().mapReady; });
        host.session.lobby.startGame();
        runUntil([&] { return guest.tick > 0; });
        return guest;
    }

    void playUntil(U32 tick) {
        runUntil([&] {
            for (Player& player : players)
                if (player.session.state() == State::Playing && random() % 20 == 0) player.giveOrder(random);
            return std::ranges::all_of(players, [&](const Player& player) { return player.tick > tick; });
        });
    }
};

TEST_F(Sessions, PlayWithTheHostsModsThroughADropAndALateWatcher) {
    Player& host = arrive("host");
    host.session.mods.setGameModPacks({"Thicker Hulls"});
    Player& guest = startGame(host, {.gameMods = 1});
    EXPECT_NE(guest.matchHash, demoData()->hash);
    playUntil(200);

    guest.session.line.conn.error = "cut";
    runUntil([&] { return guest.session.canReconnect(); });
    ASSERT_TRUE(guest.session.reconnect(guest.session.redial().get(), nowMs()));
    Player& watcher = arrive("watcher");
    watcher.session.lobby.spectate(host.session.room().gameId, "");
    playUntil(600);

    EXPECT_FALSE(rig.logged("DESYNCED") || rig.logged("SUSPECT"));
    const TickLog& log = rig.house->rooms.all.at(1).game->log;
    for (const Player& player : players) {
        const Bytes& records = player.session.game.recording.records;
        EXPECT_TRUE(std::ranges::equal(records, ByteView(log.blocks()[0]).first(records.size())));
        EXPECT_EQ(player.world->stateHash(), host.world->stateHash());
    }
}

TEST_F(Sessions, AHostWhoSwitchesTheModsOnAndOffKeepsHisRoom) {
    Player& host = arrive("host");
    host.session.createGame({.name = "Test", .map = "plainfield", .seats = 2});
    runUntil([&] { return host.session.room().mapReady; });
    for (const U8 wanted : {1, 0, 1, 0, 1, 0, 1, 0}) {
        host.session.lobby.setGameOptions({.gameMods = wanted});
        runUntil([&, end = rig.now + 160ms] { return rig.now >= end; });
    }
    runUntil([&] { return host.session.room().mapReady || !host.session.line.isOpen(); });
    EXPECT_EQ(rig.dropReason(host.session.line.clientId), "");
}

TEST_F(Sessions, ANewHostBringsTheMapAgainWhenTheLastOneLeftAfterSwitchingTheMods) {
    Player& host = arrive("host");
    host.session.createGame({.name = "Test", .map = "plainfield", .options = {.gameMods = 1}, .seats = 2});
    runUntil([&] { return host.session.room().mapReady; });
    const net::RoomView& room = arrive("guest").session.room();
    players.back().session.lobby.joinGame(host.session.room().gameId, "");
    runUntil([&] { return room.slots[1].ready && room.mapReady; });
    host.session.lobby.setGameOptions({.gameMods = 0});
    runUntil([&] { return room.options.gameMods == 0; });
    host.session.leaveGame();
    runUntil([&] { return players.back().session.lobby.isHost() && room.mapReady; });
}

TEST_F(Sessions, ACheatIsNamedAndNobodyElse) {
    Player& host = arrive("host");
    Player& cheat = startGame(host, {});
    cheat.world->gameRand(100);
    playUntil(90);
    EXPECT_TRUE(cheat.session.game.desynced);
    EXPECT_FALSE(host.session.game.desynced);
}

}  // namespace
}  // namespace vh::srv
