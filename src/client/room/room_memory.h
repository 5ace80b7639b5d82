#pragma once

#include "client/room/lobby_links.h"
#include "client/room/map_list.h"
#include "net/session/room_changes.h"
#include "ui/settings/settings.h"

namespace vh::client {

// The room that the player last set up, kept in the settings once for single play and once for play with
// others. Only the host of a room with free choices writes to it.
class RoomMemory {
  public:
    explicit RoomMemory(LobbyLinks& shared) : links(shared) {}

    // Off for a room that was opened for one particular map.
    bool roomPrefsOn = true;

    const Settings::RoomPrefs& prefs() const { return record(); }
    // Returns the rules for a new room. Values that no room may have give way to the usual ones.
    net::GameOptions options() const;

    void rememberRule(RoomField field, const net::GameOptions& wanted);
    void rememberMap();
    void rememberGameMods();
    void rememberSort(const MapList& maps);

  private:
    Settings::RoomPrefs& record() const;
    void change(const std::function<void(Settings::RoomPrefs&)>& edit);

    LobbyLinks& links;
};

}  // namespace vh::client
