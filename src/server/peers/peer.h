#pragma once

#include "net/link/conn.h"
#include "net/wire/sign_in_messages.h"
#include "server/limits/budgets.h"

#include <cstdint>
#include <optional>
#include <string>

namespace vh::srv {

// Both count from 1 and are never used again, so 0 can stand for nobody and nowhere, as it does on the wire.
using PeerId = std::uint32_t;
using RoomId = std::uint32_t;

enum class PeerState : std::uint8_t { Hello, SigningIn, Lobby, InRoom };

// A sign-in that has got its challenge.
struct Challenge {
    enum class Awaits : std::uint8_t { Proof, Registration, Disk };

    Awaits awaits = Awaits::Proof;
    std::string name;  // as the client sent it
    Bytes clientNonce, serverNonce, salt;
    std::uint32_t iterations = 0;
};

// What one connection has used in its current second, and how often it may cause a line or an answer.
struct Usage {
    RateWindow requests, inputBytes, inputWork, uploadBytes;
    RateWindow voiceMessages, voiceFrames, voiceBytes;
    Damper commandLine, orderLine, voiceLine, modRefusal;
    std::uint64_t droppedCommands = 0, droppedOrders = 0, droppedVoice = 0;
};

// One connection. What it is and has within a room lies in the room's Member, and goes when it leaves.
struct Peer {
    PeerId id = 0;
    net::Conn conn;
    std::string address;
    std::string name;     // as other players see it
    std::string ownName;  // as a guest gives it; the others may see it with a number
    std::string account;  // empty for a guest
    PeerState state = PeerState::Hello;
    RoomId room = 0;
    Time acceptedAt, lastHeard;
    bool hasSpoken = false;  // A byte has arrived, be it of the TLS handshake.
    Time lastPing = {};
    std::optional<Challenge> challenge;
    Usage usage;
    LogLimiter* logLimiter = nullptr;  // the server's
    std::uint32_t lastTransfer = 0;    // the number of the latest upload that the server asked for
    bool listensToVoice = false;
    // While its room's game is being built a peer is neither read nor dropped, so the room stays as it is.
    bool onHold = false;
    std::string closeReason;

    void send(net::Msg type, ByteView payload = {}) { conn.send(type, payload); }

    // Marks the connection to be dropped at the end of this turn. The first reason stays.
    void close(std::string_view reason) {
        if (!hasFailed()) closeReason = reason;
    }
    bool hasFailed() const { return !closeReason.empty() || !conn.error.empty(); }
};

// Logs a line that this client can cause as often as it likes. Past the server's limit it is left out.
void logBy(const Peer& peer, const std::string& line);

// Tells the client that it is refused. The second form also closes the connection.
void sendReject(Peer& peer, const std::string& text);
void rejectAndClose(Peer& peer, const std::string& text, std::string_view reason);

// The program signs its own lines of chat with such a name, so no player may have it.
bool isReservedName(std::string_view name);

// The keys under which a peer counts in budgets and throttles.
std::string addressKey(const Peer& peer);
std::string userKey(std::string_view account);
// The account's if there is one, so that guests are told apart from the players beside them.
std::string budgetKey(const Peer& peer);

inline bool isReadWhole(const net::Reader& reader) { return reader.ok && reader.left() == 0; }

}  // namespace vh::srv
