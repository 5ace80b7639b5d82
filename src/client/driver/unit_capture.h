#pragma once

#include "client/frame/frame.h"
#include "client/frame/viewer_facts.h"

#include <cstdint>
#include <span>

namespace vh::sim {
class World;
}

namespace vh::client {

// What the capture of every unit of one tick shares.
struct UnitCapture {
    const sim::World& world;
    const ViewerFacts& viewerFacts;
    const Frame& frame;                          // Being written; it has its stamp.
    const Frame* previous;                       // Null when the World has jumped since the last frame.
    std::span<const std::int32_t> corpseOfType;  // By the type's index.

    // Writes all of the record but its visibility. The record may have been another unit's: its vectors are
    // kept for their memory, and every field is written. For several threads at once.
    void write(const sim::Unit& unit, UnitR& record) const;
};

}  // namespace vh::client
