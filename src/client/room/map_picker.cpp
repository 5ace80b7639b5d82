/*
 * Lets the host choose a map from the list or by a generator recipe, and turns the choice into a
 * request to the server. Each tab holds its own choice, and capacity, status and pick work on the
 * one that is shown. A pick that has to wait stores the number of its request. After that, step
 * must keep running, also with the panel closed, to match the answer to that number and remember
 * an accepted map.
 */
#include "client/room/map_picker.h"

#include "client/view/game_data.h"
#include "data/archives/play_data.h"
#include "data/generator/map_id.h"

#include <algorithm>
#include <utility>

namespace vh::client {

namespace {

constexpr int rowsAboveChoice = 3;
constexpr const char *notOpen = "the map panel is not open",
                     *stillWaiting = "the last map change is still waiting for the server";

}  // namespace

MapPicker::MapPicker(const Parts& parts)
    : links(parts.links),
      maps(parts.maps),
      memory(parts.memory),
      opener(parts.opener),
      roomMap(parts.roomMap),
      rules(parts.rules),
      mods(parts.mods),
      roller(parts.roller) {}

void MapPicker::open() {
    const Settings::RoomPrefs& last = memory.prefs();
    // The checks and the reset belong to the first opening only. A call while the panel is open
    // skips to the list below and keeps the host's choice.
    if (!opened) {
        if (!links.editable()) return links.refuse("only the host changes the map, before the game starts");
        if (!opener.pinnedMap.empty()) return links.refuse("a test map's room keeps its map");
        if (links.session.map.mapChangePending()) return links.refuse(stillWaiting);
        opened = true;
        listPick = {};
        pickInfo = {};
        pickerNote.clear();
        maps.sortBy(static_cast<MapSort>(last.mapSort), last.mapSortDir);
        shownTab = mapgen::isGeneratedMapId(links.room().map) ? Tab::Random : Tab::Existing;
        // The recipe starts from the room's own map if that was generated, otherwise from the
        // remembered one.
        recipe.load(shownTab == Tab::Random ? links.room().map : last.generator);
        if (shownTab == Tab::Existing) recipe.applyOffered(links.data.vfs);
    }
    // The panel is open by now, but nothing can be preselected before the scan. Calling open again
    // after it does the rest.
    if (!maps.ready) return;
    const std::string& current = links.room().map;
    // A generated map has no place in the list, so the remembered map is preselected there
    // instead.
    const MapInfo* const row = maps.find(mapgen::isGeneratedMapId(current) ? last.map : current);
    if (row && listPick.name.empty()) {
        choose(*row);
        // Must follow choose, which switches the scenario off when the path changes.
        pickScenario = links.room().options.mapScenario != 0;
    }
    scrollToChoice();
}

void MapPicker::leaveRoom() {
    close();
    // With the number gone, step ignores an answer that arrives after the room was left.
    pendingMapChange = 0;
}

void MapPicker::sortBy(MapSort key) {
    // The same column again flips the direction; another column starts ascending.
    maps.sortBy(key, key == maps.sortKey() ? -maps.sortDirection() : 1);
    scroll = 0;
    memory.rememberSort(maps);
}

void MapPicker::choose(const MapInfo& row) {
    // Choosing the same map again keeps the scenario switch and does not read the scenario anew.
    if (row.path != listPick.path) {
        pickInfo = mapScenarioInfo(links.data.vfs, row.path, &links.data.registry);
        pickScenario = false;
    }
    listPick = {row.name, row.path};
    pickerNote.clear();
}

void MapPicker::switchScenario() {
    pickScenario = !pickScenario;
    pickerNote.clear();
}

void MapPicker::showTab(Tab wanted) {
    // The note goes only if the tab really changes.
    if (std::exchange(shownTab, wanted) != wanted) pickerNote.clear();
}

void MapPicker::select(const std::string& map) {
    if (!opened) return links.refuse(notOpen);
    if (mapgen::isGeneratedMapId(map)) return selectGenerated(map);
    const MapInfo* const row = maps.find(map);
    // A map missing from the list, for instance before the scan, is looked up in the data set
    // itself. An empty path means that it was not found there either.
    const MapInfo found = row ? *row : MapInfo{map, hpi::findMap(links.data.vfs, map)};
    if (found.path.empty()) return links.refuse("map not installed: " + map);
    showTab(Tab::Existing);
    choose(found);
    scrollToChoice();
}

void MapPicker::selectGenerated(const std::string& mapId) try {
    // Parsed only for the exception it may throw: a bad id is refused before the recipe or the tab
    // has changed.
    mapgen::parseMapId(mapId);
    recipe.load(mapId);
    showTab(Tab::Random);
} catch (const std::runtime_error& fault) {
    links.refuse(fault.what());
}

// Leaves three rows visible above the choice: row 10 scrolls to 7, and row 2 to 0. A choice hidden
// by the filter scrolls to the top, and one that is not in the list leaves the scroll alone.
// Comparing pointers works because both lookups point into the same rows.
void MapPicker::scrollToChoice() {
    const MapInfo* const row = maps.find(listPick.name);
    if (!row) return;
    const std::vector<const MapInfo*> shown = maps.shownRows(filter);
    const auto place = std::ranges::find(shown, row);
    scroll =
        place == shown.end() ? 0 : std::max(0, static_cast<int>(place - shown.begin()) - rowsAboveChoice);
}

bool MapPicker::fits(const MapInfo& row) const {
    return seatsFor(row.starts, row.scenario) >= links.seatsOfKind(net::SeatKind::Human);
}

// The room's package may hold another version of its map than the one that is installed here.
int MapPicker::capacity() const {
    // The sources are tried in order: the recipe's player count, the room's package if it has come
    // and its map is chosen, the row in the list, and last the map's files.
    if (shownTab == Tab::Random) return recipe.genParams.players;
    if (const auto starts = roomMap.roomStarts(); starts && choseRoomMap())
        return seatsFor(*starts, roomMap.scenario(), usesScenario());
    if (const MapInfo* const row = maps.find(chosen().name))
        return seatsFor(row->starts, pickInfo, usesScenario());
    return capacityFor(links.data.vfs, chosen().path, usesScenario());
}

PickStatus MapPicker::status() const {
    using Tone = PickStatus::Tone;
    // The first matching case wins. A pending change hides everything else, and an empty choice
    // must be caught before capacity tries to read its path.
    if (pendingMapChange) return {"CHANGING THE MAP...", Tone::Plain, false};
    if (chosen().name.empty()) return {"SELECT A MAP", Tone::Plain, false};

    const int seats = capacity(), humans = links.seatsOfKind(net::SeatKind::Human);
    const bool canPick = seats >= humans && links.editable();
    // A note from a failed attempt covers the hints below, but still allows another try if the
    // seats suffice.
    if (!pickerNote.empty()) return {pickerNote, Tone::Refusal, canPick};
    if (seats < humans)
        return {"THIS MAP HAS " + std::to_string(seats) + " STARTS: " + std::to_string(humans) +
                    " PLAYERS ARE SEATED",
                Tone::Refusal, false};
    if (!roller.errorOf(chosen().name).empty())
        return {"MAP UNAVAILABLE: CHECK RETAIL DATA", Tone::Refusal, false};
    const std::string plan = seatPlanText(net::planCapacity(links.room().slots, seats));
    std::string text = plan.empty() ? "" : "PICK " + plan;
    // This warning goes in front of the seat plan and does not prevent the pick.
    if (const MapInfo* const row = maps.find(chosen().name); row && row->starts == 0 && !usesScenario())
        text = "NO START POSITIONS: ALL BEGIN IN THE MIDDLE" + (text.empty() ? "" : ", " + text);
    return {text, Tone::Warning, canPick};
}

void MapPicker::pick() {
    if (!opened) return links.refuse(notOpen);
    if (pendingMapChange) return links.refuse(stillWaiting);
    if (chosen().name.empty()) return links.refuse("no map is selected");
    if (const std::string error = roller.errorOf(chosen().name); !error.empty())
        return links.refuse("map unavailable: " + error);
    const net::RoomView& room = links.room();
    // Same map, same scenario setting and a map that is ready: there is nothing to request, so the
    // panel just closes.
    if (choseRoomMap() && (room.options.mapScenario != 0) == usesScenario() && room.mapReady) return close();

    const int seats = capacity(), humans = links.seatsOfKind(net::SeatKind::Human);
    if (seats < humans)
        return links.refuse("this map has " + std::to_string(seats) + " starts and " +
                            std::to_string(humans) + " players are seated");
    net::MapTransfer& map = links.session.map;
    // If the choice is the room's map, the room's own spelling is sent, since the two may differ
    // in letter case.
    if (!map.setRoomMap(choseRoomMap() ? room.map : chosen().name, static_cast<std::uint8_t>(seats),
                        usesScenario(), rules.wanted().startMode)) {
        pickerNote = "CANNOT USE THIS MAP: " + links.session.lobby.refusalText;
        return links.refuse(links.session.lobby.refusalText);
    }
    pickerNote.clear();
    // Zero means that no answer is awaited, so the panel closes at once. Otherwise it stays open
    // until takeAnswer decides.
    pendingMapChange = map.mapChangePending();
    if (!pendingMapChange) close();
}

void MapPicker::step() {
    // Closes without returning, so that an outstanding answer is still handled below.
    if (!links.editable()) close();
    if (std::exchange(notedRecipe, recipe.id()) != recipe.id()) pickerNote.clear();
    if (!pendingMapChange) return;
    const net::MapTransfer& map = links.session.map;
    // The answer has to be taken before the next line, which may clear the number it is matched
    // with.
    if (map.mapChangeResult.number == pendingMapChange) takeAnswer(map.mapChangeResult);
    if (map.mapChangePending() != pendingMapChange) pendingMapChange = 0;
}

// Only an accepted change is remembered and closes the panel. A refusal or timeout sets a note,
// which status shows while the panel is open.
void MapPicker::takeAnswer(const net::MapChangeResult& answer) {
    if (answer.status == net::MapChangeResult::Accepted) {
        memory.rememberMap();
        close();
    } else if (answer.status == net::MapChangeResult::Refused) {
        pickerNote = "CANNOT CHANGE THE MAP: " + answer.text;
    } else if (answer.status == net::MapChangeResult::TimedOut) {
        pickerNote = "THE SERVER DID NOT ANSWER: TRY AGAIN";
    }
}

}  // namespace vh::client
