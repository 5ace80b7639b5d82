#pragma once

#include "client/room/lobby_links.h"
#include "client/room/map_list.h"
#include "net/session/room_changes.h"

namespace vh::client {

struct TimedNote {
    std::string text;
    std::uint64_t untilMs = 0;

    bool shows(std::uint64_t nowMs) const { return !text.empty() && nowMs < untilMs; }
};

// Turns the difference between two states of the room into what its players are told: highlights, a note and
// lines in the chat.
class RoomNews {
  public:
    RoomNews(LobbyLinks& shared, const MapList& mapList) : links(shared), maps(mapList) {}

    TimedNote change, error;

    // Both return the time until which the row is highlighted.
    std::uint64_t fieldFlash(RoomField field) const { return fields[static_cast<std::size_t>(field)]; }
    std::uint64_t seatFlash(int seat) const { return seats[static_cast<std::size_t>(seat)]; }
    void showError(std::string text);

    // True when the session is in a room for which `enterRoom` has not been called.
    bool isNewRoom() const;
    void enterRoom(std::string entryNote);
    void leaveRoom() { previous = {}; }
    // Returns whether the room has lost seats since the last step.
    bool step();
    // Shows once why the server has refused another map or its scenario.
    void tellRefusedMapChange(bool shownElsewhere);

  private:
    void highlight(const RoomChanges& changes);
    void tellInChat(const RoomChanges& changes);
    std::string sentenceFor(RoomField field) const;
    void note(std::string text, std::uint64_t forMs);

    LobbyLinks& links;
    const MapList& maps;
    net::RoomView previous;
    std::uint64_t previousCount = 0;
    std::uint32_t lastMapAnswer = 0;
    std::array<std::uint64_t, static_cast<std::size_t>(RoomField::GameMods) + 1> fields = {};
    std::array<std::uint64_t, net::seatCount> seats = {};
};

}  // namespace vh::client
