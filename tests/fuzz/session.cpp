/*
 * Runs a client session over a socket pair against a server that the input plays. Each step either
 * sends a frame from the far end or lets act() do something as the player, then flushes and polls
 * before the next step begins. The room before and after the step is compared to build a change
 * note. Two rules are checked after each poll: the own seat stays below seatCount, and during a
 * game the recording has exactly nextTick ticks.
 */
#include "net/session/mp_client.h"
#include "net/session/room_changes.h"

namespace {

using namespace vh::net;

// Numbers that no message has stand for what the player does.
enum Action : std::uint8_t {
    // Types above Wait reach the default case of act(), so such a step does nothing but poll.
    SetLogin = 100,
    Join,
    Watch,
    Create,
    Leave,
    Start,
    ChangeMap,
    Talk,
    Report,
    Wait
};

void act(MpClient& session, std::uint8_t action, vh::ByteView payload, std::uint64_t& nowMs) {
    const std::string text(payload.begin(), payload.end());
    switch (action) {
        case SetLogin:
            return session.signIn.setLogin("Ann", vh::Secret(text));
        case Join:
            return session.lobby.joinGame(1, text);
        case Watch:
            return session.lobby.spectate(1, text);
        case Create:
            return session.createGame({.name = "Room", .map = text});
        case Leave:
            return session.leaveGame();
        case Start:
            return session.lobby.startGame();
        case ChangeMap:
            session.map.setRoomMap(text, 2, false, 0);
            return;
        case Talk:
            session.voice.setVoiceListen(true);
            return session.voice.sendVoice(1, everySeat, 0, payload);
        case Report:
            return session.game.sendProgress(session.game.nextTick);
        case Wait:
            // A block of 50 bytes lets 5000 ms pass, besides the 10 ms that the main loop adds at
            // each step.
            nowMs += 100 * payload.size();
            return;
        default:
            return;
    }
}

}  // namespace

// The input is a run of steps: a type and a block. Each is a frame from the server or an action, and then a
// poll.
extern "C" int LLVMFuzzerTestOneInput(const std::uint8_t* data, std::size_t size) {
    auto [near, far] = vh::platform::socketPair();
    Conn server(std::move(far));
    MpClient session;
    session.folders.dataFolder = "no such folder";
    session.line.conn = Conn(std::move(near));
    // The pair is connected from the start, so the session begins at the handshake.
    session.line.state = SessionState::Handshake;

    std::uint64_t nowMs = 0;
    for (Reader input({data, size}); input.left() > 0 && input.ok && session.line.isOpen();) {
        const std::uint8_t type = input.u8();
        const vh::Bytes payload = input.bytes();
        const RoomView before = session.room();
        if (type >= SetLogin) act(session, type, payload, nowMs);
        else server.send(static_cast<Msg>(type), payload);
        server.flushWrite();
        session.poll(nowMs += 10);
        vh::roomChangeNote(vh::roomChanges(before, session.room()), session.lobby.isHost());
        if (session.room().mySeat >= seatCount) __builtin_trap();
        if (session.line.isInGame() && session.game.recording.ticks != session.game.nextTick)
            __builtin_trap();
    }
    return 0;
}
