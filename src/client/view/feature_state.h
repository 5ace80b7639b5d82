#pragma once

#include "client/frame/world_point.h"

#include <cstdint>
#include <string>

namespace vh::client {

// A tree, rock or deposit on the map, without its art: what planners and picking need to know of it.
struct FeatureState {
    std::int32_t id = 0;  // The World's: the index of its first cell.
    float x = 0, z = 0;   // The middle of its footprint.
    std::int32_t footprintX = 1, footprintZ = 1;
    std::string name;             // Of its definition, in lower case.
    std::int32_t typeIndex = -2;  // Into MatchFacts::featTypes; -2 until the World has been asked.
    bool drawn = true;            // It is still on the map.
    bool tracked = false;         // The World has a record of it.
    bool reclaimable = false, blocking = false;
    bool burning = false;
    std::int32_t burnStart = 0;  // A tick.
    std::int32_t fadeEnd = 0,
                 deathTick = 0;  // The ticks at which it is gone, or replaced by its remains; or 0.

    WorldPoint point() const { return {x, z}; }
};

}  // namespace vh::client
