#pragma once

#include "net/packages/package.h"
#include "net/wire/replay_header.h"
#include "server/game/game.h"
#include "server/limits/options.h"
#include "server/limits/throttle.h"
#include "server/peers/party.h"

namespace vh::srv {

struct EndedGame {
    std::uint32_t id = 0;
    Time createdAt;
    net::ReplayHeader header;
    std::unique_ptr<Game> game;
    std::array<net::maps::PackagePtr, 2> packages;  // They only have to be freed, which takes a while too.
    bool isKept = true;
};

// Takes ended games off the network thread: one worker writes their replays, if the server keeps any, and
// frees their Worlds.
class Replays {
  public:
    Replays(const Options& serverOptions, Runner& runner);

    void keep(EndedGame ended);

    // Whether a game that this party has started may leave a replay. Games of a second each would fill the
    // folder for everybody, so after the first sixty in a row there is one a minute.
    bool mayKeep(std::uint32_t gameId, const Party& party, Time now);

    // True until every replay is on the disk or has been given up.
    bool isWriting() const { return latest && !latest->ready(); }

  private:
    const Options& options;
    std::unique_ptr<Worker> worker;
    std::optional<Task<bool>> latest;
    Throttle byParty;
};

}  // namespace vh::srv
