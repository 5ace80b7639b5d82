#pragma once

#include "client/room/browser_window.h"
#include "client/room/lan_join.h"
#include "client/room/map_picker.h"
#include "client/room/mod_choice.h"
#include "client/room/room_news.h"
#include "client/room/room_seats.h"
#include "client/view/game_data.h"

namespace vh::client {

struct Requests;

// All that a player can do between meeting a server and the start of a match, without any screen. A member
// refers only to members before it.
class LobbyState {
  public:
    // Runs a change of the data set while no other thread reads it.
    using WithoutReaders = std::function<void(const std::function<void()>& change)>;

    struct Parts {
        net::MpClient& session;
        SettingsStore& settings;
        GameData& data;
        const Viewer& viewer;
        Requests& requests;
        WithoutReaders withoutReaders;
    };

    explicit LobbyState(const Parts& parts);
    LobbyState(const LobbyState&) = delete;
    LobbyState& operator=(const LobbyState&) = delete;

    LobbyLinks links;
    MapList maps;
    RoomMemory memory{links};
    ModChoice mods{links, memory};

    Entrance entrance{links};
    RoomOpener opener{links, memory, entrance, maps};
    BrowserWindow window{links, entrance, opener};
    std::optional<LanJoin> lanJoin;

    RoomMap roomMap{links};
    RoomNews news{links, maps};
    RoomScenario scenario{links, roomMap, mods, news};
    RoomRules rules{links, memory, scenario};
    RoomSeats seats{links, rules, scenario};
    MapRoller roller{links.data.vfs};
    MapPicker picker{{links, maps, memory, opener, roomMap, rules, mods, roller}};
    bool modsScreenOpen = false;
    bool lanLeavePromptOpen = false;

    // These lead past the list of games. Without any of them, the player begins there.
    void openSinglePlayerRoom(std::string pinnedMap);
    void hostLanGame(Secret password);
    void joinLanGame(Entrance::As role, Secret password);
    bool hostsLanGame() const { return lanHost; }
    // True when the server is this client's own and has this one room.
    bool ownsServer() const { return lanHost || links.singlePlayer(); }

    // Lists the maps of the data set and those that have been downloaded.
    void buildMapList(const MapList::Progress& progress = {});

    // Call after each poll of the session.
    void step(std::uint64_t nowMs);

    int othersInRoom() const;
    // Leaves the room, unless that would end a LAN game for others: then it opens the prompt.
    void askToLeave();
    // The window is to be closed: leaves the room, or the server when there is none.
    void askToClose();
    void roomLeave();
    void leaveServer();

    struct Farewell {
        std::string heading, reason;
    };
    // Says why the session has closed.
    Farewell farewell() const;

  private:
    void roomStep();
    void forgetRoom();

    GameData& data;
    Requests& requests;
    WithoutReaders withoutReaders;
    bool lanHost = false;
};

}  // namespace vh::client
