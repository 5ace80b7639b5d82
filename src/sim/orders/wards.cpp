#include "sim/orders/wards.h"

#include "sim/core/cells.h"
#include "sim/core/trig.h"
#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::orders {
namespace {

// The way that new units take out of a factory, from its middle. Not set for anything that has no door.
struct DoorAxis {
    std::int64_t x = 0, z = 0, length = 0;
    explicit operator bool() const { return length > 7; }
};
DoorAxis doorOf(const Unit& ward) {
    if (!ward.factory.doorDirSet || !ward.type->builder || ward.type->maxVelocity > Fixed()) return {};
    const std::int64_t x = ward.factory.doorDirX, z = ward.factory.doorDirZ;
    return {x, z, static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(x * x + z * z)))};
}

std::int32_t halfBody(const Unit& unit) { return std::max(unit.type->footprintX, unit.type->footprintZ) * 8; }

Fixed wholeUnits(std::int64_t value) {
    return Fixed::fromInt(static_cast<std::int32_t>(std::clamp<std::int64_t>(value, -32768, 32767)));
}

}  // namespace

RetailRingGoal guardRing(const Unit& guard, const Unit& ward) {
    RetailRingGoal ring;
    ring.centreX = firstCell(ward.x, guard.type->footprintX);
    ring.centreZ = firstCell(ward.z, guard.type->footprintZ);
    const std::int32_t wardSize = std::max(ward.type->footprintX, ward.type->footprintZ);
    ring.innerRadius = (guard.type->footprintX + wardSize + 2) * cellSize;
    ring.outerRadius = ring.innerRadius + 48;
    ring.outerCellsSq = (ring.outerRadius / cellSize) * (ring.outerRadius / cellSize);
    return ring;
}

bool guardInDoorLane(const Unit& guard, const Unit& ward, std::int32_t x, std::int32_t z) {
    const DoorAxis door = doorOf(ward);
    if (!door || guard.type->canFly) return false;
    const std::int64_t dx = x - ward.x.floorInt(), dz = z - ward.z.floorInt();
    const std::int64_t ahead = door.x * dx + door.z * dz, aside = door.z * dx - door.x * dz;
    return ahead > 0 && std::abs(aside) < door.length * (halfBody(guard) + 48);
}

void guardDoorPoint(const Unit& guard, const Unit& ward, Fixed& x, Fixed& z) {
    if (!guardInDoorLane(guard, ward, x.floorInt(), z.floorInt())) return;
    const DoorAxis door = doorOf(ward);
    const std::int64_t wardX = ward.x.floorInt(), wardZ = ward.z.floorInt();
    const std::int64_t dx = x.floorInt() - wardX, dz = z.floorInt() - wardZ;
    const std::int64_t awaySq = dx * dx + dz * dz, aside = halfBody(guard) + 56;
    if (aside * aside >= awaySq) return;
    // As far from the factory as before, but beside the lane, on the side where the guard is.
    const auto ahead = static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(awaySq - aside * aside)));
    const std::int64_t guardX = guard.x.floorInt() - wardX, guardZ = guard.z.floorInt() - wardZ;
    const std::int64_t side = door.z * guardX - door.x * guardZ >= 0 ? aside : -aside;
    x = wholeUnits(wardX + (door.x * ahead + door.z * side) / door.length);
    z = wholeUnits(wardZ + (door.z * ahead - door.x * side) / door.length);
}

bool doorGuard(const World& world, const Unit& unit) {
    if (unit.orders.empty()) return false;
    const Order& order = currentOf(unit);
    const Unit* const ward = world.unit(order.targetId);
    return order.guard && !order.exitSet && ward && ward->alive() &&
           unit.missions.wardHitSeen >= static_cast<std::uint32_t>(ward->hits.lastHitTick) &&
           std::ranges::none_of(unit.weapons.slotTarget, [](std::int32_t target) { return target != 0; });
}

bool canGuard(const Unit& unit, const Unit* ward) {
    return unit.alive() && unit.type && (unit.type->mobile || isFactory(unit)) && ward && ward != &unit &&
           ward->alive() && ward->owner == unit.owner;
}

void guard(World& world, std::int32_t id, std::int32_t wardId, bool append) {
    Unit* const unit = world.unit(id);
    const Unit* const ward = world.unit(wardId);
    if (!unit || !canGuard(*unit, ward)) return;
    Order order;
    order.x = ward->x;
    order.z = ward->z;
    order.targetId = wardId;
    order.guard = order.base = true;
    if (setRally(*unit, order, append)) return;

    UnitMissions& missions = unit->missions;
    if (!append) {
        clearOrders(world, *unit);
        unit->lastSearchTick = -1;
        unit->factory.doorMovedBy = 0;
        unit->factory.doorMoveCycle = 0;
        missions.guardNextTick = 0;
        missions.wardHitSeen = static_cast<std::uint32_t>(ward->hits.lastHitTick);
    }
    missions.guardJobTarget = missions.guardJobWard = 0;
    appendOrder(world, *unit, std::move(order));
}

Order& guardStandAside(Unit& unit) {
    unit.orders.erase(unit.orders.begin(),
                      unit.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(unit)));
    Order& order = unit.orders.front();
    order.segmentStarted = order.reached = order.halted = false;
    order.flightGoal.reset();
    order.pathSerial = 0;
    if (unit.type->canFly) order.missionA.waitMask = 0;
    return order;
}

}  // namespace vh::sim::orders
