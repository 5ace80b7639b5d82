#pragma once

#include "net/session/room_changes.h"

#include <array>

// The rules that a host can set, as numbers and as words. Every `field` here is one of hostRules.
namespace vh::client {

// In the order in which a room lists them.
inline constexpr std::array<RoomField, 10> hostRules{
    RoomField::DoubleSight, RoomField::UnitCap,     RoomField::CommanderDeath, RoomField::SpeedChange,
    RoomField::Fog,         RoomField::LineOfSight, RoomField::StartLocations, RoomField::Pathfinding,
    RoomField::CheatCodes,  RoomField::Spectators};

int ruleNumber(RoomField field, const net::GameOptions& options);
void setRule(net::GameOptions& options, RoomField field, int value);
// Returns why the rule cannot have this value, or nothing.
std::string_view faultOfRule(RoomField field, int value);
// Returns the value that follows the present one, or with a `step` of -1 the one before it.
int nextRuleValue(RoomField field, const net::GameOptions& options, int step);
// Returns `options` with all of the host's rules taken from `rules`.
net::GameOptions withHostRules(net::GameOptions options, const net::GameOptions& rules);

std::string ruleValue(RoomField field, const net::GameOptions& options);
// Returns the text of a row, as in "UNIT CAP: 500".
std::string ruleLabel(RoomField field, std::string_view value);
// Returns the text of every rule with every value, so that a screen can find one size that fits them all.
std::vector<std::string> allRuleLabels();

}  // namespace vh::client
