#pragma once

#include "client/frame/unit_record.h"

namespace vh::sim {
class World;
}

namespace vh::client {

// The same unit in the frame before. Without a record it is new, or the World has jumped.
struct Earlier {
    const UnitR* record = nullptr;
    std::uint32_t tick = 0;
};

// Writes where a unit is, how it moves, and what its animation makes of that.
void captureMotion(const sim::World& world, const sim::Unit& unit, Earlier earlier, UnitR& record);

}  // namespace vh::client
