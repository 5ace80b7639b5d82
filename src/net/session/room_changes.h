#pragma once

#include "net/session/room_view.h"

#include <vector>

// The one line that tells a player what a new state of the room has changed.
namespace vh {

enum class RoomField : std::uint8_t {
    Map,
    MapScenario,
    DoubleSight,
    UnitCap,
    CommanderDeath,
    SpeedChange,
    Fog,
    LineOfSight,
    StartLocations,
    Pathfinding,
    CheatCodes,
    Spectators,
    Players,
    GameMods,
};

struct RoomChanges {
    std::uint8_t flags = 0;         // net::RoomChange, as the server reports a new revision
    std::vector<RoomField> fields;  // that differ, in ascending order
    std::vector<int> seats;         // whose occupant differs in more than the ready mark
    int aiRemoved = 0;              // because the room has fewer seats now
    bool readyLost = false;         // by this client
    int unreadied = 0;              // other players who have lost their ready mark
    int movedTo = -1;               // this client's seat, if its old one is gone
    std::uint8_t capacity = 0;
    bool scenarioOn = false;
};

std::string_view roomFieldCaption(RoomField field);
RoomChanges roomChanges(const net::RoomView& before, const net::RoomView& after);
// Empty when there is nothing to say. The host is told only what the change has done to the players.
std::string roomChangeNote(const RoomChanges& changes, bool viewerIsHost);

}  // namespace vh
