/*
 * Runs a client session against a scripted server on the loopback and checks its state, its error
 * text and the messages it sends. A test gets going with `enterRoom` or `play`, lets the server
 * speak with `say`, and then looks for replies with `take`, which removes what it finds, so taking
 * twice proves two messages. Time stands still unless a test calls `wait` or moves `now`, so
 * limits can be tested to the millisecond.
 */
#include "tests/net/session/scripted_server.h"

namespace vh::net {
namespace {

using Session = ScriptedServer;
using enum SessionState;

TEST_F(Session, GoesFromHelloToTheEndOfAGame) {
    session.line.dataHash = 5;
    room.slots[1] = {SeatKind::Human, 0, 0, 0, 1, AiLevel::Normal, "Ann"};
    room.revision = 57;
    enterRoom();
    EXPECT_EQ(take(Msg::Hello), payloadOf(422U, "", U64{5}, "ann"));
    EXPECT_EQ(take(Msg::JoinGame), payloadOf(roomId, ""));
    session.lobby.setSlot(3, {SeatKind::Ai, 1, 2, 3, 1, AiLevel::Absurd, {}});
    // The new seat must show at once: Ann moves from slot 1 to slot 5 before the server publishes
    // the room again.
    seat(5);
    // Slot 3, kind 2 for Ai, the fields 1, 2, 3 and 1, level 4 for Absurd, then revision 57 as
    // four bytes, lowest first.
    EXPECT_EQ(take(Msg::SetSlot), (Bytes{3, 2, 1, 2, 3, 1, 4, 57, 0, 0, 0}));
    EXPECT_TRUE(session.room().slots[5].name == "Ann" && session.room().slots[1].kind == SeatKind::Open);

    startGame(5);
    EXPECT_EQ(session.state(), Starting);
    EXPECT_EQ(clientReplayHeader(session, 5).seed, 42U);
    // The repeated tick 1 must be dropped, so the recording ends with 3 ticks, not 4.
    for (const std::uint32_t tick : {0U, 1U, 1U, 2U}) sendTick(tick);
    Bundle bundle;
    EXPECT_TRUE(session.game.takeBundle(0, bundle) && !session.game.takeBundle(0, bundle));
    session.game.sendHash(0, 11, 12);
    // Progress carries whole milliseconds, so 37.5 arrives as 38.
    session.line.smoothedRttMs = 37.5;
    session.game.sendProgress(0);
    say(Msg::SeatEvent, payloadOf(U8{2}, U8{3}, 250U));
    say(Msg::SeatEvent, payloadOf(U8{10}, U8{2}, 0U));
    say(Msg::GameOver, payloadOf(3U, U8{255}));
    EXPECT_EQ(take(Msg::StateHash), payloadOf(0U, U64{11}));
    EXPECT_EQ(take(Msg::Progress), payloadOf(0U, 38U, 2U));
    EXPECT_EQ(session.game.recording.ticks, 3U);
    EXPECT_EQ(session.game.recording.checks.size(), 1U);
    EXPECT_EQ(session.game.seatProgress[2], 100);
    EXPECT_TRUE(session.game.gameOver && session.game.winningTeam == -1);
}

TEST_F(Session, SendsALargeOrderInPiecesThatJoin) {
    play();
    SelectionOrder order;
    order.number = 9;
    for (int i = 0; i < 5000; ++i) order.members.push_back(3 * i);
    session.game.sendOrder(order);
    settle();
    std::vector<std::int32_t> members;
    // Carried from one piece to the next, so that the pieces decode as one list. With at most 2048
    // members in each, 5000 need three pieces or more.
    std::int32_t previous = -1;
    while (const auto piece = take(Msg::OrderMembers)) {
        Reader reader(*piece);
        ASSERT_EQ(reader.u32(), 9U);
        const std::uint32_t count = reader.u32();
        ASSERT_TRUE(count <= 2048 && getMembers(reader, count, previous, members));
    }
    EXPECT_EQ(members, order.members);
    EXPECT_EQ(take(Msg::OrderCommit), payloadOf(9U, 5000U, orderDigest(members)));
}

TEST_F(Session, EndsWhenTheServerBreaksTheProtocol) {
    const std::pair<Frame, std::string> cases[] = {
        {{Msg::TickBundle, payloadOf(2U, 0U, 0U)}, "protocol error: the server left out tick 1"},
        {{Msg::TickBundle, payloadOf(1U, 0U, 1U, U8{1}, U8{10})},
         "protocol error: the server sent a malformed tick"},
    };
    for (const auto& [frame, error] : cases) {
        // The case before ended the session, so each one needs a new connection and game. Tick 0
        // is then in, and tick 1 is due.
        play();
        say(frame.type, frame.payload);
        EXPECT_EQ(session.error(), error);
        EXPECT_FALSE(session.canReconnect());
    }
    enterRoom();
    seat(12);
    EXPECT_EQ(session.error(), "protocol error: the server gave seat 12");
}

TEST_F(Session, EndsWhenTheServerFillsOurMemory) {
    play();
    session.game.mostBundleBytes = 1 << 20;
    Writer full;
    full.u32(1);
    full.u32(10000);
    for (int i = 0; i < 10000; ++i) full.cmd({});
    full.u32(0);
    Bundle played;
    say(Msg::TickBundle, full.payload);
    // Taking tick 1 out gives its memory back. So tick 2 fits alone, and tick 3, which arrives
    // while 2 is still unplayed, goes over the 1 MiB.
    EXPECT_TRUE(session.game.takeBundle(0, played) && session.game.takeBundle(1, played));
    for (std::uint32_t tick = 2; tick < 4; ++tick) {
        EXPECT_EQ(session.state(), Playing);
        setU32(full.payload, 0, tick);
        say(Msg::TickBundle, full.payload);
    }
    EXPECT_EQ(session.error(), "protocol error: the server sent more ticks than we can hold");

    // A start that waits for its map holds back the news of its game.
    connect();
    welcome();
    session.lobby.spectate(roomId, "");
    room.map = "never sent";
    startGame(watcherSeat);
    say(Msg::SeatEvent, payloadOf(U8{2}, U8{2}, 0U));
    EXPECT_EQ(session.lobby.stashedStart.size(), 2U);
    say(Msg::SeatEvent, Bytes(100000));
    EXPECT_EQ(session.error(), "protocol error: the server sent oversized news");
}

TEST_F(Session, TellsWhyTheServerClosed) {
    connect();
    hangUp();
    EXPECT_TRUE(session.error().ends_with("(this client speaks v422)"));

    play();
    // The server never reads this. Closing a socket with unread bytes can reset the line, and the
    // Bye must come through even so.
    session.lobby.chat("never read");
    session.poll(now);
    server.send(Msg::Bye, payloadOf("closing down"));
    server.send(Msg::Welcome, payloadOf(ownId, "Ann", U8{1}));
    server.flushWrite();
    hangUp();
    EXPECT_EQ(session.error(), "closing down");
    EXPECT_FALSE(session.canReconnect());
}

TEST_F(Session, TimesOutASilentServerButNotItsOwnStall) {
    enterRoom();
    // A jump of 60 seconds between two polls is the client's own stall, so the server gets its
    // full 15 seconds after it.
    EXPECT_TRUE(session.poll(now += 60000));
    wait(15000);
    EXPECT_TRUE(take(Msg::Ping) && take(Msg::Ping) && !take(Msg::Ping));
    EXPECT_EQ(session.state(), InRoom);
    wait(1);
    EXPECT_EQ(session.error(), "server timeout");

    enterRoom();
    seat(watcherSeat);
    wait(120000);
    EXPECT_EQ(session.state(), InRoom);

    connect();
    welcome();
    session.lobby.joinGame(roomId, "");
    wait(15000);
    settle();
    wait(1);
    EXPECT_EQ(session.error(), "server timeout") << "pings are no answer to a request";
}

TEST_F(Session, HearsNothingOfARoomThatItHasLeft) {
    play();
    say(Msg::Paused);
    say(Msg::Desync, payloadOf(900U, "state differs"));
    EXPECT_EQ(session.game.desyncText, "state differs (tick 900)");
    session.leaveGame();
    session.lobby.joinGame(roomId + 1, "");
    // These answers still concern the room that was left, so they must not count for the new
    // request. A seat is taken as its answer once the Pong below has come.
    seat(1);
    publishRoom();
    EXPECT_EQ(session.state(), Lobby);

    int endedRecordings = 0;
    // This must run before the old recording is cleared, whose single tick is the one that `play`
    // sent.
    session.game.onNewGame = [&] { endedRecordings += session.game.recording.ticks == 1; };
    say(Msg::Pong);
    seat(2);
    ++room.gameId;
    startGame(2);
    EXPECT_EQ(session.room().gameId, roomId + 1);
    EXPECT_TRUE(!session.game.paused && !session.game.desynced && session.game.bundles.empty());
    EXPECT_EQ(endedRecordings, 1);
}

TEST_F(Session, TakesItsSeatBackEvenIfTheLineDropsAgain) {
    play();
    say(Msg::Waiting, payloadOf(U8{1}, U8{1}, 12000U, U8{1}, 12000U));
    hangUp();
    EXPECT_EQ(session.reconnectWindowMs(now + 2000), 10000U);
    // The second round drops the line before any grant, so the 777 from the game's start and tick
    // 1 must be offered again.
    for (int attempt = 0; attempt < 2; ++attempt) {
        hangUp();
        ASSERT_TRUE(session.canReconnect());
        meet([&] { session.reconnect(session.redial().get(), now); });
        welcome();
        EXPECT_EQ(take(Msg::ResumeSeat), payloadOf(roomId, U64{777}, 1U));
    }
    // The grant replaces 777 with 888, and the next resume must offer that, with tick 2 as the
    // first one missing.
    say(Msg::ResumeGrant, payloadOf(U8{1}, U64{888}, 1U, 2U));
    sendTick(1);
    EXPECT_TRUE(session.state() == Playing && !session.resume.gameLost && session.game.recording.ticks == 2);

    hangUp();
    meet([&] { session.reconnect(session.redial().get(), now); });
    welcome();
    EXPECT_EQ(take(Msg::ResumeSeat), payloadOf(roomId, U64{888}, 2U));
    say(Msg::JoinResult, payloadOf(U8{0}, U8{0}, "too late"));
    EXPECT_EQ(session.error(), "too late");
    EXPECT_FALSE(session.canReconnect());
}

TEST_F(Session, BlamesTheLineForNoTickThatTheGameItselfHeldBack) {
    play();
    std::uint32_t tick = 1;
    say(Msg::Paused);
    sendTick(tick++);
    wait(5000);
    say(Msg::Resumed);
    sendTick(tick++);
    EXPECT_EQ(session.game.arrivalJitterMs, 0) << "a pause";

    // The first byte counts the absent seats: here one, seat 0, while ours is 1. The later message
    // counts none, which ends the wait.
    say(Msg::Waiting, payloadOf(U8{1}, U8{0}, 12000U, U8{0}, 30000U));
    wait(5000);
    say(Msg::Waiting, payloadOf(U8{0}, U8{0}, 30000U));
    sendTick(tick++);
    EXPECT_EQ(session.game.arrivalJitterMs, 0) << "another player's absence";

    hangUp();
    now += 5000;
    meet([&] { session.reconnect(session.redial().get(), now); });
    welcome();
    say(Msg::ResumeGrant, payloadOf(U8{1}, U64{888}, tick, tick));
    sendTick(tick++);
    EXPECT_EQ(session.game.arrivalJitterMs, 0) << "our own absence";

    // Nothing explains this gap, so it counts, but its 5000 ms raise the jitter to just 500.
    wait(5000);
    sendTick(tick++);
    EXPECT_EQ(session.game.arrivalJitterMs, 500) << "one long gap is an accident";
}

TEST_F(Session, TellsTheOthersWhenItLeavesBeforeTheFirstTick) {
    enterRoom();
    startGame();
    session.leaveRunningGame();
    settle();
    EXPECT_TRUE(take(Msg::LeaveGame));
}

TEST_F(Session, HoldsVoiceThatDelaysTheGameLongerEachTime) {
    enterRoom();
    const Bytes speech(40);
    const auto talkOverASlowLine = [&] {
        session.voice.sendVoice(65535, 6, voice_flag::toWatchers, speech);
        wait(1);
        wait(200);
        ASSERT_TRUE(take(Msg::Ping) && session.voice.voiceHeld());
        say(Msg::Pong);
    };
    const auto answerAtOnce = [&] {
        session.line.sendPing();
        while (session.line.oldestPing()) say(Msg::Pong);
        heard.clear();
    };
    answerAtOnce();
    for (const std::uint64_t holdMs : {5000, 10000}) {
        wait(300);
        talkOverASlowLine();
        const U8 opening = holdMs == 5000 ? 0 : voice_flag::first;
        EXPECT_EQ(take(Msg::VoiceUp),
                  payloadOf(U16{65535}, U16{6}, static_cast<U8>(voice_flag::toWatchers | opening), speech));
        // The number wraps: 65535 + 1 is 0 in 16 bits. This empty piece with the end flag closes
        // the speech that the hold cuts off.
        EXPECT_EQ(take(Msg::VoiceUp),
                  payloadOf(U16{0}, U16{6}, U8{voice_flag::toWatchers | voice_flag::end}, ""));
        session.voice.sendVoice(0, 6, 0, speech);
        wait(holdMs - 1);
        EXPECT_FALSE(take(Msg::VoiceUp));
        // Quick answers do not shorten the hold, which still has 1 ms to run.
        answerAtOnce();
        EXPECT_TRUE(session.voice.voiceHeld());
        wait(1);
        EXPECT_FALSE(session.voice.voiceHeld());
    }
}

TEST_F(Session, KeepsOnlyTheNewestVoiceAndChat) {
    enterRoom();
    session.voice.setVoiceListen(true);
    for (U16 i = 0; i < 1001; ++i) {
        // The last speech has 401 bytes, one too many, so 999 is the newest one kept. Chat has no
        // such odd line: of 0 to 1000, the oldest goes and 1 comes first.
        server.send(Msg::VoiceDown,
                    payloadOf(otherId, U8{0}, i, voice_flag::named, Bytes(i == 1000 ? 401 : 400), "Bob"));
        server.send(Msg::Chat, payloadOf("Bob", std::to_string(i)));
    }
    settle();
    EXPECT_EQ(take(Msg::VoiceListen), Bytes{1});
    ASSERT_EQ(session.voice.voiceQueue.size(), 512U);
    EXPECT_TRUE(session.voice.voiceQueue.back().seq == 999 && session.voice.voiceQueue.back().name == "Bob");
    EXPECT_EQ(session.lobby.chatLines.front().text, "1");
}

}  // namespace
}  // namespace vh::net
