#pragma once

#include "base/bytes.h"
#include "net/wire/bundle.h"
#include "net/wire/game_messages.h"

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

// What passes between the network thread and a game's worker, once in each direction for every tick.
namespace vh::srv {

// What a bundle counts against the replay memory of its game.
inline std::uint64_t logWeight(ByteView bundle) { return bundle.size() + 48; }

struct ThreadShare {
    unsigned threads = 1;
    bool pinned = false;    // The server pins threads, even if no processor is left for this game.
    std::vector<int> cpus;  // The first is that of the worker itself.
};

struct TickInput {
    std::uint32_t tick = 0;
    std::vector<net::Command> commands;
    std::vector<net::Event> events;
    std::uint64_t replayBudget = UINT64_MAX;  // The log may still take this weight.
    ThreadShare share;
    bool wantHash = false;    // Players will report hashes.
    bool keepReplay = false;  // The replay needs checks.
};

// How a game stands.
struct Standing {
    std::bitset<net::seatCount> defeated;
    bool decided = false;
    std::uint8_t winner = net::noWinner;  // a team
    std::int8_t missionOutcome = 0;       // Above 0 the mission is won, below 0 lost.
};

struct TickResult {
    bool overBudget = false;  // The bundle did not fit the log. Nothing was applied and nothing else is set.
    Bytes bundle;
    bool outgrown = false;  // The match needs more memory than it may have, and cannot go on.
    std::string fault;      // What the simulation found broken in this tick. The game cannot go on.
    std::optional<std::uint64_t> stateHash;
    std::optional<std::uint64_t> posDigest;  // Only at the ticks that a replay checks.
    Standing standing;
    // The bytes of each seat's commands in the bundle, and how many commands were left out of it.
    std::array<std::uint64_t, net::seatCount> logged = {};
    std::array<std::uint32_t, net::seatCount> unheeded = {};
};

}  // namespace vh::srv
