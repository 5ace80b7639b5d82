#pragma once

#include "client/frame/tick_events.h"
#include "client/frame/viewer_facts.h"

#include <cstdint>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::client {

// Takes what a tick has left for eyes and ears. It remembers what smokes and who flies, so that it can report
// each end and each landing once.
class EventCapture {
  public:
    // Adds the tick's events to `events`, whose one blank smoke tick it fills if there is one. Takes hits,
    // emissions and sounds out of the World's output, which no rule reads.
    void capture(sim::World& world, const ViewerFacts& viewerFacts, TickEvents& events);

  private:
    struct Fire {
        std::int32_t feature = 0;
        std::uint64_t serial = 0;
    };
    struct Flight {
        bool known = false, inFlight = false;
        std::uint32_t takeoffs = 0, landings = 0;
        bool operator==(const Flight&) const = default;
    };

    void captureFires(sim::World& world, SmokeTick& smoke);
    void captureEmissions(sim::World& world, const ViewerFacts& viewerFacts, SmokeTick& smoke);
    void captureUnits(const sim::World& world, TickEvents& events);

    std::uint32_t lastTick = 0;
    std::vector<std::int32_t> effectUnits;  // Ascending: they have had emissions, and no end yet.
    std::vector<Fire> fires;                // Those that smoked in the last tick.
    std::vector<Flight> flights;            // By unit id.
};

}  // namespace vh::client
