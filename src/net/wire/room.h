#pragma once

#include "net/wire/command.h"

#include <array>
#include <cstdint>
#include <string>

namespace vh::net {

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
    std::uint8_t startMode = 0;           // start places: 0 = fixed, 1 = random, 2 = by slot
    std::uint8_t fog = 1;                 // 0 = not explored, 1 = explored, 2 = full vision
    std::uint8_t losTrue = 1;             // hills block the view
    std::uint8_t pathfindingMode = 0;     // 0 = Retail, 4 = Rirozo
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
};

void put(Writer& writer, const GameOptions& options);
void put(Writer& writer, const SlotInfo& seat);
void put(Writer& writer, const RoomState& room);

// An unknown pathfinding mode is stored, for the refusal to name it, and fails the reader.
void get(Reader& reader, GameOptions& options);
void get(Reader& reader, SlotInfo& seat);
void get(Reader& reader, RoomState& room);

}  // namespace vh::net
