#include "sim/orders/chase.h"

#include "sim/core/cells.h"
#include "sim/core/trig.h"
#include "sim/membership/membership.h"
#include "sim/orders/making_way.h"
#include "sim/orders/paths.h"
#include "sim/types/unit_type.h"
#include "sim/world/order_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <optional>

namespace vh::sim {
namespace {

std::int32_t between(GroundPoint a, GroundPoint b) {
    return static_cast<std::int32_t>(distanceBetween(a.x, a.z, b.x, b.z));
}

// In map units, along the way that the unit has been given: round a mountain that may first lead away from
// the target. None while it does not know its way.
std::optional<std::int32_t> wayTo(const World& world, const Unit& unit, const Unit& target) {
    if (nav::supports(world, unit)) return nav::wayLeft(world, unit);
    const bool awaitsRoute = !unit.type->canFly && (unit.lastSearchTick < 0 || pathPending(world, unit));
    if (awaitsRoute && unit.orders.front().base) return std::nullopt;
    GroundPoint at{unit.x, unit.z};
    std::int32_t length = 0;
    for (const Order& leg : unit.orders) {
        if (leg.base) break;
        length += between(at, {leg.x, leg.z});
        at = {leg.x, leg.z};
    }
    return length + between(at, {target.x, target.z});
}

bool stands(const World& world, const Unit& target) {
    constexpr std::uint32_t settled = 150;
    return target.type->maxVelocity <= Fixed() || (target.flightState != flight_state::airborne &&
                                                   world.clock.tick >= target.motion.bodyMovedTick + settled);
}

}  // namespace

void beginChase(Unit& unit) {
    unit.work.workStallTicks = 0;
    unit.work.workBestDistance = neverTick;
}

std::int32_t turnsInVain(const World& world, Unit& unit, const Unit& target) {
    std::int32_t &turns = unit.work.workStallTicks, &least = unit.work.workBestDistance;
    if (stands(world, target)) {
        // Each step on the way is one nearer, also when the way turns out longer than it looked.
        least = neverTick;
        // Whoever stands in a queue gets on with it.
        const std::uint32_t waited = world.clock.tick - queueGotOnTick(world, unit);
        return turns = std::min(turns + 1, static_cast<std::int32_t>(waited));
    }
    // Thousands may be on their way to a fight, so each of them measures only twice a second.
    constexpr std::int32_t betweenLooks = 15;
    if ((world.clock.tick + static_cast<std::uint32_t>(unit.id)) % betweenLooks != 0) return turns;
    const std::optional<std::int32_t> left = wayTo(world, unit, target);
    if (!left) return turns;
    if (*left > least - cellSize) return turns += betweenLooks;
    least = *left;
    return turns = 0;
}

}  // namespace vh::sim
