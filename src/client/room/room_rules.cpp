#include "client/room/room_rules.h"

#include "client/room/rule_values.h"

#include <algorithm>

namespace vh::client {

namespace {

constexpr std::uint64_t sentShownMs = 1500;

}  // namespace

std::string_view RoomRules::dictatedValue(RoomField field) const {
    // A server that this client alone can reach always lets him.
    if (field == RoomField::SpeedChange && links.singlePlayer()) return "ON";
    if (field == RoomField::Fog && links.watchesAis()) return "FULL VISION";
    if (field == RoomField::CheatCodes && links.watchesAis()) return "OFF";
    if (field == RoomField::LineOfSight && links.playsMission()) return "TRUE";
    if (field == RoomField::CommanderDeath && scenario.shapesRules()) return "SCENARIO";
    if (field == RoomField::StartLocations && scenario.shapesRules()) return "FIXED";
    return {};
}

std::vector<RoomRule> RoomRules::rows() const {
    std::vector<RoomRule> list;
    for (const RoomField field : hostRules) {
        if (field == RoomField::Spectators && links.singlePlayer()) continue;
        const std::string_view dictated = dictatedValue(field);
        if (field == RoomField::CheatCodes && links.playsMission()) list.push_back({field, ""});
        else if (!dictated.empty()) list.push_back({field, ruleLabel(field, dictated), false, true});
        else list.push_back({field, ruleLabel(field, ruleValue(field, shown())), links.editable()});
    }
    if (scenario.isPossible())
        list.push_back({RoomField::MapScenario, ruleLabel(RoomField::MapScenario, scenario.ruleValue()),
                        scenario.obstacle().empty()});
    while (list.back().text.empty()) list.pop_back();
    return list;
}

void RoomRules::stepRule(RoomField field, int step) {
    if (field == RoomField::MapScenario) scenario.click(wanted().startMode);
    else commit(field, nextRuleValue(field, shown(), step));
}

void RoomRules::commit(RoomField field, int value) {
    if (!links.editable()) return links.refuse("only the host changes the rules, before the game starts");
    const std::vector<RoomRule> list = rows();
    const auto row = std::ranges::find(list, field, &RoomRule::field);
    const std::string caption(roomFieldCaption(field));
    if (row == list.end() || field == RoomField::MapScenario)
        return links.refuse("this room has no " + caption + " rule to set");
    if (!row->editable) return links.refuse(caption + " is fixed here");
    if (const std::string_view fault = faultOfRule(field, value); !fault.empty())
        return links.refuse(std::string(fault));

    roomWanted = wanted();
    setRule(*roomWanted, field, value);
    sent = effective();
    sentAtMs = links.nowMs;
    links.session.lobby.setGameOptions(*sent);
    memory.rememberRule(field, *roomWanted);
}

net::GameOptions RoomRules::wanted() const {
    if (roomWanted) return *roomWanted;
    net::GameOptions options = links.room().options;
    if (links.watchesAis()) {
        // The room has the values that watching dictates, which nobody has chosen.
        const net::GameOptions remembered = memory.options();
        options.fog = remembered.fog;
        options.cheatCodes = remembered.cheatCodes;
    }
    return options;
}

net::GameOptions RoomRules::effective() const {
    net::GameOptions options = withHostRules(links.room().options, wanted());
    if (links.watchesAis()) {
        options.fog = net::fullVision;
        options.cheatCodes = 0;
    }
    if (scenario.shapesRules()) options.startMode = net::fixedStarts;
    return options;
}

void RoomRules::enterRoom() {
    roomWanted.reset();
    sent.reset();
}

void RoomRules::step() {
    roomWanted = links.isHost() ? std::optional(wanted()) : std::nullopt;
    if (!sent) return;
    const net::GameOptions& actual = links.room().options;
    if (withHostRules(actual, *sent) == actual || links.nowMs - sentAtMs > sentShownMs) sent.reset();
}

}  // namespace vh::client
