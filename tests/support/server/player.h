#pragma once

#include "data/archives/vfs.h"
#include "net/session/mp_client.h"
#include "sim/types/type_registry.h"
#include "sim/world/world.h"

#include <random>

namespace vh::test {

// A client without a window: a real session, and a World of its own that plays the ticks and reports hashes.
class Player {
  public:
    net::MpClient session;
    std::optional<sim::World> world;  // once the game has started
    std::uint32_t tick = 0;           // the next to play
    std::uint64_t matchHash = 0;      // of the data that the match is played on

    Player(const std::filesystem::path& installation, const std::filesystem::path& cache);

    // Polls, gets ready whenever it is not, loads the match when it starts, and plays what has arrived.
    void step(std::uint64_t nowMs);

    // Sends one of its units to a random place, with a selection order if the room has those.
    void giveOrder(std::mt19937& random);

  private:
    hpi::Vfs files;
    sim::TypeRegistry types;
    std::uint32_t lastOrder = 0;
    std::uint64_t readyAskedAt = 0;

    void getReady();
    void load();
};

// Applies one bundle and plays its tick.
void playTick(sim::World& world, const sim::TypeRegistry& types, const net::Bundle& bundle);

}  // namespace vh::test
