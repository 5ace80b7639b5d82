#pragma once

#include "client/frame/frame.h"
#include "client/frame/viewer_facts.h"
#include "sim/core/cells.h"

#include <cstdint>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::client {

// Turns the World's counts of who sees which cell into a Frame's fog. It keeps the fog from tick to tick and
// redoes only the blocks that the World has marked; a Frame that already holds this version is not written.
class FogCapture {
  public:
    // Clears the World's marks.
    void capture(sim::World& world, const ViewerFacts& viewerFacts, Frame& frame);

  private:
    // All that decides the fog beside the counts. When it changes, the fog is made anew.
    struct Key {
        std::int32_t epoch = 0, width = 0, height = 0;
        int viewer = -1;
        bool counted = false;  // The World has had a tick, and so has counts.
        bool allExplored = false, exploredIsVisible = false;
        bool operator==(const Key&) const = default;
    };
    // One player's planes; null where the World has none for that player.
    struct Source {
        const std::int32_t* counts = nullptr;
        const std::uint16_t* explored = nullptr;
    };

    static Key keyOf(const sim::World& world, int viewer, std::int32_t epoch);
    Source sourceOf(const sim::World& world) const;
    Source lookBeforeFirstTick(const sim::World& world);
    bool redo(const Source& source, const sim::CellRect& cells);  // Returns whether anything changed.
    bool redoMarked(const Source& source, const sim::World& world);

    Key key;
    std::vector<std::uint8_t> fog;
    std::uint32_t version = 0;
    std::vector<std::int32_t> firstCounts;
    std::vector<std::uint16_t> firstExplored;
};

}  // namespace vh::client
