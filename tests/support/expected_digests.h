#pragma once

#include <cstdint>

// The states in which these scenes end, on every machine and for every number of workers. A number changes
// only with a rule of the game, with what the digest covers or with the demo's data, and the commit that
// renews it says which. When you meant to change none of them, docs/determinism.md tells how to find what
// did.
namespace vh::test::expected {

// The demo's data with which the others were made, so that a test can tell new data from a new rule.
constexpr std::uint64_t demoData = 4196985811185732300U;

constexpr std::uint64_t crowdOnItsWay = 13749548465626923173U;     // tests/sim/world/world_test.cpp
constexpr std::uint64_t recordedCommands = 14063661417628351513U;  // tests/sim/commands/commands_test.cpp
constexpr std::uint64_t war = 3538375701654764006U;                // tests/sim/tick/war_test.cpp
constexpr std::uint64_t navigatedWar = 7928639312238014682U;       // the same, with the group navigator
constexpr std::uint64_t computerPlayers =
    1020649869808299635U;  // four of them; it changes with what they decide

// tests/generated_maps/main.cpp: a row for each version of the recipe, and a column for each world. Ids live
// on in replays, so only a change of the demo's data may renew a row. A change of the generator gets a new
// one.
constexpr std::uint64_t generatedMaps[8][8] = {
    {0x9156794281fb90c1, 0x9156794281fb90c1, 0x9156794281fb90c1, 0x2b267c226184ddbc, 0x7754d231db811867,
     0x4aca8e35d8966800, 0xc2e840f22c494126, 0x9945f1d33f97fdbc},
    {0x179f2b4a31cb013a, 0x179f2b4a31cb013a, 0x179f2b4a31cb013a, 0x48abfd42739b0fe3, 0x6fd0be5ec6f0ce6d,
     0xe0f8e6b248e2df4f, 0xf82d901b9725f306, 0x54c79ca67f947df0},
    {0x896ff69aa70e5bc3, 0x896ff69aa70e5bc3, 0x896ff69aa70e5bc3, 0x04dbd98b20bc3981, 0x10fbb6160fef7b5d,
     0x9ee3de76b2e0cb2f, 0x27c6bd0672f42ea8, 0xca30a8116813c7e2},
    {0x14c3e9cf24035e27, 0x71c46e12954c6cae, 0x896ff69aa70e5bc3, 0x04dbd98b20bc3981, 0x10fbb6160fef7b5d,
     0x9ee3de76b2e0cb2f, 0x27c6bd0672f42ea8, 0xca30a8116813c7e2},
    {0x14c3e9cf24035e27, 0x71c46e12954c6cae, 0x896ff69aa70e5bc3, 0x04dbd98b20bc3981, 0x10fbb6160fef7b5d,
     0x9ee3de76b2e0cb2f, 0x27c6bd0672f42ea8, 0xca30a8116813c7e2},
    {0x9981fb2f507a51ec, 0xed70ca6d14281ab1, 0x896ff69aa70e5bc3, 0x04dbd98b20bc3981, 0x10fbb6160fef7b5d,
     0x9ee3de76b2e0cb2f, 0x27c6bd0672f42ea8, 0xca30a8116813c7e2},
    {0x599caa4dc22a1894, 0x3acc444b62151f35, 0x896ff69aa70e5bc3, 0x04dbd98b20bc3981, 0x10fbb6160fef7b5d,
     0x9ee3de76b2e0cb2f, 0x27c6bd0672f42ea8, 0xca30a8116813c7e2},
    {0x3d34cdceb5741ccd, 0xcf10cebe2126ca43, 0x896ff69aa70e5bc3, 0x04dbd98b20bc3981, 0x10fbb6160fef7b5d,
     0x9ee3de76b2e0cb2f, 0x27c6bd0672f42ea8, 0xca30a8116813c7e2},
};

}  // namespace vh::test::expected
