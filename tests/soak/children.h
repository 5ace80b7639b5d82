#pragma once

#include "net/wire/room.h"

#include <cstdint>
#include <filesystem>
#include <string>

// The child processes of a soak run. Each tells its parent what happens to it, one line at a time, and ends
// when it is asked to.
namespace vh::soak {

constexpr const char* password = "correct horse battery";
constexpr int vandalCount = 9;

struct ChildPlan {
    std::string role;  // "host", "guest", "watcher" or "vandal"
    std::string account;
    std::filesystem::path home;
    std::uint16_t port = 0;  // A parent that leaves it 0 puts a relay in between.
    std::string map;         // The others know their room by it.
    std::uint32_t seed = 0;
    net::GameOptions rules = {};
};

// Plays or watches one game, with random orders and a recording.
void runClient(const ChildPlan& plan);

// Guesses the password of a room, uploads the largest map, starts a game on it with many accounts, and has
// them all flood the server.
void runVandal(const ChildPlan& plan);

}  // namespace vh::soak
