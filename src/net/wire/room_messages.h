#pragma once

#include "net/wire/room.h"

#include <vector>

// What is said in the lobby and in a room. RoomUpdate is a RoomState and SetGameOptions are GameOptions; Kick
// and MoveSeat are a seat.
namespace vh::net {

// CreateGame: what it takes to open a room.
struct NewRoom {
    std::string name;
    std::string password = {};
    std::string map;
    std::string mission = {};  // empty for an ordinary game
    GameOptions options = {};
    std::uint8_t seats = seatCount;
    bool watch = false;     // The host takes no seat.
    bool unlisted = false;  // The room stays out of the list of games.

    static void fields(auto& m, auto& visit) {
        visit(m.name, m.password, m.map, m.mission, m.options, m.seats, m.watch, m.unlisted);
    }
};

// JoinGame and Spectate
struct EntryRequest {
    std::uint32_t gameId = 0;
    std::string password;

    static void fields(auto& m, auto& visit) { visit(m.gameId, m.password); }
};

struct JoinResult {
    bool joined = false;
    std::uint8_t seat = 0;
    std::string text;  // why not
    std::uint32_t revision = 0;

    static void fields(auto& m, auto& visit) { visit(m.joined, m.seat, m.text, m.revision); }
};

// One line of the server's list of games.
struct GameInfo {
    std::uint32_t id = 0;
    std::string name, map;
    std::uint8_t players = 0, capacity = 0;
    bool running = false, locked = false;
    std::uint32_t ageSeconds = 0;
    bool watchable = false;  // The host lets others watch.

    static void fields(auto& m, auto& visit) {
        visit(m.id, m.name, m.map, m.players, m.capacity, m.running, m.locked, m.ageSeconds, m.watchable);
    }
};

// GameList. Of a damaged one those games are read that come before the damage.
void put(Writer& writer, const std::vector<GameInfo>& games);
void get(Reader& reader, std::vector<GameInfo>& games);

// SetSlot: a seat as the host or its player wants it.
struct SeatRequest {
    std::uint8_t seat = 0;
    SeatKind kind = SeatKind::Open;
    std::uint8_t side = 0, colour = 0, team = 0, ready = 0;
    AiLevel aiLevel = AiLevel::Normal;
    std::uint32_t revision = 0;  // of the room that the player has seen: `ready` counts only for that

    static void fields(auto& m, auto& visit) {
        visit(m.seat, m.kind, m.side, m.colour, m.team, m.ready, m.aiLevel, m.revision);
    }
};

// SetRoomMap
struct MapChoice {
    std::uint32_t number = 0;  // counted by the host's program, from 1
    std::string map;
    std::uint8_t seats = 0;
    bool scenario = false;
    std::uint8_t startMode = fixedStarts;

    static void fields(auto& m, auto& visit) { visit(m.number, m.map, m.seats, m.scenario, m.startMode); }
};

// SetRoomInfo
struct InfoRequest {
    enum What : std::uint8_t { Name = 1, Password = 2 };

    std::uint8_t what = 0;
    std::string name, password;

    static void fields(auto& m, auto& visit) { visit(m.what, m.name, m.password); }
};

enum class RoomRequest : std::uint8_t { None, MapChange, Info };

// RoomRefused
struct RoomRefusal {
    RoomRequest request = RoomRequest::None;
    std::uint32_t number = 0;  // of a MapChoice
    std::string text;

    static void fields(auto& m, auto& visit) { visit(m.request, m.number, m.text); }
};

// Chat, from a client
struct ChatRequest {
    std::string text;
    std::uint16_t seats = 0;  // one bit for each that is to hear it
    bool toWatchers = false;

    static void fields(auto& m, auto& visit) { visit(m.text, m.seats, m.toWatchers); }
};

// Chat, from the server
struct ChatMessage {
    std::string sender, text;

    static void fields(auto& m, auto& visit) { visit(m.sender, m.text); }
};

}  // namespace vh::net
