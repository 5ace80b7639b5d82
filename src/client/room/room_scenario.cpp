#include "client/room/room_scenario.h"

#include "client/room/mod_choice.h"
#include "client/room/room_news.h"
#include "data/generator/map_id.h"

namespace vh::client {

namespace {

constexpr std::uint64_t questionShownMs = 3000;

}  // namespace

bool canChooseScenario(const sim::ScenarioInfo& info, const ModChoice& mods) {
    const bool sound = info.status == sim::ScenarioStatus::Playable ||
                       (info.status == sim::ScenarioStatus::UnitMissing && mods.hasGamePacks());
    return sound && !info.authored && (info.placedUnits == 0 || (info.armySeats & 1));
}

bool RoomScenario::isPossible() const {
    return !links.playsMission() && !mapgen::isGeneratedMapId(links.room().map);
}

bool RoomScenario::isActive() const {
    return isPossible() && !isLoadTest() && map.scenario().isPlayed(isAskedFor());
}

sim::SeatMask RoomScenario::occupiedSeats() const {
    sim::SeatMask seats = 0;
    for (int seat = 0; seat < net::seatCount; ++seat) seats |= isOccupied(links.room().slots[seat]) << seat;
    return seats;
}

std::string_view RoomScenario::ruleValue() const {
    return isTestMap() ? "ON (TEST MAP)" : isAskedFor() ? "ON" : "OFF";
}

std::vector<sim::ScenarioLine> RoomScenario::lines() const {
    using Lines = std::vector<sim::ScenarioLine>;
    const sim::ScenarioInfo& info = map.scenario();
    if (!isPossible() || isLoadTest()) return {};
    if (!map.roomStarts()) return isAskedFor() ? Lines{{"CHECKING SCENARIO..."}} : Lines{};
    if (isActive()) {
        constexpr std::size_t seatsLine = 1;
        Lines summary = sim::scenarioSummary(info, sim::TextForm::Long);
        summary[seatsLine].warning = missingSeats() != 0;
        if (const sim::SeatMask bare = occupiedSeats() & ~info.unitSeats; bare != 0 && placesUnits())
            summary.push_back({.text = "NO PLACED UNITS: PLAYER " + sim::seatList(bare), .warning = true});
        return summary;
    }
    if (isAskedFor()) {
        const std::vector<std::string> reasons = sim::scenarioReason(info);
        return {{.text = reasons.empty() ? "NO SCENARIO TO PLAY" : reasons.front(), .warning = true}};
    }
    if (info.authored && !info.hasScenario && info.useOnlyCount >= 0)
        return {{"TEST MAP: " + sim::scenarioUseOnlyLine(info, sim::TextForm::Long)}};
    return {};
}

std::string_view RoomScenario::obstacle() const {
    if (!links.editable()) return "only the host changes MAP SCENARIO, before the game starts";
    if (!isPossible()) return "this map has no scenario";
    if (links.session.map.mapChangePending()) return "the last map change is still waiting for the server";
    if (!map.roomStarts()) return "the map is not verified yet";
    if (isTestMap()) return "a Test Map copy always plays its scenario";
    if (!isAskedFor() && !canChooseScenario(map.scenario(), mods))
        return "this map offers no scenario to play";
    return {};
}

int RoomScenario::seatsAfterClick() const {
    return seatsFor(map.roomStarts().value_or(net::seatCount), map.scenario(), !isAskedFor());
}

std::string RoomScenario::consequence() const {
    return seatPlanText(net::planCapacity(links.room().slots, seatsAfterClick()));
}

std::string RoomScenario::question() const {
    if (links.nowMs >= confirmUntilMs) return {};
    return std::string("CLICK AGAIN: TURNING MAP SCENARIO ") + (isAskedFor() ? "OFF " : "ON ") +
           consequence();
}

void RoomScenario::click(std::uint8_t startMode) {
    if (const std::string_view why = obstacle(); !why.empty()) return links.refuse(std::string(why));
    if (question().empty() && !consequence().empty()) {
        confirmUntilMs = links.nowMs + questionShownMs;
        return logRoomLine("room note: " + question());
    }
    dropQuestion();
    news.error = {};
    if (!links.session.map.setRoomMap(links.room().map, static_cast<std::uint8_t>(seatsAfterClick()),
                                      !isAskedFor(), startMode))
        links.refuse(links.session.lobby.refusalText);
}

}  // namespace vh::client
