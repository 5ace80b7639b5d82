#pragma once

#include <cstdint>

// The states in which these scenes end, on every machine and for every number of workers. A number changes
// only with a rule of the game, with what the digest covers or with the demo's data, and the commit that
// renews it says which. When you meant to change none of them, docs/determinism.md tells how to find what
// did.
namespace vh::test::expected {

// The demo's data with which the others were made, so that a test can tell new data from a new rule.
constexpr std::uint64_t demoData = 4430078321027536045U;

constexpr std::uint64_t crowdOnItsWay = 4107493462177137171U;     // tests/sim/world/world_test.cpp
constexpr std::uint64_t recordedCommands = 8473816940842730822U;  // tests/sim/commands/commands_test.cpp
constexpr std::uint64_t war = 4356111520364754887U;               // tests/sim/tick/war_test.cpp
constexpr std::uint64_t navigatedWar = 974941576710527519U;     // the same, with the group navigator
constexpr std::uint64_t computerPlayers =
    1593961818559935255U;  // four of them; it changes with what they decide

// tests/generated_maps/main.cpp: a row for each version of the recipe, and a column for each world. Ids live
// on in replays, so only a change of the demo's data may renew a row. A change of the generator gets a new
// one.
constexpr std::uint64_t generatedMaps[8][8] = {
    {0x48f2d072609b257b, 0x48f2d072609b257b, 0x48f2d072609b257b, 0x1b840ffd2bbf014b, 0x2f4f8efbadcb432a,
     0xac68d37e3e7c3637, 0xbd2665edf3de1a06, 0x5b5c99a8b266380f},
    {0x1af82e6f360d9fda, 0x1af82e6f360d9fda, 0x1af82e6f360d9fda, 0x96121d5856db7196, 0xd1abb60008221864,
     0x0d00b954de8158ae, 0x42ccd7a3a6cc970c, 0x669c70d73a24378f},
    {0x6666735eb95465ee, 0x6666735eb95465ee, 0x6666735eb95465ee, 0x05b730badab16065, 0x51d49c160c9da337,
     0x43f137413eac68d8, 0x13bb23ed8a9c4c64, 0x224a41e872be9629},
    {0x14c3e9cf24035e27, 0x71c46e12954c6cae, 0x6666735eb95465ee, 0x05b730badab16065, 0x51d49c160c9da337,
     0x43f137413eac68d8, 0x13bb23ed8a9c4c64, 0x224a41e872be9629},
    {0x14c3e9cf24035e27, 0x71c46e12954c6cae, 0x6666735eb95465ee, 0x05b730badab16065, 0x51d49c160c9da337,
     0x43f137413eac68d8, 0x13bb23ed8a9c4c64, 0x224a41e872be9629},
    {0x9981fb2f507a51ec, 0xed70ca6d14281ab1, 0x6666735eb95465ee, 0x05b730badab16065, 0x51d49c160c9da337,
     0x43f137413eac68d8, 0x13bb23ed8a9c4c64, 0x224a41e872be9629},
    {0x599caa4dc22a1894, 0x3acc444b62151f35, 0x6666735eb95465ee, 0x05b730badab16065, 0x51d49c160c9da337,
     0x43f137413eac68d8, 0x13bb23ed8a9c4c64, 0x224a41e872be9629},
    {0x3d34cdceb5741ccd, 0xcf10cebe2126ca43, 0x6666735eb95465ee, 0x05b730badab16065, 0x51d49c160c9da337,
     0x43f137413eac68d8, 0x13bb23ed8a9c4c64, 0x224a41e872be9629},
};

}  // namespace vh::test::expected
