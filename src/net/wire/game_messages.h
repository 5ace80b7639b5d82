#pragma once

#include "net/wire/room.h"

#include <vector>

// What is said about a game that runs. TickBundle is a bundle, and Commands are a 32-bit number and so many
// commands. LoadProgress, SetPause, GameSpeed and MissionOutcome are one byte.
namespace vh::net {

// GameStarting is the room's state, with this behind it.
struct GameStart {
    std::uint8_t seat = watcherSeat;
    std::uint32_t seed = 0;
    std::uint64_t resumeToken = 0;
    std::uint32_t ticksPlayed = 0;

    static void fields(auto& m, auto& visit) { visit(m.seat, m.seed, m.resumeToken, m.ticksPlayed); }
};

// Loaded: what the client has built, for the server to compare. A 0 is not compared.
struct LoadReport {
    std::uint64_t dataHash = 0, mapDigest = 0;

    static void fields(auto& m, auto& visit) { visit(m.dataHash, m.mapDigest); }
};

// StateHash: what a player has after the tick. The server compares it at every 30th.
constexpr std::uint32_t ticksPerStateCheck = 30;
struct StateCheck {
    std::uint32_t tick = 0;
    std::uint64_t hash = 0;

    static void fields(auto& m, auto& visit) { visit(m.tick, m.hash); }
};

// Progress
struct ProgressReport {
    std::uint32_t simulated = 0;  // the latest tick
    std::uint32_t delayMs = 0;
    std::uint32_t received = 0;

    static void fields(auto& m, auto& visit) { visit(m.simulated, m.delayMs, m.received); }
};

// Every message of a selection order begins with the order's number, of 32 bits. Behind it OrderBegin has
// this, OrderMembers up to `membersPerMessage` members, OrderCommit the next record, and OrderCancel nothing.
struct OrderHead {
    Command templateCommand;
    OrderShape shape = OrderShape::Exact;
    std::uint32_t members = 0;

    static void fields(auto& m, auto& visit) { visit(m.templateCommand, m.shape, m.members); }
};
constexpr std::size_t membersPerMessage = 2048;
struct OrderEnd {
    std::uint32_t members = 0;
    std::uint64_t digest = 0;

    static void fields(auto& m, auto& visit) { visit(m.members, m.digest); }
};

// InputDropped: input that came too late was a number of commands, or the selection order of this number.
struct DroppedInput {
    std::uint32_t commands = 0;
    std::uint32_t orderNumber = 0;

    static void fields(auto& m, auto& visit) { visit(m.commands, m.orderNumber); }
};

// ResumeSeat
struct ResumeRequest {
    std::uint32_t gameId = 0;
    std::uint64_t token = 0;
    std::uint32_t fromTick = 0;  // the first that the player lacks

    static void fields(auto& m, auto& visit) { visit(m.gameId, m.token, m.fromTick); }
};

struct ResumeGrant {
    std::uint8_t seat = 0;
    std::uint64_t token = 0;  // for the next time
    std::uint32_t fromTick = 0, serverTick = 0;

    static void fields(auto& m, auto& visit) { visit(m.seat, m.token, m.fromTick, m.serverTick); }
};

enum class SeatEvent : std::uint8_t { Back, Disconnected, Loaded, Loading };

// SeatEvent
struct SeatNews {
    std::uint8_t seat = 0;
    SeatEvent event = SeatEvent::Back;
    std::uint32_t value = 0;  // percent, while the seat is loading

    static void fields(auto& m, auto& visit) { visit(m.seat, m.event, m.value); }
};

// Waiting: the seats for which the game waits, and how the receiver stands.
struct WaitNews {
    struct Wait {
        std::uint8_t seat = 0;
        std::uint32_t leftMs = 0;

        static void fields(auto& m, auto& visit) { visit(m.seat, m.leftMs); }
    };

    std::vector<Wait> waits;
    bool isForReceiver = false;
    std::uint32_t receiverLeftMs = 0;  // of the time for which a game waits for the receiver
};
void put(Writer& writer, const WaitNews& news);
void get(Reader& reader, WaitNews& news);

// Desync
struct DesyncNews {
    std::uint32_t tick = 0;
    std::string text;

    static void fields(auto& m, auto& visit) { visit(m.tick, m.text); }
};

constexpr std::uint8_t noWinner = 255;

struct GameOver {
    std::uint32_t tick = 0;
    std::uint8_t winner = noWinner;  // a team

    static void fields(auto& m, auto& visit) { visit(m.tick, m.winner); }
};

}  // namespace vh::net
