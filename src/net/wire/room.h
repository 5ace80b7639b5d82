#pragma once

#include "net/wire/command.h"
#include "net/wire/message.h"
#include "net/wire/pathfinding_mode.h"

#include <array>
#include <cstdint>
#include <string>

namespace vh::net {

// Stands in a message in place of a seat.
constexpr std::uint8_t watcherSeat = 255;
constexpr std::size_t longestRoomName = 32;

// The fog rule: what the players know of the map at the start.
constexpr std::uint8_t notExplored = 0, explored = 1, fullVision = 2;

// The start mode: who gets which start place of the map.
constexpr std::uint8_t fixedStarts = 0, randomStarts = 1, startsBySeat = 2;

// The rules of one game room. Readers keep them as received, for the server to correct or refuse.
struct GameOptions {
    std::uint8_t startMetal = 10;  // hundreds
    std::uint8_t startEnergy = 10;
    std::uint8_t forfeit = 0;
    std::uint8_t gameMods = 0;            // play with the host's game mods
    std::uint8_t speed = 10;              // tenths of normal speed, 1 to 110; 111 = as fast as possible
    std::uint8_t speedUnlock = 0;         // the speed may change during the match
    std::uint16_t unitCap = 2000;         // 250, 500, 1000 or 2000
    std::uint8_t commanderContinues = 0;  // the game goes on after a commander's death
    std::uint8_t stress = 0;              // starting armies: 1 = at once, 2 = in stages
    std::uint8_t startMode = fixedStarts;
    std::uint8_t fog = explored;
    std::uint8_t losTrue = 1;  // hills block the view
    std::uint8_t pathfindingMode = PathfindingMode::Retail;
    std::uint8_t doubleSight = 0;
    std::uint8_t benchmark = 0;  // level 1 to 6
    std::uint8_t allowSpectators = 1;
    std::uint8_t mapScenario = 0;  // play the map's own scenario
    std::uint8_t cheatCodes = 0;
    bool operator==(const GameOptions&) const = default;
};

enum class SeatKind : std::uint8_t { Open, Human, Ai, Closed };

enum class AiLevel : std::uint8_t {
    Defensive,
    Easy,
    Normal,
    Hard,
    Absurd,
    AbsurdlyDefensive,
    RetailMedium,
    Passive,
    RetailEasy,
    RetailHard,
};

struct SlotInfo {
    SeatKind kind = SeatKind::Open;
    std::uint8_t side = 0;
    std::uint8_t colour = 0;
    std::uint8_t team = 0;
    std::uint8_t ready = 0;
    AiLevel aiLevel = AiLevel::Normal;
    std::string name;  // empty for an AI
    bool operator==(const SlotInfo&) const = default;

    static void fields(auto& m, auto& visit) {
        visit(m.kind, m.side, m.colour, m.team, m.ready, m.aiLevel, m.name);
    }
};

// What the latest revision of a room changed, for a note to its players.
enum RoomChange : std::uint8_t {
    mapChanged = 1,
    scenarioChanged = 2,
    rulesChanged = 4,
    playersChanged = 8,
    modsChanged = 16,
    seatsMoved = 32,  // because another map has other seats
};

// A room as the server publishes it.
struct RoomState {
    std::uint32_t gameId = 0;
    std::string name;
    std::string map;      // or the id of a generated one
    std::string mission;  // empty for an ordinary game
    GameOptions options;
    std::uint32_t hostId = 0;
    bool mapReady = false;              // everyone has the map and the mods
    std::uint8_t capacity = seatCount;  // seats in use; those behind it are not
    bool hasPassword = false;
    std::uint32_t revision = 0;
    std::uint8_t changeFlags = 0;  // RoomChange
    std::uint32_t mapRequest = 0;  // the latest request for another map that was fulfilled
    std::array<SlotInfo, seatCount> slots;
    bool operator==(const RoomState&) const = default;

    static void fields(auto& m, auto& visit) {
        visit(m.gameId, m.name, m.map, m.mission, m.options, m.hostId, m.mapReady, m.capacity);
        visit(m.hasPassword, m.revision, m.changeFlags, m.mapRequest, m.slots);
    }
};

void put(Writer& writer, const GameOptions& options);
// An unknown pathfinding mode is stored, for the refusal to name it, and fails the reader.
void get(Reader& reader, GameOptions& options);

}  // namespace vh::net
