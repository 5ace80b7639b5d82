#pragma once

#include "sim/world/navigator/navigator_state.h"

#include <cstdint>

// How often a member has made way for others under its present order.
namespace vh::sim::nav {

constexpr std::uint8_t maxPartings = 8;  // Then it stays.
constexpr std::uint8_t maxShoves = 250;  // So that every jam ends.

std::uint8_t partingsOf(const Navigator& nav, const Member& member);
std::uint8_t shovesOf(const Navigator& nav, const Member& member);
// Returns the direction in which the member last made way, or (0, 0).
Cell lastParting(const Navigator& nav, const Member& member);

// Returns the unit's record for writing. It starts anew with every order.
Part& partUnder(Navigator& nav, std::int32_t id, std::uint64_t orderKey);

}  // namespace vh::sim::nav
