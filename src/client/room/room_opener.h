#pragma once

#include "client/room/entrance.h"

namespace vh::client {

// Opens a room like the one that the player last set up. A remembered map that cannot be used does not stop
// it: the room opens on another, and says so.
class RoomOpener {
  public:
    RoomOpener(LobbyLinks& shared, RoomMemory& roomMemory, Entrance& way, const MapList& mapList)
        : links(shared), memory(roomMemory), entrance(way), maps(mapList) {}

    // The one map that the room may have. Empty for a room with a free choice.
    std::string pinnedMap;

    // Returns whether the request went out. If not, the room's note says why.
    bool createRoomFromPrefs(const std::string& name, const Secret& password);

    // Has the next step open the room, for a player who never sees the list of games.
    void arm(Secret password) { armed = std::move(password); }
    void step();
    // Returns why the armed room did not open; nothing while it still may.
    std::string failure() const;

  private:
    struct Try {
        std::string name, path;
        bool remembered;
    };

    std::vector<Try> mapsToTry(std::string& whyNotRemembered) const;
    std::string ask(const Try& map, const std::string& name, const Secret& password);

    LobbyLinks& links;
    RoomMemory& memory;
    Entrance& entrance;
    const MapList& maps;
    std::optional<Secret> armed;
    std::string openError;
};

// Returns a name for a game that this player opens.
std::string suggestedGameName(std::string_view playerName);

}  // namespace vh::client
