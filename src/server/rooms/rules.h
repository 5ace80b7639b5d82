#pragma once

#include "net/wire/room.h"
#include "server/limits/options.h"

#include <string>

// What the server makes of the rules, names and passwords that a host asks for.
namespace vh::srv {

// Stress and benchmark games can use up a machine, so only a private server runs them.
bool isLoadTest(const net::GameOptions& rules);

net::GameOptions rulesForNewRoom(net::GameOptions asked, const std::string& map, const std::string& mission,
                                 const Options& server);
net::GameOptions changedRules(net::GameOptions asked, const net::GameOptions& present,
                              const std::string& mission, const Options& server);

std::uint8_t validSpeed(std::uint8_t asked);
std::uint8_t validStartMode(std::uint8_t asked);

// The names of the rules that differ and that players have to agree to, for the log.
std::string optionsChanged(const net::GameOptions& before, const net::GameOptions& after);
std::string describeRules(const net::GameOptions& rules);

// Each returns the refusal, or nothing.
std::string faultOfName(std::string_view name);
std::string faultOfPassword(std::string_view password);

}  // namespace vh::srv
