#include "sim/missions/cargo_stages.h"

#include "sim/build/workers.h"
#include "sim/orders/queue.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/units/cargo.h"

namespace vh::sim::transports {

using namespace mission_event;

bool isWorkingOn(const Unit& transport, bool Order::*kind) {
    return !transport.orders.empty() && currentOf(transport).*kind && !keepsStill(transport.orders.front());
}

void sleep(const World& world, RetailMissionState& mission, std::int32_t ticks) {
    mission.waitMask |= timer;
    mission.wakeTick = world.clock.tick + static_cast<std::uint32_t>(ticks);
}

void refuse(World& world, Unit& transport) {
    build::say(world, transport, build::WorkNotice::NoWay);
    dropLeg(world, transport);
}

void failForNow(World& world, Unit& transport, Order& order) {
    constexpr std::uint8_t mostFailures = 5;
    if (&order != &transport.orders.back() || ++order.approachRetries > mostFailures)
        return refuse(world, transport);
    order.missionBFlags |= failedOnce;
    order.approachTries = 0;
    order.missionB.stage = firstStage;
    sleep(world, order.missionB, 30 + world.gameRand(30));
}

bool choosePlace(const World& world, const Unit& cargo, Fixed& x, Fixed& z) {
    if (canStandAt(world, cargo, x, z)) return true;
    const auto beside = exitSpot(world, *cargo.type, x.toFloat(), z.toFloat());
    if (!beside) return false;
    x = Fixed::fromFloat(beside->x);
    z = Fixed::fromFloat(beside->z);
    return canStandAt(world, cargo, x, z);
}

bool hasGroundNear(const World& world, const Unit& cargo, Fixed x, Fixed z) {
    constexpr std::int32_t reach = 12;  // cells
    const CellRect body = footprintOf(*cargo.type, x, z);
    for (Cell first{0, body.z - reach}; first.z <= body.z + reach; ++first.z)
        for (first.x = body.x - reach; first.x <= body.x + reach; ++first.x)
            if (mobilePlacement(world, *cargo.type, cargo.id, first, true)) return true;
    return false;
}

}  // namespace vh::sim::transports
