#pragma once

#include "net/session/mp_client.h"
#include "tests/net/link/listener.h"
#include "tests/support/temp_folder.h"

#include <algorithm>
#include <gtest/gtest.h>

namespace vh::net {

// A payload of the given fields, each as wide as its type.
template <class... Fields>
Bytes payloadOf(const Fields&... fields) {
    Writer writer;
    const auto add = [&]<class Field>(const Field& field) {
        if constexpr (std::is_same_v<Field, RoomState>) put(writer, field);
        else if constexpr (std::is_convertible_v<Field, std::string_view>) writer.str(field);
        else if constexpr (std::is_convertible_v<Field, ByteView>) writer.bytes(field);
        else if constexpr (sizeof field == 1) writer.u8(field);
        else if constexpr (sizeof field == 2) writer.u16(field);
        else if constexpr (sizeof field == 4) writer.u32(field);
        else writer.u64(field);
    };
    (add(fields), ...);
    return std::move(writer.payload);
}
using U8 = std::uint8_t;
using U16 = std::uint16_t;
using U64 = std::uint64_t;

// A session over the loopback, whose server says what the test tells it to. Time moves only by `wait`.
struct ScriptedServer : testing::Test {
    static constexpr std::uint32_t ownId = 7, otherId = 8, roomId = 3;

    test::TempFolder cache;
    test::Listener listener;
    std::shared_ptr<TlsContext> tls;
    Conn server;
    MpClient session;
    std::uint64_t now = 1000;
    RoomState room;
    std::vector<Frame> heard;  // from the session, and not taken yet

    ScriptedServer() {
        session.folders = {cache.path / "no installation", cache.path};
        room.gameId = roomId;
        room.hostId = otherId;
        room.map = "~gen1~plain";
    }

    void meet(auto connect) {
        heard.clear();
        server = listener.meet(tls, connect);
    }
    void connect() {
        meet([&] { session.connect(tls ? "tls://127.0.0.1" : "127.0.0.1", listener.port(), "ann", now); });
    }

    // Returns when the session has handled all that the server has queued, and the server has heard the
    // answers.
    void settle() {
        server.send(Msg::Ping);
        while (!take(Msg::Pong) && session.line.isOpen()) {
            server.flushWrite();
            session.poll(now);
            listen();
        }
    }
    void say(Msg type, const Bytes& payload = {}) {
        server.send(type, payload);
        settle();
    }
    // Polls once a second, with a server that says nothing.
    void wait(std::uint64_t ms) {
        for (const std::uint64_t end = now + ms; now < end;) session.poll(now = std::min(end, now + 1000));
        listen();
    }
    void hangUp() {
        server.closeNow();
        while (session.poll(now)) {}
    }

    std::optional<Bytes> take(Msg type) {
        const auto found = std::ranges::find(heard, type, &Frame::type);
        if (found == heard.end()) return std::nullopt;
        Bytes payload = std::move(found->payload);
        heard.erase(found);
        return payload;
    }

    void welcome() { say(Msg::Welcome, payloadOf(ownId, "Ann", U8{0})); }
    void publishRoom() { say(Msg::RoomUpdate, payloadOf(room)); }
    void seat(U8 number) { say(Msg::JoinResult, payloadOf(U8{1}, number, "")); }
    void enterRoom() {
        if (session.state() != SessionState::Lobby) {
            connect();
            welcome();
        }
        session.lobby.joinGame(roomId, "");
        seat(1);
        publishRoom();
    }
    void startGame(U8 number = 1) { say(Msg::GameStarting, payloadOf(room, number, 42U, U64{777}, 0U)); }
    void sendTick(std::uint32_t tick) { say(Msg::TickBundle, payloadOf(tick, 0U, 0U)); }
    void play() {
        enterRoom();
        startGame();
        sendTick(0);
    }

  private:
    // A frame of our own behind the session's tells when all of those have come.
    void listen() {
        constexpr Msg mark{255};
        session.line.send(mark);
        while (!take(mark) && session.line.isOpen()) {
            session.line.flushNow();
            server.flushWrite();
            server.recv();
            for (Frame frame; server.poll(frame);) heard.push_back(frame);
        }
    }
};

}  // namespace vh::net
