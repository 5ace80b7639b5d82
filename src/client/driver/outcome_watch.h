#pragma once

#include "client/frame/viewer_facts.h"

#include <atomic>
#include <cstdint>

namespace vh::sim {
class World;
}

namespace vh::client {

// Decides, once, how the match has ended for the one who looks at it. The thread that ticks calls look();
// any thread may read the result.
class OutcomeWatch {
  public:
    void look(const sim::World& world, const ViewerFacts& viewerFacts);

    std::atomic<int> matchOutcome = 0;  // Above 0 won, below 0 lost.
    std::atomic<std::uint32_t> outcomeTick = 0;
    std::atomic<bool> resultReached = false;  // For the recorder to take.

  private:
    int byElimination(const sim::World& world, const ViewerFacts& viewerFacts);

    std::uint32_t teamsSeenAlive = 0;  // A bit for each. Who never had an enemy cannot win.
};

}  // namespace vh::client
