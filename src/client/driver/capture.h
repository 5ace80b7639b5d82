#pragma once

#include "client/driver/event_capture.h"
#include "client/driver/fog_capture.h"
#include "client/driver/sensors.h"
#include "client/frame/match_facts.h"
#include "client/work/thread_pool.h"

#include <optional>

namespace vh::sim {
class TypeRegistry;
}

namespace vh::client {

class Snapshots;

// Copies what the picture needs out of the World, on the thread that ticks it. Nothing that it does changes
// the course of the match. Once its vectors have grown it allocates nothing.
class Capture {
  public:
    Capture(const sim::World& world, const sim::TypeRegistry& registry);

    // After every tick.
    void events(sim::World& world, const ViewerFacts& viewerFacts, Snapshots& snapshots);
    // After the last of the ticks that run in one go.
    void frame(sim::World& world, const ViewerFacts& viewerFacts, Snapshots& snapshots, std::uint64_t nowNs);

    // Threads are born on the processors of the thread that makes them: a pinned one must not be the first to
    // need the pool.
    ThreadPool& pool();

  private:
    void captureUnits(const sim::World& world, const ViewerFacts& viewerFacts, const Frame& previous,
                      Frame& frame);
    void indexUnits(Frame& frame);

    EventCapture eventCapture;
    TickEvents fresh;
    FogCapture fog;
    Sensors sensors;
    std::vector<std::int32_t> corpseOfType;
    std::vector<WorldPoint> points;
    std::optional<ThreadPool> capturePool;
};

MatchFacts factsOf(const sim::World& world);

}  // namespace vh::client
