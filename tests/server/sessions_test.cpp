#include "server/rooms/transfers.h"
#include "tests/support/data_set.h"
#include "tests/support/server/player.h"
#include "tests/support/server/rig.h"

#include <gtest/gtest.h>
#include <thread>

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

    Player& arrive(const std::string& name, const std::filesystem::path& installation = demoInstallation()) {
        Player& player = players.emplace_back(installation, rig.folder.path / name);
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

TEST_F(Sessions, AHostWhomABusyServerKeepsWaitingStartsWithHisModsOnceItHasRoom) {
    Player& other = arrive("other");
    other.session.createGame({.name = "Other", .map = "plainfield", .seats = 2});
    runUntil([&] { return other.session.room().mapReady; });
    const std::uint64_t full = packageMemory(rig.house->rooms, rig.house->uploads, rig.house->peers).used();
    const std::uint64_t usual = std::exchange(rig.options.limits.mapMemory, full);
    Player& host = arrive("host");
    host.session.mods.setGameModPacks({"Thicker Hulls"});
    host.session.createGame({.name = "Test", .map = "plainfield", .options = {.gameMods = 1}, .seats = 2});
    runUntil([&, end = rig.now + 20s] { return rig.now >= end; });
    EXPECT_EQ(host.session.mods.status, "GAME MODS: server game mod memory budget reached (TRYING AGAIN)");
    rig.options.limits.mapMemory = usual;
    runUntil([&] { return host.session.room().mapReady; });
    host.session.lobby.setSlot(1, {net::SeatKind::Ai, 1, 2, 2, 1, net::AiLevel::Hard, ""});
    host.session.lobby.startGame();
    runUntil([&] { return host.tick > 0; });
    EXPECT_NE(host.matchHash, demoData()->hash);
}

TEST_F(Sessions, AHostWhoseModsAreTooLargeForTheServerReadsSoAndMayChooseOthers) {
    const std::uint64_t usual = std::exchange(rig.options.limits.mapMemory, 1);
    Player& host = arrive("host");
    host.session.mods.setGameModPacks({"Thicker Hulls"});
    host.session.createGame({.name = "Test", .map = "plainfield", .options = {.gameMods = 1}, .seats = 2});
    const char* const refusal = "GAME MODS: game mod too large for this server (0 MiB at most)";
    runUntil([&] { return host.session.mods.status == refusal; });
    rig.options.limits.mapMemory = usual;
    runUntil([&, end = rig.now + 20s] { return rig.now >= end; });
    EXPECT_EQ(host.session.mods.status, refusal) << "offering them again would be no use";
    host.session.mods.setGameModPacks({});
    runUntil([&] { return host.session.room().mapReady; });
}

// Three people with different game mods, who come, go and change their minds at any moment. They look away
// now and then, so that messages cross and transfers stop half-way.
struct RestlessRoom : Sessions {
    std::vector<Player*> people;

    RestlessRoom() {
        const std::vector<std::string> packs[] = {{"Hulls", "Aliens"}, {"Hulls"}, {}};
        for (const std::vector<std::string>& installed : packs) {
            const std::string name = "player" + std::to_string(people.size());
            const auto folder = rig.folder.path / (name + " data");
            std::filesystem::create_directories(folder / "mods/game");
            for (const auto& part : std::filesystem::directory_iterator(demoInstallation()))
                if (part.path().filename() != "mods")
                    std::filesystem::create_symlink(part.path(), folder / part.path().filename());
            for (const std::string& pack : installed)
                rig.folder.write(name + " data/mods/game/" + pack + "/units/" + pack + ".fbi",
                                 "[UNITINFO] { UnitName=" + pack + "; }");
            people.push_back(&arrive(name, folder));
        }
    }

    Room* room() { return rig.house->rooms.all.empty() ? nullptr : &rig.house->rooms.all.begin()->second; }

    void pass(int steps) {
        for (; steps > 0; --steps) {
            rig.pass(20ms);
            for (Player* const person : people)
                if (random() % 3 != 0) person->step(nowMs());
        }
    }

    void enter(net::MpClient& session) {
        if (session.state() != State::Lobby || session.lobby.joinPending) return;
        if (room()) return session.lobby.joinGame(room()->id, "");
        session.createGame({.name = "Test",
                            .map = "plainfield",
                            .options = {.gameMods = static_cast<U8>(random() % 2)},
                            .seats = 4});
    }

    const char* act(net::MpClient& session) {
        if (session.state() != State::InRoom) return enter(session), "enters";
        if (random() % 4 == 0) return session.leaveGame(), "leaves";
        if (!session.lobby.isHost()) return "waits";
        net::GameOptions rules = session.room().options;
        switch (random() % 6) {
            case 0:
            case 1:
                rules.gameMods ^= 1;
                return session.lobby.setGameOptions(rules), rules.gameMods ? "wants mods" : "wants no mods";
            case 2:
                return session.mods.setGameModPacks({"Hulls"}), "picks Hulls";
            case 3:
                return session.mods.setGameModPacks({"Aliens"}), "picks Aliens";
            case 4:
                return session.map.setRoomMap("tollgate", 4, false, net::fixedStarts), "picks tollgate";
            default:
                return session.map.setRoomMap("plainfield", 4, false, net::fixedStarts), "picks plainfield";
        }
    }

    // Whether all come together in the end, and their host can start.
    bool startsInTheEnd() {
        for (int step = 0; step < 3000; ++step) {
            for (Player* const person : people) {
                enter(person->session);
                if (room() && person->session.room().gameId > room()->id) person->session.leaveGame();
                if (person->session.lobby.isHost() && person->session.room().mapReady &&
                    std::ranges::all_of(people, [&](Player* one) {
                        return one->session.state() == State::InRoom &&
                               one->session.room().slots[one->session.room().mySeat].ready;
                    }))
                    person->session.lobby.startGame();
            }
            rig.holdsJobs = true;
            rig.pass(1ms);
            const bool starts = room() && room()->hasStarted();
            rig.holdsJobs = false;
            if (starts) return true;
            pass(1);
        }
        return false;
    }
};

TEST_F(RestlessRoom, CanStartInTheEndWhateverItsPeopleHaveDone) {
    // Each of these has found a room that could never start.
    for (const unsigned seed : {1, 5, 79, 82, 1010, 1018, 1034, 1081}) {
        random.seed(seed);
        std::string deeds;
        for (int i = 0; i < 20; ++i) {
            const std::size_t index = random() % people.size();
            net::MpClient& session = people[index]->session;
            deeds += std::to_string(index) + " " + act(session) + ", ";
            // Another map is made ready in real time, which must not decide what happens.
            for (; session.map.isPacking(); std::this_thread::yield()) session.poll(nowMs());
            pass(static_cast<int>(random() % 30));
        }
        EXPECT_TRUE(startsInTheEnd()) << "seed " << seed << ": " << deeds;
        for (Player* const person : people) person->session.leaveGame();
        pass(100);
    }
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
