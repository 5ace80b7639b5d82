#pragma once

#include "data/archives/vfs.h"
#include "data/generator/worlds.h"
#include "server/ai/controller.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace vh::test {

struct GameFiles {
    explicit GameFiles(const std::filesystem::path& installation);

    hpi::Vfs data;
    sim::TypeRegistry types;
};

constexpr std::uint32_t minutes(std::uint32_t count) { return count * 1800; }

// A seat with a person who gives no order.
constexpr std::optional<net::AiLevel> idle;

// Returns the id of the map that a world gives when no slider is moved.
std::string randomMap(std::uint8_t world, std::uint64_t seed);

struct Lineup {
    std::string map;
    std::vector<std::optional<net::AiLevel>> seats;
    std::uint32_t seed = 1;  // It also decides which side the first seat plays; the sides alternate.
    net::GameOptions options = {};
};

// A match of computer players without a server, in which everybody fights everybody.
class AiMatch {
  public:
    AiMatch(const GameFiles& files, const Lineup& lineup);

    // Lets the brains think, applies what they say and plays the tick.
    void step();
    // Steps until the tick has come or the match is over, and calls `watch` after each step.
    void playUntil(std::uint32_t tick, const std::function<void()>& watch = {});

    // Also when the last two commanders died in one explosion, and nobody has won.
    bool isOver() const;
    // Counts the player's finished units whose names end like this.
    int countOf(int player, std::string_view code) const;
    bool isStriking(const ai::Controller& controller) const;

    const GameFiles& files;
    sim::World world;
    std::vector<ai::Controller> controllers;
    std::vector<net::Command> commands;  // Of the last step.
    double thinkingMs = 0, tickMs = 0;   // Processor time of all brains in the last step, and of its tick.
};

}  // namespace vh::test
