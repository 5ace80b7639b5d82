#include "net/replays/replay_file.h"
#include "server/rooms/endings.h"
#include "sim/world/world.h"
#include "tests/support/server/rig.h"

#include <gtest/gtest.h>

namespace vh::srv {
namespace {

using namespace test;
using net::Msg;
using Events = std::vector<net::Event>;

constexpr net::Event secondSeatTakenOver = {net::EventKind::AiTookOver, 1};

net::Command commandOf(net::Cmd type, std::int32_t unit, std::int32_t param = 0) {
    net::Command command;
    command.type = type;
    command.unit = unit;
    command.param = param;
    command.player = 7;
    return command;
}

void sendCommands(Bot& bot, const std::vector<net::Command>& commands) {
    net::Writer message;
    message.u32(static_cast<U32>(commands.size()));
    for (const net::Command& command : commands) message.cmd(command);
    bot.sendRaw(Msg::Commands, message.payload);
}

std::vector<std::filesystem::path> replaysOf(const Rig& rig) {
    return {std::filesystem::directory_iterator(rig.options.replayDir), {}};
}

TEST(Ticks, KeepTheirPaceThroughPausesSpeedsAndStalls) {
    Rig rig;
    Bot& host = *rig.game(2, 0, {.speedUnlock = 1})[0];
    const auto ticksIn = [&](Millis time) {
        const std::size_t before = host.ticks.size();
        rig.pass(time);
        return host.ticks.size() - before;
    };
    EXPECT_EQ(ticksIn(10s), 300U);
    host.say(Msg::SetPause, true);
    EXPECT_EQ(ticksIn(3s), 0U);
    host.say(Msg::SetPause, false);
    host.say(Msg::SetGameOptions, net::GameOptions{.speed = 20});
    EXPECT_EQ(ticksIn(1s), 61U);
    EXPECT_EQ(host.last(Msg::GameSpeed), Bytes{20});
    rig.now += 1s;
    EXPECT_LE(ticksIn(0s), 2U);
}

TEST(Ticks, TakeCommandsByPlayerAndNoMoreThanTheirShare) {
    Rig rig;
    const auto players = rig.game(2);
    sendCommands(*players[1], std::vector(70, commandOf(net::Cmd::Stop, 2)));
    sendCommands(*players[0], {commandOf(net::Cmd::ApplyPowerCode, 0, 1), commandOf(net::Cmd::Stop, 1)});
    sendCommands(*players[1], std::vector(443, commandOf(net::Cmd::Stop, 2)));
    rig.pass(100ms);
    const std::vector<net::Command>& first = players[0]->ticks[1].commands;
    ASSERT_EQ(first.size(), 65U);
    EXPECT_EQ(std::pair(int{first[0].player}, first[0].unit), std::pair(0, 1));
    EXPECT_EQ(first[1].player, 1);
    EXPECT_EQ(players[0]->ticks[2].commands.size(), 6U);
    EXPECT_EQ(players[1]->last(Msg::InputDropped), payload(U32{443}, U32{0}));

    Bot& watcher = rig.watch(*players[0]);
    sendCommands(watcher, {});
    sendCommands(*players[1], {commandOf(net::Cmd::BenchmarkStage, 0)});
    rig.settle();
    EXPECT_EQ(rig.dropReason(watcher.id), "spectators cannot issue commands");
    EXPECT_EQ(rig.dropReason(players[1]->id), "invalid player commands");
}

TEST(Ticks, LeaveOutOrdersForUnitsThatTheirSenderNeverHad) {
    Rig rig;
    const auto players = rig.game(2, 0, {.pathfindingMode = net::PathfindingMode::Rirozo});
    Bot& guest = *players[1];  // Unit 1 is the host's, unit 2 his own.
    sendCommands(guest, {commandOf(net::Cmd::Stop, 1), commandOf(net::Cmd::Stop, 99999),
                         commandOf(net::Cmd::Stop, 2), commandOf(net::Cmd::Disco, 0)});
    const std::vector<std::int32_t> members = {1, 2, 3, 70000};
    for (const U32 number : {1, 2}) {
        net::Writer ids;
        std::int32_t previous = -1;
        ids.u32(number), net::putMembers(ids, members.data(), members.size(), previous);
        guest.say(Msg::OrderBegin, number, net::Command{.type = net::Cmd::Stop}, U8{0}, U32{4});
        guest.sendRaw(Msg::OrderMembers, ids.payload);
        guest.say(Msg::OrderCommit, number, U32{4}, net::orderDigest(members));
    }
    rig.pass(100ms);

    const std::vector<net::Command>& kept = players[0]->ticks.at(1).commands;
    ASSERT_EQ(kept.size(), 4U);
    EXPECT_EQ(kept[0].unit, 2);
    EXPECT_EQ(kept[1].type, net::Cmd::Disco);
    EXPECT_EQ(kept[3].order->number, 2U);
    EXPECT_EQ(kept[3].order->members, std::vector<std::int32_t>{2});
    EXPECT_EQ(guest.last(Msg::InputDropped), payload(U32{2}, U32{0})) << "or his client waits for an answer";
}

TEST(Ticks, AFlooderLosesHisVoiceAndNobodyTheGame) {
    Rig rig([](Options& o) { o.limits.replayMemory = 64 * kib; });
    const auto players = rig.game(2);
    for (int i = 0; i < 60; ++i) {
        sendCommands(*players[1], std::vector(64, commandOf(net::Cmd::Stop, 2)));
        rig.pass(34ms);
    }
    EXPECT_TRUE(rig.logged("slot 1 has used up its share of the replay memory"));
    EXPECT_EQ(players[1]->last(Msg::InputDropped), payload(U32{64}, U32{0}));
    EXPECT_EQ(players[1]->lastText(Msg::Chat), "SERVER");
    EXPECT_EQ(players[0]->count(Msg::Chat), 0U);
    sendCommands(*players[0], {commandOf(net::Cmd::Stop, 1)});
    rig.pass(5s);
    EXPECT_TRUE(std::ranges::any_of(players[0]->ticks, [](const net::Bundle& tick) {
        return !tick.commands.empty() && tick.commands[0].player == 0;
    }));
    EXPECT_GT(players[0]->ticks.size(), 200U);
}

TEST(Ticks, OfTheLastMinutesThatTheLogHasRoomForAreAnnounced) {
    constexpr std::uint64_t emptyMinute = 1800 * (12 + 48);
    Rig rig([&](Options& o) { o.limits.replayMemory = 13 * emptyMinute; });
    const auto players = rig.game(2);
    Bot& watcher = rig.watch(*players[0]);
    rig.pass(2min);
    EXPECT_EQ(players[0]->count(Msg::Chat), 0U);
    rig.pass(2min);
    EXPECT_TRUE(rig.logged("this match's log is nearly full: the match ends in about 10 min"));
    EXPECT_EQ(players[0]->count(Msg::Chat), 1U);
    EXPECT_EQ(watcher.count(Msg::Chat), 1U);
    rig.pass(8min);
    EXPECT_TRUE(rig.logged("ends in about 1 min"));
    EXPECT_EQ(players[0]->count(Msg::Chat), 4U) << "at ten, five, two and one";
}

TEST(Ticks, EqualsHaveAllOfTheLogBetweenThem) {
    Rig rig([](Options& o) { o.limits.replayMemory = 64 * kib; });
    const auto players = rig.game(2);
    while (rig.house->rooms.all.size() == 1) {
        for (Bot* const player : players)
            sendCommands(*player, std::vector(16, commandOf(net::Cmd::Stop, player == players[0] ? 1 : 2)));
        rig.pass(34ms);
    }
    EXPECT_FALSE(rig.logged("has used up its share"));
    EXPECT_EQ(players[1]->lastText(Msg::Reject), "game replay memory limit reached");
}

TEST(Ticks, OneThatNeverEndsEndsItsGameAndFreesItsPlace) {
    Rig rig([](Options& o) { o.limits.runningGames = 1; });
    const auto players = rig.game(2);
    Rooms& rooms = rig.house->rooms;
    const Party host = rooms.all.begin()->second.party;
    rig.holdsJobs = true;
    rig.pass(40ms);
    // The machine was suspended, and the tick with it.
    rig.now += 1h;
    for (Bot* const player : players) player->say(Msg::Pong);
    rig.pass(57s);
    EXPECT_TRUE(rig.roomOf(*players[0]).isRunning());

    rig.pass(2s);
    EXPECT_EQ(players[0]->lastText(Msg::Reject), "game simulation failed");
    EXPECT_TRUE(rooms.all.empty());
    EXPECT_EQ(rooms.whyNoStart({}), "");
    EXPECT_NE(rooms.whyNoStart(host), "") << "his tick still takes a processor";
    rig.runner.runAll();
    EXPECT_EQ(rooms.whyNoStart(host), "");
}

TEST(Loading, AnotherMapEndsTheStartOnlyFromAPlayer) {
    Rig rig;
    Bot& host = rig.host();
    Bot& guest = rig.join(host);
    rig.askToStart(host);
    Bot& watcher = rig.watch(host);
    watcher.say(Msg::Loaded, U64{0}, U64{1});
    for (const U8 percent : {10, 10, 5, 200}) guest.say(Msg::LoadProgress, percent);
    for (int i = 0; i < 3; ++i) host.say(Msg::Loaded);
    rig.pass(1s);
    EXPECT_EQ(rig.dropReason(watcher.id), "mapdigest");
    EXPECT_EQ(host.count(Msg::SeatEvent), 3U);
    EXPECT_TRUE(host.ticks.empty());

    guest.say(Msg::Loaded, demoData()->hash, U64{1});
    rig.settle();
    EXPECT_TRUE(host.lastText(Msg::Reject)
                    .starts_with("game not started: player \"Guest1\" (seat 2) loaded the map"));
    EXPECT_TRUE(rig.house->rooms.all.empty());
    EXPECT_TRUE(replaysOf(rig).empty());
}

TEST(Loading, APlayerThatNeverLoadsLeavesInTheEnd) {
    Rig rig([](Options& o) { o.timeouts.loading = 6s; });
    Bot& host = rig.host();
    Bot& guest = rig.join(host);
    rig.askToStart(host);
    host.say(Msg::Loaded);
    for (U8 percent = 1; percent <= 59; ++percent) {
        guest.say(Msg::LoadProgress, percent);
        rig.pass(1s);
    }
    EXPECT_TRUE(host.ticks.empty());
    rig.pass(1100ms);
    EXPECT_EQ(host.ticks.at(0).events, (Events{{net::EventKind::Left, 1}}));
}

TEST(Loading, WhoMakesNoProgressGoesSoonerAndTheHostNeedNotWait) {
    Rig rig([](Options& o) { o.timeouts.loading = 6s; });
    Bot& host = rig.host();
    Bot &slow = rig.join(host), &stuck = rig.join(host), &removed = rig.join(host);
    rig.askToStart(host);
    host.say(Msg::Loaded);
    host.say(Msg::Kick, U8{3});
    rig.settle();
    EXPECT_EQ(removed.lastText(Msg::Bye), "the host removed you from the game");
    for (U8 percent = 1; percent <= 5; ++percent) {
        slow.say(Msg::LoadProgress, percent);
        rig.pass(5s);
    }
    EXPECT_TRUE(stuck.lastText(Msg::Reject).starts_with("timed out while loading (12 s)"));
    slow.say(Msg::Loaded);
    rig.pass(200ms);
    EXPECT_EQ(host.ticks.at(0).events, (Events{{net::EventKind::Left, 3}, {net::EventKind::Left, 2}}));

    host.say(Msg::Kick, U8{1});
    rig.settle();
    EXPECT_EQ(rig.roomOf(host).seats[1].kind, net::SeatKind::Human) << "the match has begun";
}

TEST(Loading, TheHostNeedNotWaitForWhoHasLostHisLine) {
    Rig rig;
    Bot& host = rig.host();
    Bot &guest = rig.join(host), &lost = rig.join(host);
    rig.askToStart(host);
    for (Bot* const bot : {&host, &guest}) bot->say(Msg::Loaded);
    lost.conn.closeNow();
    rig.pass(1s);
    EXPECT_TRUE(host.ticks.empty());
    for (const U8 seat : {0, 2, 3, 255}) host.say(Msg::Kick, seat);
    rig.pass(200ms);
    EXPECT_EQ(host.ticks.at(0).events, (Events{{net::EventKind::Left, 2}}));
    EXPECT_EQ(rig.resume(lost, lost.resumeToken).joinRefusal(), "invalid or expired resume token");
}

TEST(Waits, APlayerWhoNeverReportsHoldsTheGameForThirtyOneSeconds) {
    Rig rig;
    Bot& host = rig.host();
    Bot& idler = rig.join(host);
    idler.reportsProgress = false;
    rig.askToStart(host);
    for (Bot* const bot : {&host, &idler}) bot->say(Msg::Loaded);
    rig.jump(100ms);
    rig.pass(Micros(1s) * 121 / 30);
    rig.pass(30999ms);
    EXPECT_EQ(host.ticks.size(), 121U);
    rig.jump(1ms);
    EXPECT_EQ(host.ticks.at(121).events, Events{secondSeatTakenOver});
    EXPECT_EQ(idler.lastText(Msg::Bye), "you stopped responding: an AI took over your seat");
}

TEST(Waits, WhoHoldsTheGameAtEveryTickIsNamedAndReplaced) {
    for (const bool amongFriends : {false, true}) {
        Rig rig([&](Options& o) { o.lan = amongFriends; });
        const auto players = rig.game(2);
        Bot &host = *players[0], &idler = *players[1];
        idler.reportsProgress = false;
        for (U32 tick = 0; tick < 60; ++tick) {
            idler.say(Msg::Progress, tick, U32{60000}, tick);
            rig.pass(950ms);
        }
        EXPECT_EQ(rig.roomOf(host).seats[1].kind, amongFriends ? net::SeatKind::Human : net::SeatKind::Ai);
        const Bytes named = payload(U8{1}, U8{1});
        EXPECT_EQ(amongFriends, std::ranges::none_of(host.heard, [&](const net::Frame& frame) {
                      return frame.type == Msg::Waiting &&
                             std::ranges::equal(ByteView(frame.payload).first(2), named);
                  }));
    }
}

TEST(Waits, WhoLetsFourTicksASecondThroughIsReplacedAlthoughTheOthersReportEveryFourth) {
    Rig rig;
    const auto players = rig.game(2);
    Bot &host = *players[0], &idler = *players[1];
    host.reportsProgress = idler.reportsProgress = false;
    for (U32 tick = 0; tick < 600; ++tick) {
        idler.say(Msg::Progress, tick, U32{0}, tick);
        rig.pass(40ms);
        const auto played = static_cast<U32>(host.ticks.size());
        if (played % 4 == 1) host.say(Msg::Progress, played - 1, U32{0}, played - 1);
        rig.pass(230ms);
    }
    EXPECT_EQ(rig.roomOf(host).seats[0].kind, net::SeatKind::Human);
    EXPECT_EQ(rig.roomOf(host).seats[1].kind, net::SeatKind::Ai);
}

TEST(Waits, WhereEveryComputerIsSlowAllKeepTheirSeatsWhoeverWatches) {
    Rig rig;
    const auto players = rig.game(3);
    const Bot& watcher = rig.watch(*players[0]);
    sendCommands(*players[2], {commandOf(net::Cmd::SelfDestruct, 3)});  // He looks on as well.
    rig.pass(10s);
    ASSERT_FALSE(rig.roomOf(*players[0]).isInPlay(2));
    const auto first = static_cast<U32>(watcher.ticks.size());
    for (U32 tick = first; tick < first + 640; tick += 4) {
        for (Bot* const player : {players[0], players[1]}) {
            player->reportsProgress = false;
            player->say(Msg::Progress, tick, U32{60000}, tick);
        }
        rig.pass(800ms);
    }
    EXPECT_EQ(rig.roomOf(*players[0]).count(net::SeatKind::Human), 3);
    EXPECT_GT(watcher.ticks.size(), first + 700);
}

TEST(Waits, APauseStopsTheClockOfWhoIsSlow) {
    Rig rig;
    const auto players = rig.game(2);
    Bot &host = *players[0], &idler = *players[1];
    idler.reportsProgress = false;
    for (U32 tick = 0; tick < 20; ++tick) {
        idler.say(Msg::Progress, tick, U32{60000}, tick);
        rig.pass(950ms);
    }
    EXPECT_EQ(host.last(Msg::Waiting)->at(0), 1);
    host.say(Msg::SetPause, true);
    rig.pass(40s);
    EXPECT_EQ(host.last(Msg::Waiting)->at(0), 0) << "all would see his countdown at 0";
}

TEST(Waits, WhoLooksOnSetsThePaceWhenOnlyComputersAreLeftButStopsNobody) {
    enum class Watcher { None, Silent, Keen };
    const struct {
        bool beatenReports;
        Watcher watcher;
        std::size_t least, most;  // ticks in a minute
    } cases[] = {
        {true, Watcher::None, 1790, 1800},   {false, Watcher::None, 590, 720},
        {true, Watcher::Silent, 1790, 1800}, {false, Watcher::Silent, 590, 720},
        {false, Watcher::Keen, 1790, 1800},
    };
    for (const auto& c : cases) {
        Rig rig;
        Bot& host = *rig.game(1, 2)[0];
        if (c.watcher != Watcher::None) rig.watch(host).reportsProgress = c.watcher == Watcher::Keen;
        sendCommands(host, {commandOf(net::Cmd::SelfDestruct, 1)});
        rig.pass(10s);
        ASSERT_FALSE(rig.roomOf(host).isInPlay(0));
        ASSERT_FALSE(rig.roomOf(host).isOver());
        host.reportsProgress = c.beatenReports;
        const auto before = host.ticks.size();
        rig.pass(60s);
        EXPECT_GE(host.ticks.size() - before, c.least);
        EXPECT_LE(host.ticks.size() - before, c.most);
    }
}

TEST(Waits, ALonePlayerIsNeverReplacedWhoeverWatches) {
    for (const bool isWatched : {false, true}) {
        Rig rig;
        Bot& host = *rig.game(1, 1)[0];
        if (isWatched) rig.watch(host);
        host.reportsProgress = false;
        rig.pass(40s);
        EXPECT_EQ(host.ticks.size(), 27U);
        host.answersPings = false;
        for (int i = 0; i < 5; ++i) {
            rig.pass(9s);
            host.say(Msg::Pong);
        }
        EXPECT_EQ(rig.roomOf(host).seats[0].kind, net::SeatKind::Human);
    }
}

TEST(Waits, DropsSpendOneAllowanceAndThenAnAiPlays) {
    Rig rig([](Options& o) { o.timeouts.dropWait = 5s; });
    const auto players = rig.game(2);
    Bot& host = *players[0];
    players[1]->conn.closeNow();
    rig.pass(1200ms);
    EXPECT_EQ(host.last(Msg::Waiting), payload(U8{1}, U8{1}, U32{5000}, false, U32{5000}));
    Bot& back = rig.resume(*players[1], players[1]->resumeToken);
    EXPECT_EQ(back.last(Msg::Waiting), payload(U8{0}, false, U32{3000}));

    back.conn.closeNow();
    rig.pass(2999ms);
    EXPECT_EQ(host.ticks.size(), 2U);
    rig.pass(1ms);
    EXPECT_EQ(host.ticks.back().events, Events{secondSeatTakenOver});
    EXPECT_EQ(rig.resume(back, back.resumeToken).joinRefusal(),
              "the wait ran out: an AI took over your seat");
    EXPECT_EQ(rig.resume(back, 0).joinRefusal(), "invalid or expired resume token");

    rig.pass(20s);
    EXPECT_TRUE(
        std::ranges::any_of(host.ticks, [](const net::Bundle& tick) { return !tick.commands.empty(); }));
}

TEST(Waits, ASilentPlayerIsAwaitedUntilItSpeaks) {
    Rig rig;
    const auto players = rig.game(2, 0, {.speed = 1});
    players[1]->answersPings = players[1]->reportsProgress = false;
    rig.pass(20s);
    EXPECT_TRUE(rig.logged("slot 1 stopped responding -- waiting 22s for it"));
    players[1]->say(Msg::Pong);
    rig.settle();
    EXPECT_TRUE(rig.logged("slot 1 is back -- wait over, 10s of it left"));
}

TEST(Resume, TheOldTokenServesUntilThePlayerIsHeardPlaying) {
    Rig rig;
    const auto players = rig.game(2);
    rig.pass(1s);
    Bot& host = *players[0];
    const U64 oldToken = host.resumeToken;
    host.ticks.resize(10);
    host.conn.closeNow();

    Bot& cut = rig.guest("Host");
    cut.say(Msg::ResumeSeat, host.room.gameId, oldToken, U32{10});
    cut.conn.closeNow();
    Bot& back = rig.resume(host, oldToken);
    rig.pass(1s);
    EXPECT_EQ(back.ticks.size(), players[1]->ticks.size());
    EXPECT_EQ(players[1]->room.hostId, back.id);
    EXPECT_EQ(rig.resume(host, oldToken).joinRefusal(), "invalid or expired resume token");

    rig.resume(back, back.resumeToken);
    EXPECT_EQ(back.lastText(Msg::Bye), "replaced by a reconnect");
}

TEST(Ticks, OneInFlightOutlivesWhateverHappensToItsRoom) {
    Rig rig([](Options& o) { o.timeouts.dropWait = 1s; });
    const auto players = rig.game(2);
    rig.holdsJobs = true;
    rig.pass(40ms);
    players[1]->conn.closeNow();
    Bot& watcher = rig.watch(*players[0]);
    players[0]->say(Msg::LeaveGame);
    rig.pass(5s);
    EXPECT_EQ(rig.roomOf(watcher).seats[1].kind, net::SeatKind::Human);
    EXPECT_EQ(watcher.ticks.size(), 1U);

    rig.holdsJobs = false;
    rig.pass(1s);
    EXPECT_EQ(watcher.ticks.at(2).events, (Events{{net::EventKind::Left, 0}, secondSeatTakenOver}));
}

TEST(Host, APausedGameGoesOnUnderItsNextHost) {
    Rig rig;
    const auto players = rig.game(3);
    players[1]->conn.closeNow();
    players[0]->say(Msg::SetPause, true);
    rig.settle();
    players[0]->say(Msg::LeaveGame);
    rig.settle();
    EXPECT_EQ(players[2]->room.hostId, players[2]->id);
    EXPECT_EQ(players[2]->count(Msg::Resumed), 1U);
}

TEST(Host, WhoLeavesAMatchToTheOthersMayBeginTheNext) {
    enum class Goes { Says, IsCut, FallsSilent };
    for (const int payer : {0, 1})
        for (const Goes goes : {Goes::Says, Goes::IsCut, Goes::FallsSilent}) {
            Rig rig([](Options& o) { o.limits.runningGames = 2; });
            const auto players = rig.game(2);
            Room& room = rig.roomOf(*players[0]);
            room.seated(0)->peer.address = "10.0.0.1";
            room.seated(1)->peer.address = "10.0.0.2";
            const Party former = room.party = room.seated(payer)->peer, heir = room.seated(1 - payer)->peer;
            EXPECT_NE(rig.house->rooms.whyNoStart(former), "");
            Bot& bot = *players[static_cast<std::size_t>(payer)];
            if (goes == Goes::Says) bot.say(Msg::LeaveGame);
            if (goes == Goes::IsCut) bot.conn.closeNow();
            bot.answersPings = bot.reportsProgress = false;
            rig.pass(45s);
            EXPECT_EQ(rig.house->rooms.whyNoStart(former), "") << payer;
            EXPECT_NE(rig.house->rooms.whyNoStart(heir), "") << payer;
        }
}

TEST(Host, OfALanGameMayGiveUpWithoutEndingIt) {
    Rig rig([](Options& o) { o.lan = true; });
    const std::vector<Bot*> players = rig.game(3);
    Bot &host = *players[0], &guest = *players[1], &other = *players[2];
    const auto lastEvents = [&] { return rig.pass(100ms), guest.ticks.back().events; };
    other.say(Msg::MoveSeat, U8{net::watcherSeat});
    EXPECT_EQ(lastEvents(), Events());
    host.say(Msg::MoveSeat, U8{net::watcherSeat});
    rig.settle();
    const std::size_t before = guest.ticks.size();
    rig.pass(1s);
    EXPECT_EQ(guest.ticks.at(before).events, (Events{{net::EventKind::Left, 0}}));
    EXPECT_GT(guest.ticks.size(), before + 20);
    EXPECT_EQ(host.ticks.size(), guest.ticks.size()) << "he watches";
    EXPECT_EQ(guest.room.hostId, host.id) << "he can still pause the game";

    host.conn.closeNow();
    rig.settle();
    EXPECT_EQ(guest.lastText(Msg::Reject), "the host closed the game");
}

TEST(Endings, AnEndedGameWaitsForItsWatcherAndLeavesAReplay) {
    Rig rig([](Options& o) { o.timeouts.overDrain = 3s; });
    const auto players = rig.game(2);
    rig.pass(11s);
    Bot& slow = rig.guest("Slow");
    slow.takesPackages = false;
    slow.say(Msg::Spectate, players[0]->room.gameId, "");
    rig.settle();
    for (Bot* const player : players) player->say(Msg::LeaveGame);
    rig.pass(2999ms);
    EXPECT_EQ(slow.last(Msg::GameOver), payload(U32{331}, U8{255}));
    EXPECT_TRUE(slow.ticks.empty());
    EXPECT_EQ(rig.house->rooms.all.size(), 1U);
    const auto older = rig.folder.write("replays/game-1-3600000.vhrep", "older");
    rig.pass(1ms);

    net::ReplayFile replay;
    ASSERT_TRUE(net::loadReplayFile(rig.folder.path / "replays/game-1-3600000-2.vhrep", replay));
    EXPECT_EQ(std::filesystem::file_size(older), 5U);
    EXPECT_EQ(replay.bundles.size(), 331U);
    EXPECT_EQ(replay.checks.size(), 2U);
    EXPECT_EQ(replay.mapKey, demoPackage("plainfield")->digest);
    EXPECT_EQ(replay.seatKind[1], 1);
    EXPECT_EQ(rig.house->peers.find(slow.id)->state, PeerState::Lobby);
}

TEST(Endings, ADecidedGameEndsOnceNoPersonPlays) {
    Rig rig;
    const auto players = rig.game(1, 1);
    Bot& watcher = rig.watch(*players[0]);
    sendCommands(*players[0], {commandOf(net::Cmd::SelfDestruct, 1)});
    rig.pass(20s);
    EXPECT_TRUE(rig.roomOf(watcher).game->standing.decided);
    EXPECT_FALSE(watcher.last(Msg::GameOver));
    players[0]->say(Msg::LeaveGame);
    rig.settle();
    EXPECT_TRUE(rig.logged("(match over): team 2 wins"));
    EXPECT_EQ(watcher.last(Msg::GameOver), payload(static_cast<U32>(watcher.ticks.size()), U8{1}));
}

TEST(Endings, AFullLogStopsTheGameAndAFullFolderCostsOnlyTheReplay) {
    Rig rig([](Options& o) { o.limits.replayMemory = 10 * (12 + 48), o.limits.replayStorage = 64 * kib; });
    Bot& host = *rig.game(2)[0];
    rig.pass(1s);
    EXPECT_EQ(host.ticks.size(), 10U);
    EXPECT_EQ(host.lastText(Msg::Reject), "game replay memory limit reached");
    EXPECT_TRUE(rig.logged("replay not saved: storage quota reached"));
    EXPECT_TRUE(replaysOf(rig).empty());
}

TEST(Endings, ManyShortGamesOfOnePartyLeaveOneReplayAMinute) {
    Rig rig;
    Party party;
    party.network = "10.0.0.1";
    const auto kept = [&](int games) {
        int count = 0;
        for (int i = 0; i < games; ++i) count += rig.house->replays.mayKeep(1, party, rig.now);
        return count;
    };
    EXPECT_EQ(kept(100), 61);
    rig.now += 60s;
    EXPECT_EQ(kept(100), 1);
    party.network = "10.0.0.2";
    EXPECT_EQ(kept(1), 1);
}

TEST(Endings, AServerThatKeepsNoReplaysMissesNone) {
    Rig rig([](Options& o) { o.replayDir.clear(); });
    Party party;
    party.network = "10.0.0.1";
    for (int i = 0; i < 100; ++i) rig.house->replays.mayKeep(1, party, rig.now);
    EXPECT_FALSE(rig.logged("replay not saved"));
}

TEST(Endings, ABrokenSimulationEndsItsOwnGameAlone) {
    Rig rig;
    Bot &unlucky = *rig.game(2)[0], &lucky = *rig.game(2)[0];
    rig.pass(1s);
    const std::size_t played = unlucky.ticks.size(), playedElsewhere = lucky.ticks.size();
    const sim::World& world = rig.roomOf(unlucky).game->referee->world();
    const_cast<sim::World&>(world).runtime.isKeyframe = true;  // which no tick can play
    rig.pass(1s);
    EXPECT_EQ(unlucky.ticks.size(), played);
    EXPECT_EQ(unlucky.lastText(Msg::Reject), "game simulation failed");
    EXPECT_TRUE(rig.logged("simulation failed at tick " + std::to_string(played) +
                           ": a keyframe is restored from, not run (src/sim/world/world.cpp:"));
    EXPECT_EQ(lucky.ticks.size(), playedElsewhere + 30);

    ASSERT_EQ(replaysOf(rig).size(), 1U);
    net::ReplayFile replay;
    ASSERT_TRUE(net::loadReplayFile(replaysOf(rig)[0], replay));
    EXPECT_EQ(replay.bundles.size(), played + 1);  // with the tick that broke
}

TEST(Endings, AStopSavesAGameWhoseTickNeverEnds) {
    Rig rig;
    rig.game(2);
    rig.holdsJobs = true;
    rig.pass(1s);
    abandonGames(rig.house->rooms, rig.house->replays);
    rig.runner.runAll();
    EXPECT_TRUE(rig.logged("(1 ticks, "));
}

TEST(Talk, InAGameReachesOnlyThoseChosenAndNeverComesFromWatchers) {
    Rig rig;
    const auto players = rig.game(3);
    Bot& watcher = rig.watch(*players[0]);
    for (Bot& bot : rig.bots) bot.say(Msg::VoiceListen, true);
    rig.settle();
    for (Bot* const talker : {players[0], &watcher}) {
        talker->say(Msg::Chat, "attack", U16{0b010}, true);
        talker->say(Msg::VoiceUp, U16{9}, U16{0b011}, U8{1 | 8}, Bytes{5, 6});
    }
    watcher.say(Msg::MapRefused, watcher.room.gameId, "they come from the north");
    rig.settle();
    for (const Bot* const listener : {players[1], &watcher}) {
        EXPECT_EQ(listener->count(Msg::Chat) + listener->count(Msg::VoiceDown), 2U);
        EXPECT_EQ(listener->last(Msg::Chat), payload("Host", "attack"));
        EXPECT_EQ(listener->last(Msg::VoiceDown),
                  payload(players[0]->id, U8{0}, U16{9}, U8{1 | 4}, Bytes{5, 6}, "Host"));
    }
    for (const Bot* const other : {players[0], players[2]})
        EXPECT_EQ(other->count(Msg::Chat) + other->count(Msg::VoiceDown), 0U);
}

TEST(Talk, VoiceIsBoundedAndSparesAListenerThatLags) {
    Rig rig;
    const auto players = rig.game(2);
    Bot &talker = *players[0], &listener = *players[1];
    listener.say(Msg::VoiceListen, true);
    rig.settle();
    const auto heardOf = [&](int frames, std::size_t bytes) {
        listener.heard.clear();
        for (int i = 0; i < frames; ++i) {
            talker.say(Msg::VoiceUp, U16{0}, U16{2}, U8{0}, Bytes(bytes));
            rig.settle();
        }
        return listener.count(Msg::VoiceDown);
    };
    EXPECT_EQ(heardOf(45, 400), 40U);

    listener.reportsProgress = false;
    rig.pass(1s);
    EXPECT_EQ(heardOf(1, 10), 0U);
    listener.reportsProgress = true;
    listener.say(Msg::Progress, U32{26}, U32{100}, U32{26});
    rig.pass(4999ms);
    EXPECT_EQ(heardOf(1, 10), 0U);
    rig.pass(1ms);
    EXPECT_EQ(heardOf(1, 10), 1U);

    heardOf(1, 401);
    EXPECT_EQ(rig.dropReason(talker.id), "invalid voice message");
}

}  // namespace
}  // namespace vh::srv
