#pragma once

#include "net/packages/package.h"
#include "net/wire/replay_header.h"
#include "server/game/game.h"
#include "server/limits/options.h"

namespace vh::srv {

struct EndedGame {
    std::uint32_t id = 0;
    Time createdAt;
    net::ReplayHeader header;
    std::unique_ptr<Game> game;
    std::array<net::maps::PackagePtr, 2> packages;  // They only have to be freed, which takes a while too.
};

// Takes ended games off the network thread: one worker writes their replays, if the server keeps any, and
// frees their Worlds.
class Replays {
  public:
    Replays(const Options& serverOptions, Runner& runner);

    void keep(EndedGame ended);

    // True until every replay is on the disk or has been given up.
    bool isWriting() const { return latest && !latest->ready(); }

  private:
    const Options& options;
    std::unique_ptr<Worker> worker;
    std::optional<Task<bool>> latest;
};

}  // namespace vh::srv
