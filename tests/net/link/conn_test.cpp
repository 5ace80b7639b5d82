#include "net/link/conn.h"

#include "net/link/lan.h"
#include "net/wire/serializer.h"
#include "platform/poll_set.h"

#include <gtest/gtest.h>
#include <thread>

namespace vh::net {
namespace {

using namespace std::chrono_literals;

platform::Deadline patience() { return std::chrono::steady_clock::now() + 60s; }

struct Framing : testing::Test {
    platform::Socket raw;
    Conn conn;
    Frame frame;

    Framing() {
        auto ends = platform::socketPair();
        raw = std::move(ends.first);
        conn = Conn(std::move(ends.second));
    }

    void arrive(ByteView bytes) {
        while (!bytes.empty()) {
            bytes = bytes.subspan(raw.send(bytes).bytes);
            ASSERT_TRUE(conn.recv());
        }
    }
};

TEST_F(Framing, CutsFramesHoweverTheyArrive) {
    for (const std::uint8_t byte : Bytes{3, 0, 0, 0, 15, 7, 8}) {
        EXPECT_FALSE(conn.poll(frame));
        arrive({&byte, 1});
    }
    arrive(Bytes{1, 0, 0, 0, 4, 1, 0, 0, 0, 5});
    raw = {};
    EXPECT_TRUE(conn.recv() && conn.peerClosed);
    ASSERT_TRUE(conn.poll(frame));
    EXPECT_EQ(frame.payload, (Bytes{7, 8}));
    EXPECT_TRUE(conn.poll(frame) && frame.type == Msg::Ping && frame.payload.empty());
    EXPECT_TRUE(conn.poll(frame) && frame.type == Msg::Pong);
    EXPECT_FALSE(conn.poll(frame));

    conn.send(Msg::Pong);
    EXPECT_FALSE(conn.flushWrite());
    EXPECT_TRUE(conn.error.starts_with("send failed: "));
}

TEST_F(Framing, TakesTheLargestFrameAndRefusesTheNextByItsLength) {
    Writer stream;
    stream.u32(262144);
    stream.raw(Bytes(262144));
    stream.u32(262145);
    arrive(stream.payload);
    EXPECT_TRUE(conn.poll(frame));
    EXPECT_FALSE(conn.poll(frame));
    EXPECT_EQ(conn.error, "oversized/empty frame");
}

TEST_F(Framing, RefusesAnEmptyFrame) {
    arrive(Bytes(4));
    EXPECT_FALSE(conn.poll(frame));
    EXPECT_EQ(conn.error, "oversized/empty frame");
}

TEST_F(Framing, BoundsWhatWaitsToBeSent) {
    const Bytes payload(262144 - frameHeadSize);
    for (int i = 0; i < 128; ++i) conn.send(Msg::MapChunk, payload);
    EXPECT_EQ(conn.error, "");
    EXPECT_FALSE(conn.sendLow(Msg::VoiceUp, {}));
    conn.send(Msg::Ping);
    EXPECT_EQ(conn.error, "send backlog exceeded");
    EXPECT_EQ(conn.unsent(), 32U << 20);
}

TEST_F(Framing, VoiceYieldsToTheGameAndLosesItsOldest) {
    Conn peer(std::move(raw));
    for (std::uint8_t i = 0; i < 17; ++i) conn.sendLow(Msg::VoiceUp, Bytes(300, i));
    conn.send(Msg::Commands, Bytes(4000));
    EXPECT_EQ(conn.lowDropped, 1U);
    ASSERT_TRUE(conn.flushWrite() && conn.flushWrite());
    EXPECT_TRUE(conn.lowHeld && !conn.wantWrite());

    Bytes firstBytes;
    while (firstBytes.size() < 17 && conn.flushWrite() && peer.recv())
        while (peer.poll(frame)) firstBytes.push_back(frame.payload[0]);
    EXPECT_EQ(firstBytes, (Bytes{0, 1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16}));
}

TEST(Listening, NamesPeersPlainlyAndKeepsItsPort) {
    std::string error;
    const std::uint16_t port = platform::portForProgram();
    platform::Socket listener = platform::listenOn(port, error, platform::Reach::Anywhere);
    EXPECT_FALSE(platform::listenOn(port, error, platform::Reach::Anywhere));
    EXPECT_EQ(error, "bind failed: another program has the port");

    Conn client;
    ASSERT_TRUE(client.connect("127.0.0.1", port, 60000));
    ASSERT_TRUE(platform::waitFor(listener, platform::Interest::Read, patience()));
    EXPECT_EQ(platform::acceptFrom(listener).address, "127.0.0.1");

    listener = {};
    Conn late, nameless;
    EXPECT_FALSE(late.connect("localhost", port, 60000) || nameless.connect("tls://", port, 60000));
    EXPECT_EQ(late.error, "connect failed to localhost");
    EXPECT_EQ(nameless.error, "cannot resolve ");
    EXPECT_TRUE(platform::listenOn(port, error, platform::Reach::Anywhere)) << "a server can restart at once";
}

TEST(PollSet, AWakerEndsTheWaitUntilItIsDrained) {
    const platform::Waker waker;
    platform::PollSet set;
    const std::size_t index = set.add(waker.handle(), platform::Interest::Read);
    std::thread([&] {
        for (int i = 0; i < 2000; ++i) waker.wake();
    }).join();
    EXPECT_TRUE(set.wait(60s) && set.at(index).readable);
    waker.drain();
    EXPECT_TRUE(set.wait(0s) && !set.at(index).readable);
}

TEST(Lan, ListsEachServerOnceUntilItFallsSilent) {
    const std::uint16_t port = platform::portForProgram();
    LanListener listener;
    ASSERT_TRUE(listener.open(port));
    LanAnnounce room;
    room.protocol = protocolNumber;
    room.serverId = 1;
    room.port = 7677;
    LanBeacon(port).send(room);
    for (const auto end = patience(); listener.games.empty() && std::chrono::steady_clock::now() < end;)
        listener.poll(500);
    ASSERT_EQ(listener.games.size(), 1U);

    listener.games.clear();
    listener.heard(room, "127.0.0.1", 900);
    listener.heard(room, "10.0.0.5", 900);
    // Our own server calls each network that we are in, and we hear it from every card.
    for (const platform::Network& network : platform::networks(port))
        listener.heard(room, network.own.host(), 900);
    room.players = 2;
    listener.heard(room, "127.0.0.1", 1000);
    EXPECT_EQ(listener.games[0].address, "10.0.0.5");
    EXPECT_EQ(listener.games[0].players, 2);

    // A neighbour repeats the number, to have our friends and their passwords come to him.
    LanAnnounce copy = room;
    copy.port = 666;
    listener.heard(copy, "10.0.0.5", 900);
    listener.heard(room, "10.0.0.66", 900);
    EXPECT_EQ(listener.games.size(), 3U);
    EXPECT_EQ(listener.games[0].address, "10.0.0.5");
    EXPECT_EQ(listener.games[0].port, 7677);
    listener.expire(4401);

    for (room.serverId = 2; room.serverId < 100; ++room.serverId) listener.heard(room, "10.0.0.6", 999);
    listener.heard(room, "10.0.0.8", 1000);
    EXPECT_EQ(listener.games.back().address, "10.0.0.8") << "one neighbour cannot hide the others";
    for (room.serverId = 2; room.serverId < 100; ++room.serverId)
        listener.heard(room, "10.0.1." + std::to_string(room.serverId), 999);
    EXPECT_EQ(listener.games.size(), 64U);
    listener.expire(4500);
    EXPECT_EQ(listener.games.size(), 2U);
    room.protocol = protocolNumber - 1;
    listener.heard(room, "10.0.0.7", 4501);
    listener.expire(4501);
    EXPECT_TRUE(listener.games.empty());
}

TEST(Lan, AServerOnTwoNetworksThatWeShareIsListedOnce) {
    LanListener listener;
    for (const std::uint8_t network : {1, 2})
        listener.networks.push_back(
            {platform::SocketAddress::ipv4({10, network, 0, 2}, lanPort), {}, {255, 255, 0, 0}});
    LanAnnounce room;
    room.protocol = protocolNumber;
    for (const char* const address : {"10.1.0.7", "10.2.0.7"}) listener.heard(room, address, 1000);
    ASSERT_EQ(listener.games.size(), 1U);
    EXPECT_EQ(listener.games[0].address, "10.1.0.7");
    listener.expire(4501);
    listener.heard(room, "10.2.0.7", 4501);
    EXPECT_EQ(listener.games.size(), 1U) << "the first network is gone";
}

}  // namespace
}  // namespace vh::net
