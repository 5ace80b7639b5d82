#pragma once

#include <cstdint>

// The states in which these scenes end, on every machine and for every number of workers. A number changes
// only with a rule of the game, with what the digest covers or with the demo's data, and the commit that
// renews it says which. When you meant to change none of them, docs/determinism.md tells how to find what
// did.
namespace vh::test::expected {

// The demo's data with which the others were made, so that a test can tell new data from a new rule.
constexpr std::uint64_t demoData = 1873003973086503805U;

constexpr std::uint64_t crowdOnItsWay = 4107493462177137171U;      // tests/sim/world/world_test.cpp
constexpr std::uint64_t recordedCommands = 10764690044589056856U;  // tests/sim/commands/commands_test.cpp
constexpr std::uint64_t war = 2880690382601430883U;                // tests/sim/tick/war_test.cpp
constexpr std::uint64_t navigatedWar = 13382846755410894437U;      // the same, with the group navigator
constexpr std::uint64_t computerPlayers =
    3019118958554566977U;  // four of them; it changes with what they decide

// tests/generated_maps/main.cpp: a row for each version of the recipe, and a column for each world. Ids live
// on in replays, so only a change of the demo's data may renew a row. A change of the generator gets a new
// one.
constexpr std::uint64_t generatedMaps[8][8] = {
    {0xf258d94da7e50d53, 0xf258d94da7e50d53, 0xf258d94da7e50d53, 0xa613db784667fd29, 0x447af58cafc4f5d9,
     0x15067412ef7c038c, 0x3302983c96323ee4, 0x9b652d01d14714a2},
    {0x30f4c306adcf471f, 0x30f4c306adcf471f, 0x30f4c306adcf471f, 0x02861f48fdfbe0d4, 0x924b3a227240ed57,
     0x2f4170098287cf58, 0x81b7e8961ff81ab5, 0xd94a744128fdddea},
    {0xfec5c1feaebf0f99, 0xfec5c1feaebf0f99, 0xfec5c1feaebf0f99, 0x2a4581e7f6dfca00, 0x04938d71a1d4804d,
     0x20f2abf82df5fb24, 0x5a5d5c7d89f7df89, 0xee97fba1288fd03d},
    {0x14c3e9cf24035e27, 0x71c46e12954c6cae, 0xfec5c1feaebf0f99, 0x2a4581e7f6dfca00, 0x04938d71a1d4804d,
     0x20f2abf82df5fb24, 0x5a5d5c7d89f7df89, 0xee97fba1288fd03d},
    {0x14c3e9cf24035e27, 0x71c46e12954c6cae, 0xfec5c1feaebf0f99, 0x2a4581e7f6dfca00, 0x04938d71a1d4804d,
     0x20f2abf82df5fb24, 0x5a5d5c7d89f7df89, 0xee97fba1288fd03d},
    {0x9981fb2f507a51ec, 0xed70ca6d14281ab1, 0xfec5c1feaebf0f99, 0x2a4581e7f6dfca00, 0x04938d71a1d4804d,
     0x20f2abf82df5fb24, 0x5a5d5c7d89f7df89, 0xee97fba1288fd03d},
    {0x599caa4dc22a1894, 0x3acc444b62151f35, 0xfec5c1feaebf0f99, 0x2a4581e7f6dfca00, 0x04938d71a1d4804d,
     0x20f2abf82df5fb24, 0x5a5d5c7d89f7df89, 0xee97fba1288fd03d},
    {0x3d34cdceb5741ccd, 0xcf10cebe2126ca43, 0xfec5c1feaebf0f99, 0x2a4581e7f6dfca00, 0x04938d71a1d4804d,
     0x20f2abf82df5fb24, 0x5a5d5c7d89f7df89, 0xee97fba1288fd03d},
};

}  // namespace vh::test::expected
