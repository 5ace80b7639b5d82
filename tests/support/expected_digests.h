#pragma once

#include <cstdint>

// The states in which these scenes end, on every machine and for every number of workers. A number changes
// only with a rule of the game, with what the digest covers or with the demo's data, and the commit that
// renews it says which. When you meant to change none of them, docs/determinism.md tells how to find what
// did.
namespace vh::test::expected {

// The demo's data with which the others were made, so that a test can tell new data from a new rule.
constexpr std::uint64_t demoData = 4158026013309004851U;

constexpr std::uint64_t crowdOnItsWay = 13749548465626923173U;     // tests/sim/world/world_test.cpp
constexpr std::uint64_t recordedCommands = 15311929800075143561U;  // tests/sim/commands/commands_test.cpp
constexpr std::uint64_t war = 8612848414982028295U;                // tests/sim/tick/war_test.cpp
constexpr std::uint64_t navigatedWar = 17647098075912081807U;      // the same, with the group navigator
constexpr std::uint64_t computerPlayers =
    4594144446161915609U;  // four of them; it changes with what they decide

// tests/generated_maps/main.cpp: a row for each version of the recipe, and a column for each world. Ids live
// on in replays, so only a change of the demo's data may renew a row. A change of the generator gets a new
// one.
constexpr std::uint64_t generatedMaps[8][8] = {
    {0x1fef48334b2b103e, 0x1fef48334b2b103e, 0x1fef48334b2b103e, 0x07acccbc273f091b, 0xdd6c26860f947375,
     0x93eeae6e9c0ddab3, 0x2d644e6dcfad0b8b, 0xa5fed4d58a4ec9bc},
    {0x35447999bd488282, 0x35447999bd488282, 0x35447999bd488282, 0x8c5991f62a658aa2, 0xcedbdcd2ef1312cd,
     0x59d766537af0801b, 0xc9d98fb5d6b18b5e, 0x095e34899c2e76d3},
    {0x92ab61320393d8e0, 0x92ab61320393d8e0, 0x92ab61320393d8e0, 0xc9828b632967b434, 0xa9beb6c3a291ab68,
     0x7141a618de15fada, 0x1d0580fc10bb43b7, 0x1e454944bb4a287a},
    {0x14c3e9cf24035e27, 0x71c46e12954c6cae, 0x92ab61320393d8e0, 0xc9828b632967b434, 0xa9beb6c3a291ab68,
     0x7141a618de15fada, 0x1d0580fc10bb43b7, 0x1e454944bb4a287a},
    {0x14c3e9cf24035e27, 0x71c46e12954c6cae, 0x92ab61320393d8e0, 0xc9828b632967b434, 0xa9beb6c3a291ab68,
     0x7141a618de15fada, 0x1d0580fc10bb43b7, 0x1e454944bb4a287a},
    {0x9981fb2f507a51ec, 0xed70ca6d14281ab1, 0x92ab61320393d8e0, 0xc9828b632967b434, 0xa9beb6c3a291ab68,
     0x7141a618de15fada, 0x1d0580fc10bb43b7, 0x1e454944bb4a287a},
    {0x599caa4dc22a1894, 0x3acc444b62151f35, 0x92ab61320393d8e0, 0xc9828b632967b434, 0xa9beb6c3a291ab68,
     0x7141a618de15fada, 0x1d0580fc10bb43b7, 0x1e454944bb4a287a},
    {0x3d34cdceb5741ccd, 0xcf10cebe2126ca43, 0x92ab61320393d8e0, 0xc9828b632967b434, 0xa9beb6c3a291ab68,
     0x7141a618de15fada, 0x1d0580fc10bb43b7, 0x1e454944bb4a287a},
};

}  // namespace vh::test::expected
