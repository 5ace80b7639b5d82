#pragma once

#include "sim/orders/queue.h"

#include <functional>

// Orders put before all others, and orders taken back.
namespace vh::sim {

class World;

namespace commands {

struct QueuedMatch {
    OrderKind kind = OrderKind::None;
    Fixed x, z;
    std::int32_t targetId = 0;
    const UnitType* buildType = nullptr;
};

// Runs `apply`, which appends orders, so that they come before those that are already there.
void insertOrderFront(World& world, std::int32_t id, bool rally, const std::function<void()>& apply);
// Takes one order back, the first that matches.
bool removeQueuedMatch(World& world, std::int32_t id, bool rally, const QueuedMatch& match);

}  // namespace commands
}  // namespace vh::sim
