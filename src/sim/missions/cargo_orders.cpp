#include "sim/missions/cargo_orders.h"

#include "sim/orders/entry.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/units/cargo.h"
#include "sim/world/world.h"

#include <algorithm>
#include <utility>

namespace vh::sim::transports {

bool hasRoomFor(const World& world, const Unit& transport, const UnitType& cargo) {
    const UnitType& type = *transport.type;
    std::int32_t count = 0, size = cargo.footprintX;
    for (const std::int32_t id : transport.transport.attached) {
        const Unit* const other = world.unit(id);
        if (!isCarriedBy(other, transport)) continue;
        ++count;
        size += other->type->footprintX;
    }
    return cargo.footprintX <= type.transportSize && count < type.transportCapacity &&
           (type.transportTotalSize == 0 || size <= type.transportTotalSize);
}

bool isSubmerged(const World& world, const Unit& unit) {
    return std::int64_t{world.terrain.seaLevel} << 16 >=
           std::int64_t{unit.type->modelTop} + unit.groundHeight.raw();
}

bool canLoadInto(const World& world, std::int32_t cargoId, std::int32_t transportId) {
    const Unit* const cargo = world.unit(cargoId);
    const Unit* const transport = world.unit(transportId);
    const auto isReady = [](const Unit* unit) {
        return unit && unit->alive() && unit->type && unit->carrierId == 0 && !unit->underConstruction &&
               unit->paralysisTicks <= 0;
    };
    if (cargo == transport || !isReady(cargo) || !isReady(transport) || cargo->owner != transport->owner)
        return false;
    const UnitType& type = *cargo->type;
    const UnitType& carrier = *transport->type;
    return type.maxVelocity > Fixed() && !type.canFly && !type.cantBeTransported && carrier.canLoad &&
           (carrier.canFly || type.landCapable) && !isSubmerged(world, *cargo) &&
           hasRoomFor(world, *transport, type);
}

bool isFetching(const World& world, std::int32_t transportId, const Unit& cargo) {
    const Unit* const transport = world.unit(transportId);
    return transport && transport->alive() && transport->owner == cargo.owner &&
           std::ranges::any_of(transport->orders,
                               [&](const Order& order) { return order.load && order.targetId == cargo.id; });
}

Order pickUp(const Unit& cargo) {
    Order order;
    order.x = cargo.x;
    order.z = cargo.z;
    order.targetId = cargo.id;
    order.base = order.load = order.pickupLeg = true;
    order.missionB.stage = firstStage;
    return order;
}

Order setDown(const UnitType& transport, Fixed x, Fixed z) {
    Order order;
    order.x = x;
    order.z = z;
    order.base = order.unload = true;
    order.missionB.stage = firstStage;
    if (transport.canFly) return order;
    order.groundDrop = order.groundMission = order.goalSnapped = true;
    order.snappedGoalX = order.moveGoalX = x;
    order.snappedGoalZ = order.moveGoalZ = z;
    order.arrivalRadius = transport.canHover ? transport.footprintZ * 24 - 4 : -4;
    return order;
}

void loadInto(World& world, std::int32_t cargoId, std::int32_t transportId, bool append) {
    if (!canLoadInto(world, cargoId, transportId)) return;
    const Unit& cargo = *world.unit(cargoId);
    Unit& transport = *world.unit(transportId);
    if (!append) {
        orders::clearOrders(world, transport);
        transport.missions.standbyActive = false;
        transport.flight.idleLanding.reset();
    }
    orders::appendOrder(world, transport, pickUp(cargo));
}

void unloadAt(World& world, std::int32_t transportId, float x, float z, bool append) {
    Unit* const transport = world.unit(transportId);
    if (!transport || !transport->alive() || !transport->type || !transport->type->canLoad) return;
    const UnitType& type = *transport->type;
    if (!append) {
        if (transport->transport.attached.empty()) return;
        orders::clearOrders(world, *transport);
    }
    orders::appendOrder(world, *transport, setDown(type, Fixed::fromFloat(x), Fixed::fromFloat(z)));
}

}  // namespace vh::sim::transports
