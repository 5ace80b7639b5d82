#pragma once

#include "server/game/game.h"
#include "server/game/inbox.h"
#include "server/limits/throttle.h"
#include "server/packages/transfer.h"

#include <list>

namespace vh::srv {

// How far a client has come in its game.
struct Progress {
    std::uint32_t simulated = 0, received = 0;
    Time simulatedAt;                      // when it was last heard to have played more
    std::uint32_t lead = longestLead;      // The game may run so many ticks ahead of `simulated`.
    std::optional<std::uint32_t> delayMs;  // The lowest that it has reported lately.
    std::uint8_t loadPercent = 0;
    Time loadedMoreAt;
    bool loaded = false;    // It can play ticks.
    bool reported = false;  // It has said so on this connection, which counts only once.

    bool holdsBack(std::uint32_t tick) const { return std::uint64_t{simulated} + lead < tick; }
    void noteSimulated(std::uint32_t tick, Time now) {
        if (tick <= simulated) return;
        simulated = tick;
        simulatedAt = now;
    }
};

struct Voice {
    bool talking = false;
    std::uint32_t relayed = 0;
    // Voice to a member that lags is paused, for longer with every pause that follows soon after another.
    bool paused = false;
    unsigned strikes = 0;
    std::optional<Time> pausedAt;
    Time resumesAt;
};

// A connection within a room. All that it has there lies here, so taking the member out leaves nothing
// behind.
struct Member {
    Member(Peer& connection, int place) : peer(connection), seat(place) {}

    Peer& peer;
    int seat;
    PerKind<Transfer> transfers;
    std::optional<Bytes> deferredMapOffer;  // It waits until the host's game mods are through.
    Progress progress;
    std::optional<std::uint32_t> nextLogTick;  // While this is set the member gets the log and no live ticks.
    Inbox inbox;
    Voice voice;

    bool isWatcher() const { return seat == noSeat; }
    std::uint8_t seatOnWire() const {
        return isWatcher() ? net::watcherSeat : static_cast<std::uint8_t>(seat);
    }
};

// A referee that is being built. Its worker stays on as the game's.
struct Start {
    std::unique_ptr<Worker> worker;
    Task<std::shared_ptr<Referee>> referee;
    Time since;
    Patience patience;
};

// A room is in its lobby until it has a `start`, which turns into a `game` or leads back to the lobby.
struct Room {
    RoomId id = 0;
    std::string name, password;
    std::string map, mission;
    net::GameOptions options;
    bool unlisted = false;
    Time createdAt;
    std::uint32_t seed = 0;

    // Only a running game can be without a host: while its player is away, or when nobody is left.
    PeerId host = 0;
    Party party;    // Whose share of the server it takes: its host's, or that of whoever started the game.
    Throttle door;  // Keeps out those who guess the password, and for a moment those whom the host removed.
    int capacity = net::seatCount;  // The seats from here on are closed.
    std::array<net::SlotInfo, net::seatCount> seats;
    // A seated member's seat is always human. A human seat without a member is that of a player who is away.
    std::list<Member> members;

    // A player can only be ready for the revision that it has seen.
    std::uint32_t revision = 1;
    std::uint8_t changeFlags = 0;
    std::uint32_t mapRequest = 0;

    PerKind<PackagePtr> packages;
    std::optional<Start> start;
    std::unique_ptr<Game> game;
    std::shared_ptr<platform::AllocCount> memory;  // of the start and the game

    bool hasStarted() const { return start || game; }
    bool isOver() const { return game && game->isOver(); }
    bool isRunning() const { return hasStarted() && !isOver(); }
    bool isHost(const Member& member) const { return member.peer.id == host; }
    bool hasWatchers() const;
    int count(net::SeatKind kind) const;
    int occupiedSeats() const { return count(net::SeatKind::Human) + count(net::SeatKind::Ai); }

    // Null when there is none.
    Member* seated(int seat);
    Member* member(PeerId peer);

    // True for a seat of a running game that a person plays and has not lost. Only such a seat is waited for.
    bool isInPlay(int seat) const;
};

// A job that never ended. It still takes a processor and memory, so it counts for the party that caused it.
struct GivenUp {
    Party party;
    std::function<bool()> hasEnded;
};

struct Rooms {
    Rooms(const Options& serverOptions, std::shared_ptr<const DataSet> installation, Runner& jobs);

    const Options& options;
    std::shared_ptr<const DataSet> data;
    std::vector<std::string> aiNames;
    Runner& runner;

    std::map<RoomId, Room> all;
    RoomId lastId = 0;
    std::size_t sharedAmong = 0;  // The log last said how so many games share the simulation threads.
    std::vector<GivenUp> givenUp;
    Time threadWantedUntil;  // Until then the running games share the threads with one that found none.

    Room* find(RoomId id);
    std::size_t running() const;

    // Each returns the refusal, or nothing. One party may have half of the rooms and of the running games.
    std::string whyNoRoom(const Party& party) const;
    std::string whyNoStart(const Party& party) const;
};

// A message from a peer in the lobby, and one from a member of a room, each with what its handler may use.
struct LobbyRequest {
    Rooms& rooms;
    SharedBudgets& budgets;
    Peer& from;
    ByteView payload;
    Time now;
};
struct Request {
    Rooms& rooms;
    Peers& peers;
    Uploads& uploads;
    Room& room;
    Member& from;
    net::Msg type;
    ByteView payload;
    Time now;
};

// A number that nobody can guess, and never 0.
std::uint64_t randToken();

}  // namespace vh::srv
