#pragma once

#include "net/link/conn.h"
#include "net/wire/sign_in_messages.h"

#include <deque>
#include <future>
#include <optional>

namespace vh::net {

enum class SessionState : std::uint8_t {
    Idle,       // never connected
    Handshake,  // Hello is sent; a sign-in may be running
    Lobby,
    InRoom,
    Starting,  // the game was announced, and no tick has come yet
    Playing,
    Closed,
};

// Blocks for the look-up, the time limit and the handshake. A failure stands in the result's `error`.
Conn dial(const std::string& host, std::uint16_t port, int timeoutMs);
// Does it on a thread of its own. Whoever no longer wants the answer drops the future, which waits for
// nothing: a silent server would hold the player for many seconds.
std::future<Conn> dialAside(const std::string& host, std::uint16_t port, int timeoutMs);

// The session's connection: where it leads, how far the session has come, how fast the server answers and
// whether it still does. The other parts of the session send through it. Times are milliseconds of the
// caller's clock.
class ServerLine {
  public:
    Conn conn;
    SessionState state = SessionState::Idle;
    std::string error;         // why the session closed; a map that failed is reported here too
    bool wasViolated = false;  // It closed because the server broke the protocol.
    std::string host;
    std::uint16_t port = 0;
    std::uint64_t dataHash = 0;  // The application sets the digest of its data before it connects.
    std::string playerName;      // as asked for, and after the welcome as the server gave it
    std::uint32_t clientId = 0;

    std::uint64_t now = 0;  // of the latest poll or connect
    std::uint64_t previousPollMs = 0;
    std::uint64_t lastRecvMs = 0;
    std::uint64_t lastDrainMs = 0;  // when a poll last found nothing more to read

    bool rttProbe = false;    // The match sets this to have the round trip measured every second.
    float smoothedRttMs = 0;  // 0 until a probe has come back
    std::optional<std::uint64_t> minRttMs;

    // Starts afresh on what `dial` has returned, and says Hello. Returns false when that is no connection.
    bool open(Conn dialled, std::uint64_t nowMs);
    // An earlier cause stays in `error`.
    void close(std::string_view cause);
    void protocolViolation(std::string_view what);

    bool isOpen() const { return state != SessionState::Idle && state != SessionState::Closed; }
    bool isInGame() const { return state == SessionState::Starting || state == SessionState::Playing; }
    bool isInRoomOrGame() const { return state == SessionState::InRoom || isInGame(); }
    std::uint64_t msSinceRecv(std::uint64_t nowMs) const {
        return lastRecvMs == 0 || nowMs < lastRecvMs ? 0 : nowMs - lastRecvMs;
    }

    void send(Msg type, ByteView payload = {}) { conn.send(type, payload); }
    // For what must not wait for the next poll, which is the one to close the session after a failure.
    void flushNow();

    void sendPing();
    // Pings unless one is under way or the last is less than `intervalMs` old.
    void pingEvery(std::uint64_t intervalMs);
    // Returns when the ping that it answers was sent.
    std::optional<std::uint64_t> onPong();
    std::optional<std::uint64_t> oldestPing() const;

    // The server answers in order, so all that it has said about a room that we leave comes before the answer
    // to a ping that we send now. Until then `isStale` holds.
    void disregardUntilPong();
    bool isStale() const { return staleUntilPongs != 0; }

    // A server that talks but leaves a request unanswered times out like a silent one.
    void awaitAnswer() { askedAtMs = now; }
    void answered() { askedAtMs.reset(); }

    // Moves the clock on. Time in which the application did not poll is not held against the server.
    void advance(std::uint64_t nowMs);
    // Pings a quiet server, and closes the session when it has been silent for longer than `limitMs`.
    void keepAlive(std::uint64_t limitMs);

  private:
    std::deque<std::uint64_t> pingsInFlight;  // when they were sent
    std::uint64_t lastPingMs = 0;
    std::size_t staleUntilPongs = 0;
    std::optional<std::uint64_t> askedAtMs;
};

}  // namespace vh::net
