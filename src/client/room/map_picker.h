#pragma once

#include "client/room/map_roller.h"
#include "client/room/map_seats.h"
#include "client/room/recipe_editor.h"
#include "client/room/room_opener.h"
#include "client/room/room_rules.h"

namespace vh::client {

struct MapPick {
    std::string name;  // As a room calls the map. Empty while none is chosen.
    std::string path;
};

// What a pick would do, or why it cannot be made.
struct PickStatus {
    enum class Tone { Plain, Warning, Refusal };

    std::string text;
    Tone tone;
    bool canPick;
};

// The host's choice of the room's map. After a pick it stays open until the server has answered, and closes
// by itself when the answer is yes.
class MapPicker {
  public:
    struct Parts {
        LobbyLinks& links;
        MapList& maps;
        RoomMemory& memory;
        const RoomOpener& opener;
        const RoomMap& roomMap;
        const RoomRules& rules;
        const ModChoice& mods;
        const MapRoller& roller;
    };

    explicit MapPicker(const Parts& parts);

    std::string filter;
    int scroll = 0;  // The first row that is shown.
    RecipeEditor recipe;

    bool isOpen() const { return opened; }
    // Opens on the room's map. When it is open already, it only finds its choice in a list that was read
    // anew.
    void open();
    void close() { opened = false; }
    void leaveRoom();

    // Sorts by that column, or the other way round if the list is sorted by it already.
    void sortBy(MapSort key);
    void choose(const MapInfo& row);
    // Chooses a map by its name, and scrolls to it.
    void select(const std::string& map);
    // Each of the two tabs keeps its own choice. The one that is shown counts.
    enum class Tab { Existing, Random };
    Tab tab() const { return shownTab; }
    void showTab(Tab wanted);
    MapPick chosen() const { return shownTab == Tab::Random ? MapPick{recipe.id(), recipe.id()} : listPick; }

    // The scenario of the chosen map, and whether a pick would ask for it. Another choice switches it off.
    const sim::ScenarioInfo& scenario() const { return pickInfo; }
    bool usesScenario() const {
        return shownTab == Tab::Existing && pickScenario && canChooseScenario(pickInfo, mods);
    }
    void switchScenario();

    // True when the humans of the room would all find a seat on that map.
    bool fits(const MapInfo& row) const;
    PickStatus status() const;
    void pick();

    void step();

  private:
    void selectGenerated(const std::string& mapId);
    void scrollToChoice();
    int capacity() const;
    bool choseRoomMap() const { return sameMapId(chosen().name, links.room().map); }
    void takeAnswer(const net::MapChangeResult& answer);

    LobbyLinks& links;
    MapList& maps;
    RoomMemory& memory;
    const RoomOpener& opener;
    const RoomMap& roomMap;
    const RoomRules& rules;
    const ModChoice& mods;
    const MapRoller& roller;
    bool opened = false;
    Tab shownTab = Tab::Existing;
    MapPick listPick;
    sim::ScenarioInfo pickInfo;
    bool pickScenario = false;
    std::string pickerNote;
    std::string notedRecipe;             // A note is about one map, and goes when the recipe changes.
    std::uint32_t pendingMapChange = 0;  // The number of our request. Its answer counts after closing, too.
};

}  // namespace vh::client
