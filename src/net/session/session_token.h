#pragma once

#include "base/secret.h"

#include <cstdint>
#include <vector>

namespace vh {
class WallClock;
}

namespace vh::net {

class Conn;
enum class Msg : std::uint8_t;

// What a server hands out over TLS so that the player need not type the password again. Each sign-in spends
// the secret and gets the next. The application keeps it in memory for as long as it runs.
struct SessionToken {
    std::string host;
    std::uint16_t port = 0;
    std::string user;
    Secret secret;                      // empty while there is none
    std::uint64_t issuedAtMs = 0;       // when the password was last given
    std::vector<SessionToken> retired;  // no longer in use, and still to be revoked

    bool isFor(const std::string& server, std::uint16_t serverPort) const {
        return !secret.empty() && host == server && port == serverPort;
    }
    void retire();
};

// Queues the user and the secret as a frame of that type.
void sendToken(Conn& conn, Msg type, const SessionToken& token);

// Asks each server to forget the token and the retired ones, and wipes them all. It blocks for about 3
// seconds at most and reports nothing: the application calls it as it ends.
void revokeSessionToken(SessionToken& token, std::uint64_t dataHash, WallClock& clock);

}  // namespace vh::net
