#include "sim/units/cargo.h"

#include "sim/core/require.h"
#include "sim/orders/paths.h"
#include "sim/planes/air_grid.h"
#include "sim/planes/bodies.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/planes/surface_height.h"
#include "sim/types/unit_type.h"
#include "sim/units/piece_points.h"
#include "sim/units/slots.h"
#include "sim/world/order_facts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <array>

// What it is like to be carried.
namespace vh::sim {
namespace {

// A unit on board keeps only the orders that wait for something, and what a mission script has planned for
// it.
void dropOwnOrders(const World& world, Unit& cargo) {
    const auto outlastsTheTrip = [&](const Order& o) {
        if (isWait(o)) return true;
        const std::vector<ScriptedOrder>& scripted = world.scripts.scriptedOrders;
        if (o.scriptedIndex == 0 || o.scriptedIndex > scripted.size()) return false;
        const ScriptedOrder::Kind kind = scripted[o.scriptedIndex - 1U].kind;
        return kind != ScriptedOrder::Kind::SelfDestruct;
    };
    std::erase_if(cargo.orders, [&](const Order& o) { return !outlastsTheTrip(o); });
}

void leaveTheGround(World& world, Unit& cargo, const Unit& transport) {
    cancelPath(world, cargo);
    if (cargo.weapons.scriptTarget != 0) clearScriptWeaponTarget(world, cargo);
    groundRemove(world, cargo);
    cargo.carrierId = transport.id;
    cargo.speed = Fixed();
    cargo.x = transport.x;
    cargo.z = transport.z;
    air_grid::stampAirOccupant(world, cargo);
}

}  // namespace

bool isCarriedBy(const Unit* cargo, const Unit& carrier) {
    return cargo && cargo->alive() && cargo->carrierId == carrier.id;
}

Unit* newestCargo(World& world, const Unit& carrier) {
    for (const std::int32_t id : carrier.transport.attached)
        if (Unit* const cargo = world.unit(id); isCarriedBy(cargo, carrier)) return cargo;
    return nullptr;
}

// One unit carries another, but never a third through it.
bool canAttachCargo(const World& world, const Unit& transport, const Unit& cargo) {
    const auto isOnBoard = [&](std::int32_t id) { return isCarriedBy(world.unit(id), cargo); };
    return &transport != &cargo && transport.alive() && cargo.alive() && transport.carrierId == 0 &&
           (cargo.carrierId == 0 || cargo.carrierId == transport.id) &&
           std::ranges::none_of(cargo.transport.attached, isOnBoard);
}

void attachCargo(World& world, Unit& transport, Unit& cargo, std::int32_t piece) {
    require(canAttachCargo(world, transport, cargo), "a unit boards another that cannot take it");
    cargo.carrierPiece = static_cast<std::int8_t>(piece);
    if (cargo.carrierId == transport.id) return;
    leaveTheGround(world, cargo, transport);
    std::vector<std::int32_t>& attached = transport.transport.attached;
    attached.insert(attached.begin(), cargo.id);
    cargo.missions.standbyActive = false;
    if (transport.type->isAirBase) return;
    cargo.transport.weaponsOnlyUntil = 0;
    dropOwnOrders(world, cargo);
    setSlotsAuto(world, cargo);
}

bool embarkInto(World& world, std::int32_t cargoId, std::int32_t transportId) {
    Unit* const cargo = world.unit(cargoId);
    Unit* const transport = world.unit(transportId);
    const auto isFree = [](const Unit* unit) {
        return unit && unit->alive() && unit->type && unit->carrierId == 0;
    };
    if (cargo == transport || !isFree(cargo) || !isFree(transport) || !cargo->transport.attached.empty() ||
        cargo->type->maxVelocity <= Fixed() || !transport->type->canLoad)
        return false;
    dropOwnOrders(world, *cargo);
    leaveTheGround(world, *cargo, *transport);
    transport->transport.attached.push_back(cargoId);
    return true;
}

void releaseCargo(World& world, Unit& transport, Unit& cargo, Fixed x, Fixed z) {
    require(cargo.carrierId == transport.id, "a transport sets down what it does not carry");
    std::erase(transport.transport.attached, cargo.id);
    cargo.carrierId = 0;
    cargo.carrierPiece = -1;
    cargo.x = x;
    cargo.z = z;
    settleOnSurface(world, cargo);
    groundStamp(world, cargo);
}

void letOut(World& world, Unit& carrier, Unit& cargo) {
    if (!cargo.type->canFly) {
        const auto spot = exitSpot(world, *cargo.type, carrier.x.toFloat(), carrier.z.toFloat());
        if (spot) releaseCargo(world, carrier, cargo, Fixed::fromFloat(spot->x), Fixed::fromFloat(spot->z));
        return;
    }
    std::erase(carrier.transport.attached, cargo.id);
    cargo.carrierId = 0;
    cargo.carrierPiece = -1;
    cargo.flightState = flight_state::airborne;
    air_grid::stampAirOccupant(world, cargo);
}

Point3 cargoAttachPoint(const World& world, const Unit& transport, const Unit& cargo) {
    return unitPiecePoint(world, transport, cargo.carrierPiece);
}

void carriedOrientation(const World& world, Unit& cargo, const Unit& carrier, std::int32_t piece) {
    std::array<std::int32_t, 3> turn{};
    if (const UnitScript& script = scriptOf(world, carrier); script && piece >= 0) {
        const auto pieces = script.machine.pieces();
        const auto held = static_cast<std::size_t>(piece);
        if (held < pieces.size()) turn = pieces[held].angle;
    }
    cargo.heading = static_cast<Bam>(carrier.heading + turn[1]);
    cargo.motion.pitch = static_cast<std::int16_t>(carrier.motion.pitch + turn[0]);
    cargo.motion.roll = static_cast<std::int16_t>(carrier.motion.roll + turn[2]);
}

bool canStandAt(const World& world, const Unit& cargo, Fixed x, Fixed z) {
    const CellRect body = footprintOf(*cargo.type, x, z);
    return mobilePlacement(world, *cargo.type, cargo.id, {body.x, body.z});
}

void scriptAttach(World& world, Unit& transport, std::int32_t cargoId, std::int32_t piece) {
    Unit* const cargo = world.unit(cargoId);
    if (cargo && cargo->type && canAttachCargo(world, transport, *cargo))
        attachCargo(world, transport, *cargo, piece);
}

void scriptDrop(World& world, Unit& transport, std::int32_t cargoId) {
    Unit* const cargo = world.unit(cargoId);
    if (!isCarriedBy(cargo, transport)) return;
    const Point3 place = cargoAttachPoint(world, transport, *cargo);
    if (!canStandAt(world, *cargo, place[0], place[2])) return;
    releaseCargo(world, transport, *cargo, place[0], place[2]);
}

}  // namespace vh::sim
