#pragma once

#include "platform/cpus.h"

#include <optional>
#include <span>

namespace vh {
struct Settings;
}

namespace vh::app {

// On a processor whose cores form groups with a cache each, the game gets one group and its server another,
// so that the two simulations do not push each other out of one cache.
struct CcdPlan {
    int gameCcd = 0, serverCcd = 0;
    std::vector<int> gameCpus, serverCpus;
    unsigned gameThreads = 1, serverThreads = 1;
};

// Empty unless the player wants it and there are two groups at least.
std::optional<CcdPlan> planCcds(const Settings& settings, std::span<const platform::Ccd> groups,
                                bool withLocalServer);

// Plans for the groups of this machine. The process must have all its processors.
std::optional<CcdPlan> planCcds(const Settings& settings, bool withLocalServer);

// Keeps this process on the game's group while it lives. A child inherits that, so the server starts before.
class GameCcd {
  public:
    explicit GameCcd(const std::optional<CcdPlan>& plan)
        : pinned(plan && platform::setProcessCpus(plan->gameCpus)) {}
    ~GameCcd() {
        if (pinned) platform::setProcessCpus({});
    }
    GameCcd(const GameCcd&) = delete;
    GameCcd& operator=(const GameCcd&) = delete;

  private:
    bool pinned;
};

}  // namespace vh::app
