#include "base/report.h"
#include "server/rooms/crowding.h"
#include "server/rooms/membership.h"
#include "tests/support/server/rig.h"

#include <gtest/gtest.h>

namespace vh::srv {
namespace {

using namespace test;
using net::Msg;

TEST(Hello, EveryRefusalSaysWhyAndEndsTheConnection) {
    const U64 hash = demoData()->hash;
    const struct {
        Msg type;
        Bytes bytes;
        const char *text, *reason;
    } cases[] = {
        {Msg::ListGames, {}, "expected Hello", "no hello"},
        {Msg::Hello, payload(U32{422}, "", hash, "Ann", U8{0}), "malformed hello", "bad hello"},
        {Msg::Hello, payload(U32{421}, "", hash, "Ann"), "protocol version mismatch (server 422, client 421)",
         "version"},
        {Msg::Hello, payload(U32{422}, "", hash + 1, "Ann"), "retail game data mismatch", "datahash"},
    };
    Rig rig;
    for (const auto& c : cases) {
        Bot& bot = rig.connect();
        bot.sendRaw(c.type, c.bytes);
        rig.settle();
        EXPECT_TRUE(bot.lastText(Msg::Reject).starts_with(c.text)) << c.text;
        EXPECT_EQ(rig.dropReason(bot.id), c.reason);
    }
}

TEST(Hello, NamesAreCleanedAndCannotForgeLogLines) {
    Rig rig;
    EXPECT_EQ(rig.guest(" \n ").lastText(Msg::Welcome, 4), "player1");
    EXPECT_EQ(rig.guest("   An\xC3\xA9n  ").lastText(Msg::Welcome, 4), "Ann");
    Bot& bot = rig.guest(std::string(40, 'x'));
    EXPECT_EQ(bot.lastText(Msg::Welcome, 4), std::string(32, 'x'));
    bot.say(Msg::CreateGame, "", "", "a\nb", "", net::GameOptions(), U8{2}, false, false);
    rig.settle();
    EXPECT_TRUE(rig.logged("on 'a\\x0ab'"));
}

TEST(Deadlines, FallOneMillisecondAfterTheirLimit) {
    const struct {
        bool accounts;
        Bot& (*arrive)(Rig&);
        Millis limit;
        const char* reason;
    } cases[] = {
        {false, [](Rig& r) -> Bot& { return r.connect(); }, 10s, "no Hello within the handshake deadline"},
        {true, [](Rig& r) -> Bot& { return r.guest("Ann"); }, 30s, "login deadline exceeded"},
        {false, [](Rig& r) -> Bot& { return r.host(); }, 15s, "silent past the player timeout"},
        {false, [](Rig& r) -> Bot& { return r.host({}, 4, true); }, 120s,
         "silent past the spectator timeout"},
    };
    for (const auto& c : cases) {
        Rig rig([&](Options& o) { o.requireAuth = c.accounts; });
        Bot& bot = c.arrive(rig);
        bot.answersPings = c.accounts;
        rig.pass(c.limit);
        EXPECT_EQ(rig.dropReason(bot.id), "");
        EXPECT_LE(nextDeadline(*rig.house, rig.now), rig.now + 1ms);
        rig.jump(1ms);
        EXPECT_EQ(rig.dropReason(bot.id), c.reason);
    }
}

TEST(Floods, CostOnlyTheirSender) {
    const struct {
        Msg type;
        int allowed;
        const char* reason;
    } cases[] = {
        {Msg::Ping, 128, "request rate exceeded"},
        {Msg::StartGame, 8, "request rate exceeded"},
        {Msg::Progress, 1024, "message flood"},
        {Msg::VoiceListen, 0, "invalid voice message"},
    };
    Rig rig;
    for (const auto& c : cases) {
        for (const int frames : {c.allowed, c.allowed + 1}) {
            Bot& bot = rig.guest("Loud");
            for (int i = 0; i < frames; ++i) bot.conn.send(c.type);
            rig.settle();
            EXPECT_EQ(rig.dropReason(bot.id), frames > c.allowed ? c.reason : "");
        }
    }
}

TEST(Budgets, AFullServerWindowBindsOnlyHeavyUsers) {
    SharedBudgets budgets;
    std::array<Peer, 17> peers;
    for (std::size_t i = 0; i < peers.size(); ++i) peers[i].address = "10.0.0." + std::to_string(i);
    const Time now(1h);
    for (Peer& peer : std::span(peers).first(16)) {
        budgets.takeInput(peer, 0, 65536, now);
        budgets.takeRequest(peer, 128, now);
    }
    Peer& modest = peers[16];
    EXPECT_TRUE(budgets.takeInput(modest, 100, 16385, now));
    EXPECT_TRUE(budgets.takeRequest(modest, 64, now));
    EXPECT_FALSE(budgets.takeInput(modest, 100, 1, now));
    EXPECT_EQ(modest.usage.inputBytes.used(now), 100U);
    EXPECT_FALSE(budgets.takeRequest(modest, 1, now));
    EXPECT_FALSE(modest.hasFailed());
    EXPECT_TRUE(budgets.takeInput(modest, 100, 1, now + 1s));
}

TEST(Budgets, LoudNeighboursDoNotSilenceWhoAsksForLittle) {
    SharedBudgets budgets;
    const Time now(1h);
    std::array<Peer, 6> peers;
    for (Peer& peer : peers) peer.address = "10.0.0.1";
    for (Peer& peer : std::span(peers).first(4)) EXPECT_TRUE(budgets.takeRequest(peer, 128, now));
    EXPECT_FALSE(budgets.takeRequest(peers[4], 33, now));
    EXPECT_TRUE(budgets.takeRequest(peers[5], 32, now));
    EXPECT_FALSE(budgets.takeRequest(peers[5], 1, now));
}

TEST(Budgets, IdleKeysNeverKeepNewOnesOut) {
    KeyedBudget budget;
    const Time now(1h);
    for (int i = 0; i < 4096; ++i) budget.take(std::to_string(i), now, 2);
    EXPECT_FALSE(budget.take("new", now + 999ms, 2));
    EXPECT_TRUE(budget.take("7", now + 999ms, 2));
    EXPECT_TRUE(budget.take("new", now + 1s, 2));
}

TEST(Budgets, ASubscriberCountsOnceWithAllHisNetworks) {
    enum Together { Apart, OneNetwork, OneHousehold };
    const struct {
        const char *a, *b;
        Together expected;
    } cases[] = {
        {"2001:db8::1", "2001:db8:0:ff:a:b:c:d", OneHousehold},
        {"2001:db8:0:1200::1", "2001:db8::12ab:0:0:0:1", OneHousehold},
        {"2001:db8::1", "2001:db8:0:100::1", OneNetwork},
        {"2001:db8:0:1200::1", "2001:db8:0:120::1", OneNetwork},
        {"2001:db8::1", "2001:db8:1::1", Apart},
        {"10.0.0.1", "10.0.0.2", Apart},
        {"::ffff:10.0.0.1", "::ffff:10.0.0.2", Apart},
        {"fe80::1%eth0", "fe80::2%eth0", Apart},
    };
    for (const auto& c : cases) {
        EXPECT_EQ(networkOf(c.a) == networkOf(c.b), c.expected != Apart) << c.a << " " << c.b;
        EXPECT_EQ(householdOf(c.a) == householdOf(c.b), c.expected == OneHousehold) << c.a << " " << c.b;
    }
}

TEST(Budgets, ANetworkHasTwiceWhatAHouseholdHas) {
    KeyedBudget budget;
    const Time now(1h);
    EXPECT_TRUE(takeAt(budget, "2001:db8::1", now, 10, 10));
    EXPECT_FALSE(takeAt(budget, "2001:db8::2", now, 10));
    EXPECT_TRUE(takeAt(budget, "2001:db8:0:100::1", now, 10, 10)) << "his neighbour";
    EXPECT_FALSE(takeAt(budget, "2001:db8:0:200::1", now, 10)) << "one subscriber with many households";
    EXPECT_TRUE(takeAt(budget, "10.0.0.1", now, 10, 10));
    EXPECT_FALSE(takeAt(budget, "10.0.0.1", now, 10));
}

TEST(Admission, AFullPoolDisplacesTheOldestOfTheBusiestAddress) {
    Rig rig([](Options& o) { o.requireAuth = true; });
    const auto enters = [&](const std::string& address) {
        return mayEnter(rig.house->listener, rig.house->peers, address, rig.now);
    };
    for (int i = 0; i < 31; ++i) rig.guest("Ann", "10.0.1." + std::to_string(i));
    const U32 alone = rig.connect("10.0.0.1").id, oldestOfMany = alone + 1;
    for (int i = 0; i < 32; ++i) rig.connect("10.0.0.2");
    EXPECT_FALSE(enters("10.0.0.2"));
    EXPECT_TRUE(enters("10.0.0.3"));
    rig.settle();
    EXPECT_TRUE(rig.dropReason(oldestOfMany).starts_with("gave way"));
    EXPECT_EQ(rig.house->peers.all.size(), 63U);

    for (int i = 0; i < 32; ++i) EXPECT_TRUE(enters("10.0.0.4"));
    EXPECT_FALSE(enters("10.0.0.4"));
}

TEST(Admission, WhoStopsInTheMiddleOfSigningInKeepsNobodyOut) {
    Rig rig([](Options& o) { o.requireAuth = true; });
    const auto enters = [&](const std::string& address) {
        return mayEnter(rig.house->listener, rig.house->peers, address, rig.now);
    };
    for (int i = 0; i < 64; ++i) rig.guest("Mallory", "10.0.0." + std::to_string(i / 32));
    EXPECT_TRUE(enters("10.0.1.1"));
    EXPECT_FALSE(enters("10.0.0.1")) << "a class that signs in at the same time is no attack";
    rig.jump(5001ms);
    EXPECT_TRUE(enters("10.0.0.1")) << "the others behind his address";
}

TEST(Admission, AFewLoudAddressesAreNotAllThatTheServerHears) {
    Rig rig([](Options& o) { o.requireAuth = true; });
    const auto signsIn = [&](Bot& bot) {
        bot.say(Msg::AuthBegin, "Ann", Bytes(32));
        rig.settle();
        return bot.last(Msg::AuthChallenge).has_value();
    };
    for (int i = 0; i < 5; ++i) {
        const std::string address = "10.0.0." + std::to_string(i);
        for (int call = 0; call < 32; ++call)
            mayEnter(rig.house->listener, rig.house->peers, address, rig.now);
        // A locked address gets an answer to each beginning, and may begin again.
        for (int failure = 0; failure < 31; ++failure)
            rig.house->accounts->throttle.count("ip:" + address, rig.now, failuresOfAddress);
        Bot& loud = rig.guest("Loud", address);
        for (int message = 0; message < 64; ++message) EXPECT_FALSE(signsIn(loud));
    }
    EXPECT_TRUE(mayEnter(rig.house->listener, rig.house->peers, "10.0.1.1", rig.now));
    EXPECT_TRUE(signsIn(rig.guest("Ann", "10.0.1.1")));
}

TEST(Admission, SilentConnectionsGiveWayToTheirNeighboursAfterASecond) {
    Rig rig([](Options& o) { o.requireAuth = true; });
    const auto enters = [&] { return mayEnter(rig.house->listener, rig.house->peers, "10.0.0.1", rig.now); };
    const U32 speaks = rig.guest("Ann", "10.0.0.1").id;
    while (enters()) rig.connect("10.0.0.1");
    rig.jump(1001ms);
    EXPECT_TRUE(enters());
    rig.settle();
    EXPECT_EQ(rig.dropReason(speaks), "");
    EXPECT_NE(rig.dropReason(speaks + 1), "");
}

TEST(Admission, AClassSignsInWhileStrangersFillThePool) {
    for (const bool silent : {true, false}) {
        Rig rig([](Options& o) { o.requireAuth = true; });
        for (int i = 0; i < 64; ++i) {
            const std::string address = "10.0.1." + std::to_string(i);
            if (silent) rig.connect(address);
            else rig.guest("Mallory", address);
        }
        rig.jump(silent ? 1001ms : 5001ms);
        std::vector<U32> pupils;
        for (int i = 0; i < 12; ++i) {
            EXPECT_TRUE(mayEnter(rig.house->listener, rig.house->peers, "10.0.0.1", rig.now));
            pupils.push_back(rig.guest("Ann", "10.0.0.1").id);
        }
        for (const U32 pupil : pupils) EXPECT_EQ(rig.dropReason(pupil), "");
    }
}

// Connections in the lobby, or among the watchers of a match, without clients behind them.
struct Crowd {
    Rig rig;
    Room* watched = nullptr;

    Peer& enters(const std::string& address) {
        Peer& peer = addPeer(rig.house->peers, net::Conn(platform::socketPair().first), address, rig.now);
        peer.state = PeerState::Lobby;
        if (watched) enter(*watched, peer, noSeat);
        return peer;
    }
    Peer& many(int count, const char* address) {
        while (--count > 0) enters(address);
        return enters(address);
    }
    void ease(Millis later) {
        rig.now += later;
        easeCrowding(rig.house->peers, rig.house->rooms, rig.now);
    }
};

TEST(Crowding, WhoHasTheMostGivesWay) {
    for (const bool watching : {false, true}) {
        Crowd crowd;
        const std::vector<Bot*> players = crowd.rig.game(2);
        const Peer& household = crowd.many(8, "10.0.0.1");
        if (watching) crowd.watched = &crowd.rig.roomOf(*players[0]);
        const Peer& greedy = crowd.many(246, "10.0.0.2");
        crowd.watched = nullptr;
        crowd.ease(5s);
        EXPECT_FALSE(greedy.hasFailed()) << "there is room for all";
        const Peer& newcomer = crowd.enters("10.0.0.3");
        crowd.ease(0s);
        EXPECT_TRUE(greedy.hasFailed());
        EXPECT_FALSE(newcomer.hasFailed() || household.hasFailed());
    }
}

std::string addressIn(int household) { return formatted("2001:db8:0:%x00::1", household); }

TEST(Crowding, ASubscriberWithAWholeNetworkGivesWayToAStranger) {
    Crowd crowd;
    const Peer& household = crowd.many(9, "10.0.0.1");
    for (int i = 0; i < 247; ++i) crowd.enters(addressIn(i));
    const Peer& last = crowd.enters(addressIn(247));
    crowd.ease(5s);
    EXPECT_TRUE(last.hasFailed() && !household.hasFailed());
}

TEST(Crowding, AmongNeighboursTheLargestHouseholdGivesWay) {
    Crowd crowd;
    const Peer& greedy = crowd.many(256, addressIn(1).c_str());
    const Peer& neighbour = crowd.enters(addressIn(2));
    crowd.ease(5s);
    EXPECT_TRUE(greedy.hasFailed() && !neighbour.hasFailed());
}

TEST(Crowding, AServerFullOfPeopleGivesWhoComesTheTimeToReturnToHisMatch) {
    Crowd crowd;
    for (int i = 0; i < 256; ++i) crowd.enters("10.0.1." + std::to_string(i));
    crowd.ease(5s);
    const Peer& newcomer = crowd.enters("10.0.0.1");
    crowd.ease(4999ms);
    EXPECT_FALSE(newcomer.hasFailed());
    crowd.ease(1ms);
    EXPECT_TRUE(newcomer.hasFailed());
}

TEST(Backlogs, TheLargestAreShedFirst) {
    Peers peers;
    const auto add = [&](std::size_t unsent) -> Peer& {
        Peer& peer = addPeer(peers, net::Conn(platform::socketPair().first), "", {});
        peer.conn.send(Msg::TickBundle, Bytes(unsent - net::frameHeadSize));
        return peer;
    };
    add(4 * mib + 1);
    for (int i = 0; i < 17; ++i) add(4 * mib);
    shedBacklogs(peers);
    EXPECT_EQ(peers.find(1)->closeReason, "send backlog exceeded");
    EXPECT_EQ(peers.find(17)->closeReason, "");
    EXPECT_EQ(peers.find(18)->closeReason, "server send backlog exceeded");
}

}  // namespace
}  // namespace vh::srv
