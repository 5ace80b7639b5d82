#pragma once

#include "client/room/map_seats.h"
#include "sim/setup/scenario_texts.h"

namespace vh::client {

class ModChoice;
class RoomNews;

// True when the host may switch the map's scenario on. A unit that is missing may come with a game mod.
bool canChooseScenario(const sim::ScenarioInfo& info, const ModChoice& mods);

// What the scenario of the room's map means for the room, and the host's switch for it.
class RoomScenario {
  public:
    RoomScenario(LobbyLinks& shared, const RoomMap& roomMap, const ModChoice& modChoice, RoomNews& roomNews)
        : links(shared), map(roomMap), mods(modChoice), news(roomNews) {}

    // False for a mission and a generated map.
    bool isPossible() const;
    // True when the match would play a scenario, and when the room's rules have to allow for one.
    bool isActive() const;
    bool shapesRules() const { return isActive() || (isPossible() && isAskedFor()); }
    bool placesUnits() const { return isActive() && map.scenario().placedUnits > 0; }
    // The seats that must be taken, and those of them that are not.
    sim::SeatMask neededSeats() const { return isActive() ? map.scenario().neededSeats() : 0; }
    sim::SeatMask missingSeats() const { return neededSeats() & ~occupiedSeats(); }

    // The value of the rule's row, and what stands under the rules.
    std::string_view ruleValue() const;
    std::vector<sim::ScenarioLine> lines() const;

    // Returns why a click would do nothing, or nothing.
    std::string_view obstacle() const;
    // Switches the scenario. When that would unseat or move somebody, it only asks for a second click.
    void click(std::uint8_t startMode);
    // Returns the question while it waits for that click.
    std::string question() const;
    void dropQuestion() { confirmUntilMs = 0; }

  private:
    bool isAskedFor() const { return links.room().options.mapScenario != 0; }
    bool isLoadTest() const { return links.room().options.stress || links.room().options.benchmark; }
    bool isTestMap() const { return map.scenario().isPlayed(false); }
    sim::SeatMask occupiedSeats() const;
    int seatsAfterClick() const;
    std::string consequence() const;

    LobbyLinks& links;
    const RoomMap& map;
    const ModChoice& mods;
    RoomNews& news;
    std::uint64_t confirmUntilMs = 0;
};

}  // namespace vh::client
