#pragma once

#include <cstdint>

// The states in which these scenes end, on every machine and for every number of workers. A number changes
// only with a rule of the game, with what the digest covers or with the demo's data, and the commit that
// renews it says which. When you meant to change none of them, docs/determinism.md tells how to find what
// did.
namespace vh::test::expected {

constexpr std::uint64_t crowdOnItsWay = 4107493462177137171U;      // tests/sim/world/world_test.cpp
constexpr std::uint64_t recordedCommands = 13576710739378222567U;  // tests/sim/commands/commands_test.cpp
constexpr std::uint64_t war = 4947418408746824555U;                // tests/sim/tick/war_test.cpp
constexpr std::uint64_t navigatedWar = 6782645437947152367U;       // the same, with the group navigator
constexpr std::uint64_t computerPlayers =
    0x7c9d91aa2194a21d;  // four of them; it changes with what they decide

// tests/generated_maps/main.cpp: a row for each version of the recipe, and a column for each world. Ids live
// on in replays, so only a change of the demo's data may renew a row. A change of the generator gets a new
// one.
constexpr std::uint64_t generatedMaps[8][8] = {
    {0x42912d889505032e, 0x42912d889505032e, 0x42912d889505032e, 0x34e06d758597cc5d, 0x4c5a8bdcee7534b7,
     0xcdf8e0ea7164c0c0, 0x48c4181c66db35b4, 0xdff09fe774901a77},
    {0x26291e09a1ff2e42, 0x26291e09a1ff2e42, 0x26291e09a1ff2e42, 0x9a72c0d553b08cc2, 0x35ad4b7f611e6f7c,
     0xc4c4ec80d2112b3c, 0xc49415a21a2a137c, 0xcb4ccac62e7afdd7},
    {0x9011392e3d155c5a, 0x9011392e3d155c5a, 0x9011392e3d155c5a, 0x8524ef9a34774db3, 0x5a07fb2e24bd8577,
     0x1fd39d5d185b8fa6, 0xbe82d5e18eebf421, 0xf953fb7ddfdd667d},
    {0xc8909fb59c0c7afb, 0xb099b1b5be2f84b9, 0x9011392e3d155c5a, 0x8524ef9a34774db3, 0x5a07fb2e24bd8577,
     0x1fd39d5d185b8fa6, 0xbe82d5e18eebf421, 0xf953fb7ddfdd667d},
    {0xc8909fb59c0c7afb, 0xb099b1b5be2f84b9, 0x9011392e3d155c5a, 0x8524ef9a34774db3, 0x5a07fb2e24bd8577,
     0x1fd39d5d185b8fa6, 0xbe82d5e18eebf421, 0xf953fb7ddfdd667d},
    {0x3c01c587b627bfb6, 0xabf7292c82a0f3ab, 0x9011392e3d155c5a, 0x8524ef9a34774db3, 0x5a07fb2e24bd8577,
     0x1fd39d5d185b8fa6, 0xbe82d5e18eebf421, 0xf953fb7ddfdd667d},
    {0xdd102172b0ba622f, 0x401e96a01a44f3f2, 0x9011392e3d155c5a, 0x8524ef9a34774db3, 0x5a07fb2e24bd8577,
     0x1fd39d5d185b8fa6, 0xbe82d5e18eebf421, 0xf953fb7ddfdd667d},
    {0x116ff0abdc6a57c8, 0x114143c51ad0e430, 0x9011392e3d155c5a, 0x8524ef9a34774db3, 0x5a07fb2e24bd8577,
     0x1fd39d5d185b8fa6, 0xbe82d5e18eebf421, 0xf953fb7ddfdd667d},
};

}  // namespace vh::test::expected
