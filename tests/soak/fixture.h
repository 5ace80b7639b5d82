#pragma once

#include "net/packages/package.h"
#include "net/wire/room.h"

#include <random>

// What the games of a soak run play. Every game has four seats, of which the last is an AI's.
namespace vh::soak {

constexpr int seatsAtTable = 4;

struct Fixture {
    std::string title;              // for the report
    std::string map;                // as the room calls it; no two games have the same
    net::maps::PackagePtr package;  // Only the host has it. Null for a generated map.
    net::GameOptions rules;
};

// Deals a plain map, a scenario and a generated map, each in both pathfinding modes. All six come up once in
// six games, in an order that changes, so that in a long run each of them meets each fault.
class FixtureDeck {
  public:
    Fixture deal(std::mt19937& random);

  private:
    std::vector<std::size_t> cards;
};

}  // namespace vh::soak
