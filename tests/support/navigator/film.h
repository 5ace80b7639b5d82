#pragma once

#include "sim/world/navigator/basics.h"

#include <cstdint>
#include <filesystem>
#include <map>
#include <vector>

namespace vh::sim {
class World;
}

namespace vh::test {

// Where every unit was in every tick, to be drawn afterwards. Bodies are green while they move, red when
// held, yellow while they wait for a field, violet when trapped, orange when engaged and white without an
// order. A dark stroke points to the front.
class Film {
  public:
    // Call it after every tick.
    void record(const sim::World& world);

    // Returns the cells that any unit has touched, with a margin.
    sim::nav::Box stage() const;

    // Draws the whole track of every unit, and the units as they are at the end.
    void drawTracks(const std::filesystem::path& file, const sim::nav::Box& cells) const;
    // Draws twelve frames in reading order, each with the tracks of the last moments before it.
    void drawFrames(const std::filesystem::path& file, const sim::nav::Box& cells, std::int32_t firstTick,
                    std::int32_t ticksApart) const;

  private:
    class Canvas;
    struct Pose {
        std::uint16_t x = 0, z = 0;  // Eighths of a map unit.
        std::uint8_t heading = 0, look = 0;
    };
    struct Track {
        std::int32_t firstTick = 0, sizeX = 0, sizeZ = 0;
        std::vector<Pose> poses;
    };

    void draw(Canvas& canvas, std::int32_t tick, std::int32_t trailTicks) const;

    std::int32_t width = 0, height = 0, lastTick = 0;
    std::vector<Track> tracks;                                  // By unit id.
    std::map<std::int32_t, std::vector<std::uint8_t>> grounds;  // The closed cells from a tick on.
    std::uint64_t groundRevision = 0;
};

}  // namespace vh::test
