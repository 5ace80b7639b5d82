#pragma once

#include "base/bytes.h"

#include <cstdint>

namespace vh::net {

// What a frame carries, and which way it travels: up is from client to server. A receiver may meet numbers
// that are not listed.
enum class Msg : std::uint8_t {
    Hello = 1,            // up: the first frame of a session
    Welcome = 2,          // down
    Reject = 3,           // down: a refusal that ends the connection
    Ping = 4,             // both
    Pong = 5,             // both
    Bye = 6,              // both
    ListGames = 7,        // up
    GameList = 8,         // down
    CreateGame = 9,       // up
    JoinGame = 10,        // up
    JoinResult = 11,      // down
    LeaveGame = 12,       // up
    SetSlot = 13,         // up
    RoomUpdate = 14,      // down
    Chat = 15,            // both
    Kick = 16,            // up
    StartGame = 17,       // up
    GameStarting = 18,    // down
    Loaded = 19,          // up
    Commands = 20,        // up
    TickBundle = 21,      // down
    StateHash = 22,       // up
    Desync = 23,          // down
    SeatEvent = 24,       // down: a player is back, has loaded, is loading
    ResumeSeat = 25,      // up
    Paused = 26,          // down
    Resumed = 27,         // down
    Spectate = 28,        // up
    SetGameOptions = 29,  // up
    GameSpeed = 30,       // down
    MissionOutcome = 31,  // down
    SetPause = 32,        // up
    SignInRequired = 33,  // down
    AuthBegin = 34,       // up
    AuthChallenge = 35,   // down
    AuthProof = 36,       // up
    Register = 37,        // up
    AuthResult = 38,      // down
    MapOffer = 39,        // both
    MapRequest = 40,      // both: send the package that you offered
    MapChunk = 41,        // both
    MapAccepted = 42,     // up: the map is verified
    MapRefused = 43,      // both: a transfer failed, or a start that waits for it
    ModOffer = 44,        // both
    ModRequest = 45,      // both
    ModChunk = 46,        // both
    ModsAccepted = 47,    // up
    ModRefused = 48,      // both
    Progress = 49,        // up: how far the client has simulated
    OrderBegin = 50,      // up: a selection order comes as begin, members and commit
    OrderMembers = 51,    // up
    OrderCommit = 52,     // up
    OrderCancel = 53,     // up
    InputDropped = 54,    // down: input came too late and was not played
    VoiceListen = 55,     // up
    VoiceUp = 56,         // up: low priority
    VoiceDown = 57,       // down: low priority
    MoveSeat = 58,        // up
    Waiting = 59,         // down: the game waits for silent players
    ResumeGrant = 60,     // down: the answer to ResumeSeat
    TokenSignIn = 61,     // up
    RevokeToken = 62,     // up
    SetRoomMap = 63,      // up
    SetRoomInfo = 64,     // up
    RoomRefused = 65,     // down: a change of the room was refused
    GameOver = 66,        // down
    LoadProgress = 67,    // up
};

// On the wire a frame is its length (32 bits, counting the type), its type and its payload.
struct Frame {
    Msg type = {};
    Bytes payload;
};

constexpr std::size_t frameHeadSize = 5;
constexpr std::size_t maxFrameUp = 256 * 1024;
constexpr std::size_t maxFrameDown = 8 * 1024 * 1024;

}  // namespace vh::net
