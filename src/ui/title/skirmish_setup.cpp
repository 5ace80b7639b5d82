/*
 * Lists the maps, fills in a starting setup and checks whether it can be played. The check reads
 * nothing but the setup and the seat count and gives the first reason that applies, so the order
 * of its tests decides what the player reads.
 */
#include "ui/title/skirmish_setup.h"

#include "base/strings.h"
#include "data/archives/play_data.h"
#include "data/archives/sides.h"
#include "data/generator/map_id.h"

#include <set>

namespace vh {

using Controller = SkirmishSetup::Controller;

std::vector<std::pair<std::string, std::string>> skirmishMaps(const hpi::Vfs& data) {
    auto maps = hpi::listMaps(data);
    // Names that differ only in case keep the order in which they were listed.
    std::ranges::stable_sort(maps, {},
                             [](const auto& map) { return raised(mapgen::shownMapName(map.first)); });
    return maps;
}

SkirmishSetup defaultSkirmish(const hpi::Vfs& data) {
    SkirmishSetup setup;
    setup.mapName = hpi::usualMap(data).first;
    // Colours start out distinct, and sides take turns: with two sides, slot 3 gets side 1.
    for (int slot = 0; slot < SkirmishSetup::slotCount; ++slot)
        setup.slots.push_back({.side = slot % sides::count(), .colour = slot});
    setup.slots[0].controller = Controller::Player;
    setup.slots[1].controller = Controller::Computer;
    return setup;
}

std::string skirmishRefusal(const SkirmishSetup& setup, int seats) {
    if (setup.mapName.empty()) return "Select a map first.";
    int players = 0, computers = 0;
    std::set<int> teams, colours;
    for (const SkirmishSetup::Slot& slot : setup.slots) {
        if (slot.controller == Controller::Open) continue;
        ++(slot.controller == Controller::Player ? players : computers);
        teams.insert(slot.team);
        colours.insert(slot.colour);
    }
    if (players != 1 || computers == 0) return "A skirmish needs one Player and at least one Computer.";
    // Players without a team share the value 5 yet oppose each other, so {2} is refused while {5}
    // and {2, 5} pass.
    if (teams.size() == 1 && !teams.contains(SkirmishSetup::noTeam)) return "Everyone is on the same team.";
    // The server would refuse these two without a word.
    if (std::ssize(colours) != players + computers) return "Two players have the same colour.";
    if (players + computers > seats) return "This map has seats for " + std::to_string(seats) + " players.";
    return {};
}

}  // namespace vh
