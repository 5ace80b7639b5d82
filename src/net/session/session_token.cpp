/*
 * Ends sign-in tokens at the servers that issued them, each over a short connection of its own,
 * and supplies the one routine that puts a token into a frame. A token being replaced is parked in
 * the retired list; revocation takes the current one first and then that list, all against a
 * single deadline. A token whose turn comes too late is passed over.
 */
#include "net/session/session_token.h"

#include "net/link/crypto.h"
#include "net/session/server_line.h"
#include "platform/wall_clock.h"

#include <algorithm>

namespace vh::net {

namespace {

constexpr std::uint64_t tokenLifeMs = 12 * 3600 * 1000;
constexpr std::uint64_t revocationBudgetMs = 3000;
constexpr int stepLimitMs = 1000;

void awaitVerdict(Conn& conn, std::uint64_t deadlineMs, WallClock& clock) {
    while (clock.ms() < deadlineMs && conn.flushWrite() && conn.recv() && !conn.peerClosed) {
        // Frames of other types are read and ignored, since the server may greet us before it
        // answers.
        for (Frame frame; conn.poll(frame);)
            if (frame.type == Msg::AuthResult || frame.type == Msg::Reject) return;
        clock.sleep(std::chrono::milliseconds(5));
    }
}

void revokeOne(const SessionToken& token, std::uint64_t dataHash, std::uint64_t deadlineMs,
               WallClock& clock) {
    if (token.secret.empty() || clock.ms() >= deadlineMs || clock.ms() - token.issuedAtMs >= tokenLifeMs)
        return;
    Conn conn;
    if (!conn.connect(token.host, token.port, stepLimitMs) || !conn.isTls()) return;
    conn.send(Msg::Hello, written(Hello{.dataHash = dataHash, .name = token.user}));
    sendToken(conn, Msg::RevokeToken, token);
    // One server gets at most a second here, and less near the end of the budget: with 400 ms
    // left, the wait is 400 ms.
    awaitVerdict(conn, std::min(deadlineMs, clock.ms() + stepLimitMs), clock);
}

}  // namespace

void SessionToken::retire() {
    if (!secret.empty()) retired.push_back({host, port, user, std::move(secret), issuedAtMs, {}});
}

void sendToken(Conn& conn, Msg type, const SessionToken& token) {
    Bytes payload = written(TokenLogin{token.user, token.secret});
    conn.send(type, payload);
    crypto::wipe(payload);
}

void revokeSessionToken(SessionToken& token, std::uint64_t dataHash, WallClock& clock) {
    const std::uint64_t deadlineMs = clock.ms() + revocationBudgetMs;
    revokeOne(token, dataHash, deadlineMs, clock);
    for (const SessionToken& earlier : token.retired) revokeOne(earlier, dataHash, deadlineMs, clock);
    token.secret.clear();
    token.retired.clear();
}

}  // namespace vh::net
