#include "data/archives/installation.h"
#include "net/replays/replay_writer.h"
#include "platform/quit.h"
#include "platform/wall_clock.h"
#include "tests/soak/children.h"
#include "tests/soak/fixture.h"
#include "tests/support/data_set.h"
#include "tests/support/server/player.h"

#include <cstdio>
#include <utility>

namespace vh::soak {

namespace {

using State = net::SessionState;

struct Client {
    const ChildPlan& plan;
    test::Player player{test::demoInstallation(), plan.home / "cache"};
    net::MpClient& session = player.session;
    net::ReplayWriter recorder = {};
    std::mt19937 random{plan.seed};
    std::uint32_t orderedAt = 0;  // a tick

    void findGame() {
        if (!session.lobby.createText.empty()) throw std::runtime_error(session.lobby.createText);
        if (plan.role == "host")
            return session.createGame(
                {.name = "soak", .map = plan.map, .options = plan.rules, .seats = seatsAtTable});
        for (const net::GameInfo& game : std::exchange(session.lobby.gameList, {})) {
            if (game.map != plan.map) continue;
            if (plan.role == "guest") session.lobby.joinGame(game.id, "");
            else if (game.running) session.lobby.spectate(game.id, "");
        }
        session.lobby.listGames();
    }

    void hostRoom() {
        // Requests pile up unread while the match is being built, and nine starts at once are a flood.
        if (session.lobby.startSent) return;
        const auto& seats = session.room().slots;
        if (seats[3].kind != net::SeatKind::Ai)
            session.lobby.setSlot(3, {net::SeatKind::Ai, 1, 3, 3, 1, net::AiLevel::Normal, ""});
        else if (seats[0].ready && seats[1].ready && seats[2].ready) session.lobby.startGame();
    }

    void play() {
        if (!recorder.isOpen())
            recorder.open(plan.home / "replays", net::clientReplayHeader(session, player.matchHash),
                          session.room().gameId, 1);
        recorder.append(session.game.recording);
        recorder.flush();
        // A game that stands still takes no orders, and the server queues only so many.
        const bool hasMoved = std::exchange(orderedAt, player.tick) != player.tick;
        if (plan.role != "watcher" && hasMoved) player.giveOrder(random);
        std::printf("game %u tick %u\n", session.room().gameId, player.tick);
        if (session.game.desynced) std::puts("desynced");
        if (!session.game.droppedInputs.empty()) std::puts("input dropped");
    }

    // A sign-in may be refused while many arrive at once, so it is simply tried again.
    void connect(std::uint64_t now) {
        if (!session.error().empty()) std::printf("closed: %s\n", session.error().c_str());
        if (player.world) {
            if (session.canReconnect()) session.reconnect(session.redial().get(), now);
            return;
        }
        session.signIn.setLogin(plan.account, Secret(password));
        session.connect("tls://127.0.0.1", plan.port, plan.account, now);
    }

    void decide(std::uint64_t now) {
        if (!session.line.isOpen()) connect(now);
        else if (session.state() == State::Lobby && !player.world) findGame();
        else if (session.state() == State::InRoom && plan.role == "host") hostRoom();
        else if (session.state() == State::Playing) play();
    }
};

}  // namespace

void runClient(const ChildPlan& plan) {
    std::filesystem::create_directories(plan.home / "replays");
    hpi::setUserMapRoot(plan.home / "cache");
    SteadyClock clock;
    Client client{plan};
    for (std::uint64_t nextDecision = 0; !platform::quitRequested();
         clock.sleep(std::chrono::milliseconds(20))) {
        client.player.step(clock.ms());
        if (clock.ms() < nextDecision) continue;
        client.decide(clock.ms());
        nextDecision = clock.ms() + 250;
    }
    client.session.leaveRunningGame();
    client.recorder.append(client.session.game.recording);
    client.recorder.finish();
}

}  // namespace vh::soak
