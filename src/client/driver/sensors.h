#pragma once

#include "client/frame/frame.h"
#include "client/frame/viewer_facts.h"
#include "sim/sight/circles.h"

#include <cstdint>

namespace vh::sim {
class World;
}

namespace vh::client {

// The players who share their view with this one, a bit for each.
std::uint16_t playersSharingWith(const sim::World& world, int viewer);

// Whether the viewer, or a player who shares its view, sees the unit now.
bool localSeesLive(const sim::World& world, const ViewerFacts& viewerFacts, std::uint16_t sharing,
                   const sim::Unit& unit);

// What the viewer's eyes, radars and sonars make out at one tick.
class Sensors {
  public:
    void gather(const sim::World& world, const ViewerFacts& viewerFacts);

    // Sets the record's four flags of visibility. The frame has its fog already. For several threads at once.
    void detect(const sim::World& world, const Frame& frame, const sim::Unit& unit, UnitR& record) const;

  private:
    int viewer = 0;
    std::uint16_t sharing = 0;
    sim::Cell coveredSize;  // Of the map for which the covers were made.
    sim::CircleCover radars{0, 0}, jammers{0, 0};
};

}  // namespace vh::client
