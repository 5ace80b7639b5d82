#pragma once

#include "client/terrain/chunk_grid.h"

#include <optional>

namespace vh::terrain {

// How much the view needs a chunk, the greatest need first.
enum class Urgency : std::uint8_t {
    Hole,     // It is visible, and no other mip can stand in for it.
    Visible,  // It is visible, and another mip stands in for it.
    Near,
    Far,  // It lies in the far ring, or is of the mip that the view has just left.
    Useless,
};

// Follows the view from frame to frame: which chunks it shows, where it is heading, and whether it moves so
// wildly that a chunk would be out of sight before it was composed.
class ChunkFocus {
  public:
    ChunkTuning tuning;

    // `all` are the chunks of the map.
    void follow(const MapWindow& window, const GridRange& all, int mip, std::uint64_t nowMs);

    int mip() const { return level; }
    const GridRange& visible() const { return inView; }
    const GridRange& nearRing() const { return inner; }
    const GridRange& farRing() const { return outer; }

    bool shows(ChunkKey key) const { return key.mip == level && inView.holds(key); }
    bool liesAhead(ChunkKey key) const;
    bool pausesRequests() const;
    // Never gives `Hole`: whether anything stands in is for the caller to know.
    Urgency urgencyOf(ChunkKey key) const;
    // Orders by urgency, then by the distance from the middle of the view. Smaller comes first.
    std::uint32_t priorityOf(ChunkKey key, Urgency urgency) const;
    static std::uint32_t firstPriorityOf(Urgency urgency) { return std::uint32_t(urgency) << 24; }

  private:
    struct Point {
        float x = 0, z = 0;
    };

    void watchMotion(Point to, Point size);
    bool within(std::optional<std::uint64_t> since, std::uint64_t ms) const {
        return since && now - *since < ms;
    }

    int level = -1;
    int previousLevel = -1;
    std::uint64_t now = 0;
    std::uint64_t levelChangedMs = 0;
    std::uint64_t framesAtLevel = 0;
    GridRange inView, inner, outer;
    Point centre, viewSize;  // in map pixels
    Point step;              // of the centre in this frame, while it pans
    Point sample;            // the centre at `sampleMs`; frames can be shorter than the clock's millisecond
    std::uint64_t sampleMs = 0;
    std::optional<std::uint64_t> fastPanMs, jumpMs, jumpingMs;
};

}  // namespace vh::terrain
