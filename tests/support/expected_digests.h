#pragma once

#include <cstdint>

// The states in which these scenes end, on every machine and for every number of workers. A number changes
// only with a rule of the game, with what the digest covers or with the demo's data, and the commit that
// renews it says which. When you meant to change none of them, docs/determinism.md tells how to find what
// did.
namespace vh::test::expected {

constexpr std::uint64_t crowdOnItsWay = 12004700887971592613U;    // tests/sim/world/world_test.cpp
constexpr std::uint64_t recordedCommands = 3093104951278292327U;  // tests/sim/setup/commands_test.cpp
constexpr std::uint64_t war = 353913686508751954U;                // tests/sim/world/war_test.cpp

// tests/generated_maps/main.cpp: a row for each version of the recipe, and a column for each world. Ids live
// on in replays, so only a change of the demo's data may renew a row. A change of the generator gets a new
// one.
constexpr std::uint64_t generatedMaps[8][8] = {};

}  // namespace vh::test::expected
