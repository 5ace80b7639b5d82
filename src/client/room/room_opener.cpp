#include "client/room/room_opener.h"

#include "base/ascii.h"
#include "base/strings.h"
#include "client/room/map_seats.h"
#include "client/room/recipe_editor.h"
#include "client/view/game_data.h"
#include "data/archives/play_data.h"
#include "data/archives/virtual_path.h"
#include "data/generator/generate.h"
#include "data/generator/map_id.h"

namespace vh::client {

namespace {

// A room opens on any recipe, since its map is made only later.
bool canBeMade(const hpi::Vfs& data, const std::string& mapId) try {
    return mapgen::worldAvailable(mapgen::parseMapId(mapId).world, data);
} catch (const std::exception&) {
    return false;
}

}  // namespace

std::string suggestedGameName(std::string_view playerName) {
    constexpr std::size_t longestName = 32;
    std::string name(playerName);
    std::erase_if(name, [](char c) { return !isPrintable(c); });
    return ((name.empty() ? "Player" : name) + "'s Game").substr(0, longestName);
}

std::vector<RoomOpener::Try> RoomOpener::mapsToTry(std::string& whyNotRemembered) const {
    const hpi::Vfs& data = links.data.vfs;
    if (!pinnedMap.empty()) return {{pinnedMap, hpi::findMap(data, pinnedMap), false}};

    std::vector<Try> tries;
    const Settings::RoomPrefs& last = memory.prefs();
    if (last.generated) {
        if (canBeMade(data, last.generator)) tries.push_back({last.generator, last.generator, true});
        else whyNotRemembered = "its random map cannot be made";
    }
    if (!last.map.empty()) {
        if (std::string path = hpi::findMap(data, last.map); !path.empty())
            tries.push_back({last.map, std::move(path), true});
        else if (!last.generated) whyNotRemembered = "it is not installed";
    }
    tries.push_back({vpath::stem(links.data.mapPath), links.data.mapPath, false});
    RecipeEditor lastResort;
    lastResort.applyOffered(data);
    if (canBeMade(data, lastResort.id())) tries.push_back({lastResort.id(), lastResort.id(), false});
    else
        for (auto& [name, path] : hpi::listMaps(data)) tries.push_back({name, path, false});
    return tries;
}

std::string RoomOpener::ask(const Try& map, const std::string& name, const Secret& password) {
    if (map.path.empty()) return "map not installed: " + map.name;
    try {
        return entrance.create({.name = name,
                                .map = map.name,
                                .options = memory.options(),
                                .seats = static_cast<std::uint8_t>(capacityFor(links.data.vfs, map.path)),
                                .unlisted = links.singlePlayer()},
                               password);
    } catch (const std::exception& fault) {
        return fault.what();
    }
}

bool RoomOpener::createRoomFromPrefs(const std::string& name, const Secret& password) {
    if (!links.inBrowser() || entrance.creating()) {
        links.refuse(links.inBrowser() ? "a game is already being opened" : "not in the game list");
        return false;
    }
    memory.roomPrefsOn = pinnedMap.empty();
    net::ModTransfer& mods = links.session.mods;
    mods.setGameModsAllowed(links.data.modUse.game);
    mods.rescanAlwaysGameMods();
    mods.setGameModPacks(memory.prefs().gamePacks);

    std::string whyNotRemembered;
    for (const Try& map : mapsToTry(whyNotRemembered)) {
        openError = ask(map, name, password);
        if (openError.empty()) {
            if (!whyNotRemembered.empty())
                entrance.entryNote = raised("THE REMEMBERED MAP COULD NOT BE USED (" + whyNotRemembered +
                                            "): " + maps.mapTitle(map.name) + " WAS CHOSEN");
            return true;
        }
        logRoomLine("room: cannot open a game on '" + map.name + "': " + openError);
        if (map.remembered && whyNotRemembered.empty()) whyNotRemembered = openError;
    }
    links.refuse(openError);
    return false;
}

void RoomOpener::step() {
    if (!armed || !links.inBrowser()) return;
    createRoomFromPrefs(
        links.singlePlayer() ? "Single Player" : suggestedGameName(links.session.line.playerName), *armed);
    armed.reset();
}

std::string RoomOpener::failure() const {
    if (armed || entrance.creating()) return {};
    const std::string& refusal = links.session.lobby.joinText;
    return refusal.empty() ? openError : refusal;
}

}  // namespace vh::client
