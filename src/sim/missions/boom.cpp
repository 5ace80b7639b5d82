#include "sim/missions/boom.h"

#include "sim/core/trig.h"
#include "sim/ground/steering.h"
#include "sim/missions/cargo_orders.h"
#include "sim/missions/cargo_stages.h"
#include "sim/missions/put_in_front.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/cargo.h"
#include "sim/units/script_values.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <limits>
#include <utility>

namespace vh::sim::transports {
namespace {

using namespace mission_event;

constexpr std::int32_t ticksToGetOn = 150;  // after which somebody looks whether a transport still drives
constexpr std::int64_t nearShore = 400;     // map units

void awaitEndOfRoute(const World& world, Order& order) {
    order.missionB.waitMask = wayOver | targetGone;
    sleep(world, order.missionB, ticksToGetOn);
}

// Asks for a route to the goal of the current order, which then comes first.
void beginRoute(World& world, Unit& transport) {
    std::vector<Order>& queue = transport.orders;
    queue.erase(queue.begin(), queue.begin() + static_cast<std::ptrdiff_t>(currentIndex(transport)));
    Order& order = queue.front();
    order.pathSerial = ++world.clock.orderSerial;
    order.halted = (order.missionBFlags & failedOnce) != 0;
    order.missionB.pending &= ~wayNotes;
    awaitEndOfRoute(world, order);
    resetGroundSegment(transport, order);
    cancelPath(world, transport);
    allowSearch(world, transport);
    requestPath(world, transport, order.x, order.z);
}

// Several units are fetched from one beach and set down on another. Those who are in the way of one may be
// gone when all others have had their turn. Nobody gets a third one: more orders may wait behind.
void tryLater(World& world, Unit& transport, Order& order) {
    const auto next = transport.orders.begin() + (&order - transport.orders.data()) + 1;
    const auto behind = std::find_if(next, transport.orders.end(),
                                     [&](const Order& other) { return kindOf(other) != kindOf(order); });
    if (behind == next || order.approachRetries > 0) return failForNow(world, transport, order);
    Order again = order.load ? pickUp(*world.unit(order.targetId))
                             : setDown(*transport.type, order.moveGoalX, order.moveGoalZ);
    again.approachRetries = 1;
    const auto others = behind - next;
    dropLeg(world, transport);
    transport.orders.insert(transport.orders.begin() + others, std::move(again));
}

void endRoute(World& world, const Unit& transport, Order& order) {
    cancelPath(world, transport);
    order.pathSerial = 0;
    order.halted = true;
}

// Where the boom reaches the place the way is over.
void stopInReach(World& world, Unit& transport, Order& order, GroundPoint place) {
    const UnitType& type = *transport.type;
    const std::int64_t inAnyPose = type.unloadReach - 8 * std::max(type.footprintX, type.footprintZ);
    if (order.pathSerial == 0 || inAnyPose <= 0 ||
        distanceSq(transport.x, transport.z, place.x, place.z) > inAnyPose * inAnyPose)
        return;
    endRoute(world, transport, order);
    order.missionB.pending |= arrived;
}

// Called when a stage wakes that waits for the end of the way. Off a crowded beach others may lie there for
// good, and whoever is held up by them has come near enough.
bool drivesOn(World& world, const Unit& transport, Order& order, std::uint32_t events) {
    const GroundPoint goal = orderPoint(order);
    const bool isHeldUp = world.clock.tick > transport.motion.bodyMovedTick + ticksToGetOn &&
                          distanceSq(transport.x, transport.z, goal.x, goal.z) < nearShore * nearShore &&
                          !pathPending(world, transport);
    order.missionB.wakeTick = noTimer;
    if (order.pathSerial == 0) return false;
    if ((events & wayOver) || isHeldUp) {
        endRoute(world, transport, order);
        return false;
    }
    awaitEndOfRoute(world, order);
    return true;
}

// Drives on, or stands and holds still. One that waits for its route where that ends would wait for ever.
bool holdUnlessDriving(World& world, Unit& transport) {
    const Order& order = currentOf(transport);
    if (order.pathSerial != 0 && (!order.halted || groundMissionAccepts(transport, order))) return false;
    ground::brakeGround(world, transport);
    return true;
}

constexpr std::int32_t ticksToReachOut = 15;  // until the script has said whether it is busy at all
constexpr std::int32_t mostTries = 3;

// The boom is tried first. Only when the cargo stays where it is does the transport go nearer.
enum PickupStage : std::uint8_t { Begin, AwaitBoom, ReachOut, AwaitLift, Judge, Arrived };

// A ship cannot follow its cargo up the beach, so both go to the first place on the line between them to
// which the ship can. The water nearest to the cargo may lie on the other side of its island.
GroundPoint meetingPlace(const World& world, const Unit& transport, const Unit& cargo) {
    const std::int64_t dx = (transport.x - cargo.x).raw(), dz = (transport.z - cargo.z).raw();
    const std::int64_t away = distanceSq(cargo.x, cargo.z, transport.x, transport.z);
    const auto steps = static_cast<std::int64_t>(isqrt64(static_cast<std::uint64_t>(away))) / cellSize + 1;
    for (std::int64_t step = 0; step < steps; ++step) {
        const auto part = [&](std::int64_t whole) {
            return Fixed::fromRaw(saturate32(whole * step / steps));
        };
        const GroundPoint place{cargo.x + part(dx), cargo.z + part(dz)};
        if (pathLeadsNear(world.terrain, *transport.type, transport.x, transport.z, place.x, place.z, 0))
            return place;
    }
    return {transport.x, transport.z};
}

// Other ships may lie where the two were to meet. Then there is perhaps room farther along the shore.
GroundPoint freePlaceNear(const World& world, const Unit& transport, const Unit& cargo, GroundPoint place) {
    constexpr std::int32_t reach = 12;  // cells
    const CellRect body = footprintOf(*transport.type, place.x, place.z);
    std::int64_t nearest = std::numeric_limits<std::int64_t>::max();
    for (Cell first{0, body.z - reach}; first.z <= body.z + reach; ++first.z)
        for (first.x = body.x - reach; first.x <= body.x + reach; ++first.x) {
            const Fixed x = centreOf(first.x, body.width), z = centreOf(first.z, body.height);
            const std::int64_t away = distanceSq(cargo.x, cargo.z, x, z);
            if (away >= nearest || !mobilePlacement(world, *transport.type, transport.id, first) ||
                !pathLeadsNear(world.terrain, *transport.type, transport.x, transport.z, x, z, 0))
                continue;
            nearest = away;
            place = {x, z};
        }
    return place;
}

bool isOnItsWay(const World& world, const Unit& unit) {
    constexpr std::uint32_t patience = 450;  // ticks that it may stand in a jam
    const auto isMove = [](const Order& order) { return kindOf(order) == OrderKind::Move; };
    if (unit.orders.empty()) return false;
    const Order& current = currentOf(unit);
    const bool drives =
        current.carrierId != 0 ? current.pathSerial != 0 : std::ranges::all_of(unit.orders, isMove);
    return drives && world.clock.tick < std::max(unit.motion.bodyMovedTick, current.issueTick) + patience;
}

// Where the cargo drives to anyway it may arrive. Whatever else it does it goes on with when nobody takes it
// on board in the end.
void callCargo(World& world, const Unit& transport, Unit& cargo, GroundPoint place) {
    if (isOnItsWay(world, cargo) || std::ranges::any_of(cargo.orders, keepsStill)) return;
    const bool isIdle = cargo.orders.empty();
    missions::putInFront(world, cargo, [&] {
        orders::order(world, cargo.id, place.x.toFloat(), place.z.toFloat(), false);
        if (!isIdle && !cargo.orders.empty()) cargo.orders.back().carrierId = transport.id;
    });
}

// Asked again while the transport is under way: nobody comes down into a sea that hurts him before it is
// near.
void callToShore(World& world, const Unit& transport, const Order& order, Unit& cargo) {
    const GroundPoint place = orderPoint(order);
    const std::int64_t reach = transport.type->unloadReach;
    const bool hasBeenThere = order.approachTries > 1;
    // Nobody leaves his work, patrol or ward for a transport that may be sunk on its way.
    const bool comesAhead =
        cargo.orders.empty() && distanceSq(cargo.x, cargo.z, place.x, place.z) > reach * reach;
    const bool mayWait = !isHurtBySea(world, *cargo.type) ||
                         groundHeightAt(world.terrain, place.x, place.z) >= world.terrain.seaLevel ||
                         distanceSq(transport.x, transport.z, place.x, place.z) < nearShore * nearShore;
    if (mayWait && (hasBeenThere || comesAhead)) callCargo(world, transport, cargo, place);
}

void goToMeet(World& world, Unit& transport, Order& order, Unit& cargo) {
    GroundPoint place = meetingPlace(world, transport, cargo);
    if (order.approachTries > 1) place = freePlaceNear(world, transport, cargo, place);
    order.snappedGoalX = place.x;
    order.snappedGoalZ = place.z;
    order.goalSnapped = true;
    callToShore(world, transport, order, cargo);
    order.arrivalRadius = -4;
    order.missionB.stage = Arrived;
    beginRoute(world, transport);
}

}  // namespace

bool tickGroundPickup(World& world, Unit& transport) {
    if (const Unit* const cargo = world.unit(currentOf(transport).targetId))
        stopInReach(world, transport, currentOf(transport), {cargo->x, cargo->z});
    runStages(world, transport, &Order::pickupLeg, [&](Order& order, std::uint32_t events) {
        Unit* const cargo = world.unit(order.targetId);
        if (!cargo || !cargo->alive()) return dropLeg(world, transport);
        RetailMissionState& mission = order.missionB;
        switch (PickupStage{mission.stage}) {
            case Begin:
                // Of all that a player drags a box over, some find it full or are on board of another.
                if (cargo->carrierId != 0 || !hasRoomFor(world, transport, *cargo->type))
                    return dropLeg(world, transport);
                mission.stage = AwaitBoom;
                return;
            case AwaitBoom:
            case AwaitLift:
                if (scriptOf(world, transport).busy) {
                    mission.waitMask = scriptReady | targetGone;
                } else {
                    ++mission.stage;
                }
                return;
            case ReachOut:
                notifyUnitScript(world, transport, "TransportPickup", cargo->id);
                ++order.approachTries;
                sleep(world, mission, ticksToReachOut);
                mission.stage = AwaitLift;
                return;
            case Judge:
                if (cargo->carrierId != 0) return dropLeg(world, transport);  // Here, or on board of another.
                if (order.approachTries > 1 && isOnItsWay(world, *cargo)) {
                    --order.approachTries;
                    mission.stage = Begin;
                    return sleep(world, mission, ticksToReachOut);
                }
                if (order.approachTries >= mostTries) return tryLater(world, transport, order);
                return goToMeet(world, transport, order, *cargo);
            case Arrived:
                if (cargo->carrierId == 0 && isHurtBySea(world, *cargo->type))
                    callToShore(world, transport, order, *cargo);
                if (!drivesOn(world, transport, order, events)) mission.stage = Begin;
                return;
        }
    });
    return isWorkingOn(transport, &Order::pickupLeg) ? holdUnlessDriving(world, transport)
                                                     : transport.orders.empty();
}

namespace {

bool isInReach(const Unit& transport, const Order& order) {
    const std::int64_t reach = transport.type->unloadReach;
    const GroundPoint place = orderPoint(order);
    return distanceSq(transport.x, transport.z, place.x, place.z) <= reach * reach;
}

// Set down at the water's edge, it goes on to where the boom did not reach, and leaves the edge to the next.
void driveTheRest(World& world, const Order& order) {
    const Unit* const landed = world.unit(order.dropCargo);
    if (landed && landed->alive() && landed->orders.empty())
        orders::order(world, landed->id, order.moveGoalX.toFloat(), order.moveGoalZ.toFloat(), false);
}

enum DropStage : std::uint8_t { GoThere, SwingOut, AwaitDrop };

}  // namespace

bool tickGroundUnload(World& world, Unit& transport) {
    stopInReach(world, transport, currentOf(transport), orderPoint(currentOf(transport)));
    runStages(world, transport, &Order::groundDrop, [&](Order& order, std::uint32_t events) {
        const Unit* const cargo = newestCargo(world, transport);
        if (!cargo) return dropLeg(world, transport);
        RetailMissionState& mission = order.missionB;
        switch (DropStage{mission.stage}) {
            case GoThere:
                if (order.approachTries >= mostTries && !(order.missionBFlags & failedOnce)) {
                    order.missionBFlags |= failedOnce;
                    order.approachTries = 0;
                }
                if (order.missionBFlags & failedOnce) {  // out of the boom's reach, so beside the transport
                    order.snappedGoalX = transport.x;
                    order.snappedGoalZ = transport.z;
                }
                if (!choosePlace(world, *cargo, order.snappedGoalX, order.snappedGoalZ) &&
                    (order.missionBFlags & failedOnce) &&
                    !hasGroundNear(world, *cargo, order.snappedGoalX, order.snappedGoalZ))
                    return refuse(world, transport);
                if (order.approachTries == 0 && isInReach(transport, order)) {
                    mission.stage = SwingOut;
                    return;
                }
                if (order.approachTries >= mostTries) return tryLater(world, transport, order);
                mission.stage = SwingOut;
                return beginRoute(world, transport);
            case SwingOut:
                if (drivesOn(world, transport, order, events)) return;
                if (scriptOf(world, transport).busy) {  // with the last one, still
                    mission.waitMask = scriptReady;
                    return;
                }
                ++order.approachTries;
                order.dropCargo = cargo->id;
                notifyUnitScript(world, transport, "TransportDrop", cargo->id,
                                 packPoint({order.snappedGoalX, Fixed(), order.snappedGoalZ}));
                sleep(world, mission, ticksToReachOut);
                mission.stage = AwaitDrop;
                return;
            case AwaitDrop:
                if (scriptOf(world, transport).busy) {
                    mission.waitMask = scriptReady;
                } else if (isCarriedBy(world.unit(order.dropCargo), transport)) {
                    mission.stage = GoThere;
                } else {
                    if (order.missionBFlags & failedOnce) driveTheRest(world, order);
                    dropLeg(world, transport);
                }
                return;
        }
    });
    return isWorkingOn(transport, &Order::groundDrop) ? holdUnlessDriving(world, transport)
                                                      : transport.orders.empty();
}

}  // namespace vh::sim::transports
