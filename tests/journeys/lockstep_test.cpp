#include "client/flow/match_data.h"
#include "client/flow/net_match.h"
#include "client/flow/replay_player.h"
#include "client/flow/voice_chat.h"
#include "client/game/game_view.h"
#include "client/game/roads.h"
#include "data/archives/installation.h"
#include "media/voice/voice_engine.h"
#include "net/replays/replay_file.h"
#include "sim/navigator/navigator.h"
#include "tests/support/data_set.h"
#include "tests/support/server/player.h"
#include "tests/support/server/rig.h"
#include "tests/support/ui/surface.h"
#include "ui/settings/settings_store.h"

#include <gtest/gtest.h>
#include <thread>

namespace vh::client {
namespace {

using namespace std::chrono_literals;
using test::demoInstallation;

// A whole view as the guest of a player without a window, on a server whose time is made up.
struct Lockstep : testing::Test {
    test::Rig rig;
    test::Surface surface{640, 480};
    SettingsStore settings{rig.folder.path / "guest" / "settings.ini"};
    test::Player host{demoInstallation(), rig.folder.path / "host"};
    net::MpClient session;
    VoiceEngine voice{surface.clock};
    std::unique_ptr<GameView> view;
    net::GameOptions options;

    void frame(float dt) {
        present(*view);
        prepare(*view, surface.gpu.outputSize());
        advance(*view, dt);
        pumpVoice(*view);
    }

    template <class Done>
    void runUntil(Done done) {
        for (int step = 0; !done(); ++step) {
            if (step == 5000)
                throw std::runtime_error("it never comes to that: " + view->messages.failureText);
            rig.pass(20ms);
            surface.clock.advance(20ms);
            host.step(surface.clock.ms());
            frame(0.02f);
            // Made-up time must not run away from the simulation's thread.
            while (view->driver.waitingJobs() > 0) std::this_thread::yield();
        }
    }

    void SetUp() override {
        SDL_setenv("SDL_AUDIODRIVER", "dummy", 0);
        std::filesystem::create_directories(settings.replayDir());
        session.folders = host.session.folders;
        session.line.dataHash = host.session.line.dataHash;
        std::string error;
        rig.house->listener.socket = platform::listenOn(0, error, platform::Reach::ThisMachine);
        const std::uint16_t port = rig.house->listener.socket.localPort();
        host.session.connect("127.0.0.1", port, "host", surface.clock.ms());
        session.connect("127.0.0.1", port, "guest", surface.clock.ms());
        view = std::make_unique<GameView>(Lent{surface.gpu, settings, surface.clock, &session, &voice},
                                          ViewSource{hpi::mountRetailRoot(demoInstallation(), {}, {}),
                                                     "maps/alderbrook.tnt", demoInstallation()});

        const auto arrived = [](const net::MpClient& one) { return one.state() == net::SessionState::Lobby; };
        runUntil([&] { return arrived(host.session) && arrived(session); });
        host.session.createGame({.name = "Test", .map = "plainfield", .options = options, .seats = 3});
        runUntil([&] { return host.session.room().mapReady; });
        host.session.lobby.setSlot(2, {net::SeatKind::Ai, 1, 2, 2, 1, net::AiLevel::Hard, ""});
        session.lobby.joinGame(host.session.room().gameId, "");
        runUntil([&] { return session.room().mySeat == 1 && session.room().mapReady; });
        net::SlotInfo seat = session.room().slots[1];
        seat.ready = 1;
        session.lobby.setSlot(1, seat);
        runUntil([&] { return host.session.room().slots[1].ready && host.session.room().mapReady; });
        host.session.lobby.startGame();
    }

    // The host has gone by the time that the view hears of the start.
    void leaveAsHostBeforeTheViewLooks() {
        while (!host.session.line.isInGame()) {
            rig.pass(20ms);
            surface.clock.advance(20ms);
            host.session.poll(surface.clock.ms());
        }
        host.session.leaveRunningGame();
        rig.pass(20ms);
    }

    std::int32_t commander() const {
        for (const UnitR* const unit : view->snapshots.frame().liveUnits)
            if (unit->owner == 1) return unit->id;
        return 0;
    }

    void playTo(std::uint32_t tick) {
        runUntil([&] { return view->snapshots.frame().tick >= tick; });
    }

    void dropLine(const char* error) {
        const Lifeline& lifeline = view->net->lifeline;
        session.line.conn.error = error;
        runUntil([&] { return lifeline.resuming(); });
        // The call is made on a thread, for which made-up time waits.
        for (; lifeline.resuming() && session.state() == net::SessionState::Closed; std::this_thread::yield())
            frame(0);
    }

    net::ReplayFile recording() const {
        net::ReplayFile replay;
        for (const auto& file : std::filesystem::directory_iterator(settings.replayDir()))
            if (file.path().extension() == ".vhrep") net::loadReplayFile(file.path(), replay);
        return replay;
    }
};

TEST_F(Lockstep, AGuestOnTheLanBelievesThatTheHostHasGoneOnlyWhenNobodyAnswers) {
    view->net->lifeline.lanGuest = true;
    playTo(60);
    dropLine("recv failed: connection reset by peer");
    playTo(180);
    EXPECT_EQ(view->messages.failureText, "");

    rig.house->listener.socket = {};
    dropLine("peer closed");
    runUntil([&] { return !view->messages.failureText.empty(); });  // What has arrived is still played.
    EXPECT_EQ(view->messages.failureText, "the host closed the game");
}

TEST_F(Lockstep, AGameBeginsWithTheSeatsOfItsStartAlsoWhenOneIsLeftAtOnce) {
    leaveAsHostBeforeTheViewLooks();
    playTo(60);
    EXPECT_EQ(view->messages.failureText, "");
    EXPECT_FALSE(rig.logged("DESYNCED") || rig.logged("SUSPECT"));
}

TEST_F(Lockstep, AViewPlaysThroughADroppedLineAndItsRecordingPlaysTheSame) {
    playTo(300);
    dropLine("cut");
    playTo(500);
    const std::int32_t walker = commander();
    view->outbox.pendingCommands.push_back({.player = 1, .unit = walker, .x = 500, .z = 500});
    const float startX = view->snapshots.frame().unit(walker)->point().x;
    playTo(1000);

    EXPECT_NE(view->snapshots.frame().unit(walker)->point().x, startX);
    EXPECT_EQ(view->messages.failureText, "");
    EXPECT_FALSE(rig.logged("DESYNCED") || rig.logged("SUSPECT"));

    view.reset();
    net::ReplayFile replay = recording();
    ASSERT_GE(replay.bundles.size(), 1000U) << replay.error;
    ASSERT_FALSE(replay.checks.empty());
    MatchData data = mountForReplay(replay, demoInstallation(), settings.value);
    view = std::make_unique<GameView>(Lent{surface.gpu, settings, surface.clock},
                                      ViewSource{std::move(data.vfs), data.mapPath, demoInstallation()});
    startReplay(*view, std::move(replay));
    view->replay->changeSpeed(20);
    runUntil([&] { return view->replay->tick() == view->replay->length(); });
    EXPECT_FALSE(view->replay->diverged());
}

TEST_F(Lockstep, APauseShowsWhatHasBeenOrderedAndNotWhatTheLineHasLost) {
    playTo(60);
    const auto pause = [&](bool on) {
        host.session.lobby.setPause(on);
        runUntil([&] { return session.game.paused == on; });
    };
    const std::int32_t walker = commander();
    const auto order = [&](float x) {
        view->outbox.pendingCommands.push_back(
            {.player = 1, .unit = walker, .x = x, .z = 500, .flags = net::queueAppend});
    };
    const auto showsOrders = [&](std::size_t count) {
        runUntil([&] { return view->snapshots.frame().unit(walker)->orders.size() == count; });
    };
    pause(true);
    order(500);
    showsOrders(1);
    order(600);
    showsOrders(2);
    dropLine("cut");
    showsOrders(0);
    order(700);
    showsOrders(1);
    const std::uint32_t tick = view->snapshots.frame().tick;

    pause(false);
    playTo(tick + 40);
    const std::vector<RenderOrder>& orders = view->snapshots.frame().unit(walker)->orders;
    ASSERT_FALSE(orders.empty());
    EXPECT_NEAR(sim::Fixed::fromRaw(orders.back().requestX).toFloat(), 700, 16);
    EXPECT_FALSE(rig.logged("DESYNCED") || rig.logged("SUSPECT"));
}

TEST_F(Lockstep, WhoInheritsTheHostsPowersIsToldOnce) {
    playTo(30);
    const auto timesTold = [&] {
        return std::ranges::count_if(view->messages.chatLines, [](const GameChat& line) {
            return line.text == "You are the host now: you can pause the game";  // The speed is locked.
        });
    };
    EXPECT_EQ(timesTold(), 0);
    // Without him the match would end with the line of its last player.
    rig.guest("Watcher").say(net::Msg::Spectate, session.room().gameId, "");
    host.session.leaveRunningGame();
    playTo(90);
    EXPECT_EQ(timesTold(), 1);
    dropLine("cut");
    playTo(150);
    EXPECT_TRUE(session.lobby.isHost());
    EXPECT_EQ(timesTold(), 1);
}

struct NavigatedLockstep : Lockstep {
    NavigatedLockstep() { options.pathfindingMode = static_cast<std::uint8_t>(sim::PathfindingMode::Rirozo); }
};

TEST_F(NavigatedLockstep, SelectionOrdersOfBothPlayersReachTheNavigatorOnEveryPeer) {
    playTo(60);
    std::mt19937 random(1);
    host.giveOrder(random);
    const std::int32_t walker = commander();
    const WorldPoint start = view->snapshots.frame().unit(walker)->point();
    const WorldPoint goal{start.x + (start.x < 512 ? 250.0f : -250.0f), start.z};
    const auto order = std::make_shared<net::SelectionOrder>();
    order->number = 1;
    order->templateCommand.x = goal.x;
    order->templateCommand.z = goal.z;
    order->shape = net::OrderShape::Formation;
    order->members.push_back(walker);
    view->outbox.pendingCommands.push_back({.type = net::Cmd::Selection, .player = 1, .order = order});
    playTo(120);
    for (const sim::Unit& unit : host.world->roster.units)
        if (unit.owner < 2) {
            ASSERT_FALSE(unit.orders.empty()) << unit.owner;
            EXPECT_LT(unit.orders.front().convoyId, -1) << "it is no selection order";
            EXPECT_TRUE(sim::nav::isUnderWay(*host.world, unit.id));
        }
    EXPECT_NEAR(view->snapshots.frame().unit(walker)->destX, goal.x, 16);

    playTo(700);
    EXPECT_NEAR(view->snapshots.frame().unit(walker)->point().x, goal.x, 32);
    EXPECT_FALSE(rig.logged("DESYNCED") || rig.logged("SUSPECT"));
}

TEST_F(Lockstep, AViewHearsTheHostAndTalksToThoseItHasChosen) {
    settings.value.voiceEnabled = true;
    net::SessionVoice& hostVoice = host.session.voice;
    hostVoice.setVoiceListen(true);
    playTo(30);

    view->viewer.diplomacy.voiceVolumes[0] = 40;
    hostVoice.sendVoice(0, 1 << 1, net::voice_flag::first, voice::Encoder().encode({}));
    runUntil([&] { return !voice.speaking().empty(); });
    EXPECT_EQ(voice.speaking().front().slot, 0);
    EXPECT_EQ(voice.playerVolume(0), 40);

    SDL_Event press{};
    press.type = SDL_KEYDOWN;
    press.key.keysym.sym = SDLK_SPACE;
    EXPECT_FALSE(view->voice->key(press, true)) << "a text field keeps its blanks";
    // The microphone runs on the real clock.
    const auto talkTo = [&](std::uint16_t targets) {
        view->viewer.diplomacy.voiceTargets = targets;
        ASSERT_TRUE(view->voice->key(press, false));
        for (const auto before = voice.stats().framesSent; voice.stats().framesSent == before;) {
            ASSERT_NE(voice.micState(), VoiceEngine::Device::Unavailable);
            std::this_thread::sleep_for(5ms);
            view->voice->pump(true);
        }
        draw(*view);
        surface.show("voice");
        playTo(view->snapshots.frame().tick + 15);
        EXPECT_FALSE(voice.transmitting()) << "the key is not really down";
    };
    talkTo(1 << 1);
    EXPECT_TRUE(hostVoice.voiceQueue.empty());
    talkTo(1 << 0);
    ASSERT_GE(hostVoice.voiceQueue.size(), 2U);
    EXPECT_TRUE(hostVoice.voiceQueue.back().flags & net::voice_flag::end);

    view.reset();
    EXPECT_EQ(voice.micState(), VoiceEngine::Device::Closed);
}

}  // namespace
}  // namespace vh::client
