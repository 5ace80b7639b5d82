#pragma once

#include "net/session/mp_client.h"

namespace vh {
class SettingsStore;
}

namespace vh::client {

struct GameData;
struct Viewer;

// What all parts of the lobby share. They only ask the session for changes: the server decides, and its
// answer shows in a later state of the room.
struct LobbyLinks {
    net::MpClient& session;
    SettingsStore& settings;
    const GameData& data;
    const Viewer& viewer;
    std::uint64_t nowMs = 0;
    // Why the last refused action sent nothing. An accepted one leaves it alone.
    std::string roomNote = {};

    const net::RoomView& room() const { return session.room(); }
    bool isHost() const { return session.lobby.isHost(); }
    bool editable() const { return session.lobby.roomEditable(); }
    bool seated() const { return room().mySeat >= 0; }
    bool inBrowser() const { return session.state() == net::SessionState::Lobby; }
    bool inRoom() const { return session.state() == net::SessionState::InRoom; }
    bool playsMission() const { return !room().mission.empty(); }
    // True for a room whose map and rules are the host's to choose: neither a mission nor the benchmark.
    bool isFreePlay() const { return !playsMission() && room().options.benchmark == 0; }
    // Nobody has proved who he is, and everybody on the way reads along. TLS may have been broken on purpose.
    bool isExposed() const {
        return !session.line.conn.isTls() && session.signIn.authState == net::AuthState::None;
    }
    bool singlePlayer() const;
    // True while the host of a single-player room has left its seat to watch the computer players.
    bool watchesAis() const;
    int seatsOfKind(net::SeatKind kind) const;

    void refuse(std::string why) { roomNote = std::move(why); }
};

constexpr bool isOccupied(const net::SlotInfo& seat) {
    return seat.kind == net::SeatKind::Human || seat.kind == net::SeatKind::Ai;
}

// Returns the place that lies `step` places from `index` in a ring of `count`.
constexpr int stepped(int index, int step, int count) { return (index + step + count) % count; }

// Writes a line to the error stream.
void logRoomLine(const std::string& line);

}  // namespace vh::client
