#include "sim/missions/transports.h"

#include "sim/build/build_orders.h"
#include "sim/build/workers.h"
#include "sim/combat/death.h"
#include "sim/core/cells.h"
#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/ground/steering.h"
#include "sim/missions/cargo_orders.h"
#include "sim/missions/pads.h"
#include "sim/missions/standby.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/footprint.h"
#include "sim/planes/nav_classes.h"
#include "sim/planes/placement.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/cargo.h"
#include "sim/units/piece_points.h"
#include "sim/units/script_values.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <limits>
#include <utility>

// How transports carry out their orders. The script of a ground transport reaches for its cargo with a boom;
// one that flies takes hold of it by itself.
namespace vh::sim::transports {
namespace {

using namespace mission_event;

constexpr std::uint32_t failedOnce = 0x800000;  // in missionBFlags: the next approach begins at a halt

constexpr std::uint16_t toThePoint = RetailFlightGoal::PointGoal | RetailFlightGoal::ExactHeight;
constexpr std::uint16_t nearThePoint = RetailFlightGoal::WithinTolerance | RetailFlightGoal::ExactHeight;

// An order that stands behind a mission's wait is the current one already, but its turn has not come.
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

// What cannot be done now is put off, unless there is something else to do. Nor is it tried for ever, and the
// player hears of it.
void failForNow(World& world, Unit& transport, Order& order) {
    constexpr std::uint8_t mostFailures = 5;
    if (&order != &transport.orders.back() || ++order.approachRetries > mostFailures)
        return refuse(world, transport);
    order.missionBFlags |= failedOnce;
    order.approachTries = 0;
    order.missionB.stage = firstStage;
    sleep(world, order.missionB, 30 + world.gameRand(30));
}

// Runs the stages of the current order until one of them waits.
template <class Stage>
void runStages(World& world, Unit& transport, bool Order::*kind, Stage stage) {
    for (int budget = 100; transport.alive() && isWorkingOn(transport, kind); --budget) {
        if (transport.underConstruction || transport.carrierId != 0) return;
        Order& order = currentOf(transport);
        const Dispatch turn = takeEvents(transport, order.missionB, world.clock.tick);
        if (!turn.runs) return;
        if (budget == 0) return orders::clearOrders(world, transport);
        stage(order, turn.events);
    }
}

// ---------------------------------------------------------------------------------------------------------
// On the ground and on the water: the script reaches out with the boom, and says while it is busy.

constexpr std::int32_t ticksToGetOn = 150;  // after which somebody looks whether a transport still drives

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
    constexpr std::int64_t nearShore = 400;  // map units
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
    return !unit.orders.empty() && std::ranges::all_of(unit.orders, isMove) &&
           world.clock.tick < std::max(unit.motion.bodyMovedTick, currentOf(unit).issueTick) + patience;
}

// Boarding would end what the cargo does anyway, but where it drives to it may arrive.
void callCargo(World& world, const Unit& cargo, GroundPoint place) {
    if (isOnItsWay(world, cargo) || std::ranges::any_of(cargo.orders, keepsStill)) return;
    build::cancelBuilds(world, cargo.id);
    orders::order(world, cargo.id, place.x.toFloat(), place.z.toFloat(), false);
}

void goToMeet(World& world, Unit& transport, Order& order, const Unit& cargo) {
    const std::int64_t reach = transport.type->unloadReach;
    GroundPoint place = meetingPlace(world, transport, cargo);
    if (order.approachTries > 1) place = freePlaceNear(world, transport, cargo, place);
    if (order.approachTries > 1 || distanceSq(cargo.x, cargo.z, place.x, place.z) > reach * reach)
        callCargo(world, cargo, place);
    order.snappedGoalX = place.x;
    order.snappedGoalZ = place.z;
    order.goalSnapped = true;
    order.arrivalRadius = -4;
    order.missionB.stage = Arrived;
    beginRoute(world, transport);
}

bool tickGroundPickup(World& world, Unit& transport) {
    runStages(world, transport, &Order::pickupLeg, [&](Order& order, std::uint32_t events) {
        const Unit* const cargo = world.unit(order.targetId);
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
                if (isCarriedBy(cargo, transport)) return dropLeg(world, transport);
                if (order.approachTries > 1 && isOnItsWay(world, *cargo)) {
                    --order.approachTries;
                    mission.stage = Begin;
                    return sleep(world, mission, ticksToReachOut);
                }
                if (order.approachTries >= mostTries) return tryLater(world, transport, order);
                return goToMeet(world, transport, order, *cargo);
            case Arrived:
                if (!drivesOn(world, transport, order, events)) mission.stage = Begin;
                return;
        }
    });
    return isWorkingOn(transport, &Order::pickupLeg) ? holdUnlessDriving(world, transport)
                                                     : transport.orders.empty();
}

bool isInReach(const Unit& transport, const Order& order) {
    const std::int64_t reach = transport.type->unloadReach;
    const GroundPoint place = orderPoint(order);
    return distanceSq(transport.x, transport.z, place.x, place.z) <= reach * reach;
}

// Several units may be sent to one point. Who comes after the first gets a place beside it.
bool choosePlace(const World& world, const Unit& cargo, Fixed& x, Fixed& z) {
    if (canStandAt(world, cargo, x, z)) return true;
    const auto beside = exitSpot(world, *cargo.type, x.toFloat(), z.toFloat());
    if (!beside) return false;
    x = Fixed::fromFloat(beside->x);
    z = Fixed::fromFloat(beside->z);
    return canStandAt(world, cargo, x, z);
}

// Whether the cargo could stand anywhere near, if all others drove off: not out at sea.
bool hasGroundNear(const World& world, const Unit& cargo, Fixed x, Fixed z) {
    constexpr std::int32_t reach = 12;  // cells
    const CellRect body = footprintOf(*cargo.type, x, z);
    for (Cell first{0, body.z - reach}; first.z <= body.z + reach; ++first.z)
        for (first.x = body.x - reach; first.x <= body.x + reach; ++first.x)
            if (mobilePlacement(world, *cargo.type, cargo.id, first, true)) return true;
    return false;
}

// Set down at the water's edge, it goes on to where the boom did not reach, and leaves the edge to the next.
void driveTheRest(World& world, const Order& order) {
    const Unit* const landed = world.unit(order.dropCargo);
    if (landed && landed->alive() && landed->orders.empty())
        orders::order(world, landed->id, order.moveGoalX.toFloat(), order.moveGoalZ.toFloat(), false);
}

enum DropStage : std::uint8_t { GoThere, SwingOut, AwaitDrop };

bool tickGroundUnload(World& world, Unit& transport) {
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

// ---------------------------------------------------------------------------------------------------------
// In the air

// Up or down to a height above the ground at a point.
void flyTo(const World& world, Order& order, Fixed x, Fixed z, std::int32_t above, std::int16_t within = 0) {
    const std::int32_t ground = std::max(world.terrain.seaLevel, groundHeightAt(world.terrain, x, z));
    RetailFlightGoal& goal =
        order.flightGoal.emplace(flight::exactly({x, flight::nearHeight(ground + above), z}));
    if (within != 0) goal.flags |= RetailFlightGoal::WithinTolerance;
    goal.radius = within;
    order.goalMode = goal_mode::followsNothing;
    order.missionB.waitMask = wayOver;
}

// The claw comes down to where the cargo stands; without one the whole transport sits on it.
Fixed clawOffset(const World& world, const Unit& transport, const Unit& cargo) {
    const UnitScript& script = scriptOf(world, transport);
    const UnitType& type = *transport.type;
    if (!script || type.transportPiece < 0 || type.modelPieces.empty())
        return Fixed::fromInt(cargo.type->modelTop >> 16);
    const auto claw = retailPieceOrigin(type.modelPieces, script.machine.pieces(), type.transportPiece,
                                        static_cast<Bam>(transport.heading + 0x8000), 0, 0);
    return -Fixed::fromInt(claw[1] >> 16);
}

// A flight goal that follows the cargo, should it drive off.
enum Follow : std::int32_t { No, FromCruiseHeight, WithinReach };

void follow(const Unit& transport, Order& order, const Unit& cargo) {
    if (!order.flightGoal || order.goalMode == No) return;
    const Fixed above =
        order.goalMode == FromCruiseHeight ? Fixed::fromInt(transport.type->cruiseAlt) : order.attachOffset;
    order.flightGoal->x = cargo.x;
    order.flightGoal->y = std::min(heightOf(cargo) + above, Fixed::fromInt(511));
    order.flightGoal->z = cargo.z;
}

enum ClawStage : std::uint8_t { LiftOff, FlyOver, Descend, Attach, Leave };

bool tickFlyingPickup(World& world, Unit& transport) {
    constexpr std::uint32_t news = wayOver | targetGone | cloaked;
    const auto flyWith = [&](Order& order, const Unit& cargo, Follow mode, std::uint16_t flags,
                             std::int16_t within) {
        RetailFlightGoal& goal = order.flightGoal.emplace();
        goal.flags = flags;
        goal.radius = within;
        order.goalMode = mode;
        order.missionB.waitMask = news;
        follow(transport, order, cargo);
    };
    runStages(world, transport, &Order::pickupLeg, [&](Order& order, std::uint32_t events) {
        const UnitType& type = *transport.type;
        Unit* const cargo = world.unit(order.targetId);
        // With one unit in its claw it is full, whatever else its type says.
        if (!cargo || !cargo->alive() || (events & (targetGone | pathFailed | cloaked)) ||
            newestCargo(world, transport) || isSubmerged(world, *cargo))
            return dropLeg(world, transport);
        RetailMissionState& mission = order.missionB;
        switch (ClawStage{mission.stage}) {
            case LiftOff:
                if (type.transportSize < cargo->type->footprintX) return dropLeg(world, transport);
                setSlotsAuto(world, transport);
                switchScriptEdge(world, transport, true);
                if (transport.flightState != flight_state::airborne)
                    flyTo(world, order, transport.x, transport.z, type.cruiseAlt / 2);
                mission.stage = FlyOver;
                return;
            case FlyOver:
                flyWith(order, *cargo, FromCruiseHeight, nearThePoint, 48);
                mission.stage = Descend;
                return;
            case Descend:
                notifyUnitScript(world, transport, "BeginTransport", cargo->type->modelTop);
                order.attachOffset = clawOffset(world, transport, *cargo);
                flyWith(order, *cargo, WithinReach, toThePoint, 0);
                mission.stage = Attach;
                return;
            case Attach:
                if (canAttachCargo(world, transport, *cargo))
                    attachCargo(world, transport, *cargo, type.transportPiece);
                flyTo(world, order, transport.x, transport.z, type.cruiseAlt);
                mission.stage = Leave;
                return;
            case Leave:
                return dropLeg(world, transport);
        }
    });
    if (!isWorkingOn(transport, &Order::pickupLeg)) return false;
    Order& order = currentOf(transport);
    if (const Unit* const cargo = world.unit(order.targetId); cargo && cargo->alive())
        follow(transport, order, *cargo);
    flight::flyTransportGoal(world, transport, order, order.missionB);
    return true;
}

enum SetDownStage : std::uint8_t { FlyThere, Lower, LetGo };

bool tickFlyingUnload(World& world, Unit& transport) {
    runStages(world, transport, &Order::unload, [&](Order& order, std::uint32_t events) {
        constexpr std::int16_t nearby = 320;
        const std::int32_t cruise = transport.type->cruiseAlt;
        Unit* const cargo = newestCargo(world, transport);
        if (!cargo) return dropLeg(world, transport);
        RetailMissionState& mission = order.missionB;
        if (mission.stage == FlyThere) {
            flyTo(world, order, order.x, order.z, cruise, nearby);
            mission.stage = Lower;
            return;
        }
        const Fixed x = order.x, z = order.z;
        if ((events & pathFailed) || !choosePlace(world, *cargo, order.x, order.z))
            return hasGroundNear(world, *cargo, order.x, order.z) ? failForNow(world, transport, order)
                                                                  : refuse(world, transport);
        if (mission.stage == Lower || order.x != x || order.z != z) {
            flyTo(world, order, order.x, order.z, cargo->type->modelTop >> 16);
            mission.stage = LetGo;
            return;
        }
        notifyUnitScript(world, transport, "EndTransport");
        releaseCargo(world, transport, *cargo, order.x, order.z);
        flyTo(world, order, order.x, order.z, cruise);
    });
    if (!isWorkingOn(transport, &Order::unload)) return false;
    Order& order = currentOf(transport);
    flight::flyTransportGoal(world, transport, order, order.missionB);
    return true;
}

}  // namespace

bool hasCargoOrder(const Unit& transport) {
    if (transport.orders.empty()) return false;
    const Order& front = transport.orders.front();
    return front.load || front.unload || isWorkingOn(transport, &Order::groundDrop);
}

bool tickTransport(World& world, Unit& transport) {
    Order& order = currentOf(transport);
    const bool flies = transport.type->canFly;
    if (order.load) {
        const Unit* const cargo = world.unit(order.targetId);
        if (!cargo || !cargo->alive()) order.missionB.pending |= targetGone;
        if (flies) return tickFlyingPickup(world, transport);
        if (cargo) stopInReach(world, transport, order, {cargo->x, cargo->z});
        return tickGroundPickup(world, transport);
    }
    if (flies) return tickFlyingUnload(world, transport);
    stopInReach(world, transport, order, orderPoint(order));
    return tickGroundUnload(world, transport);
}

void tickCarried(World& world, Unit& unit) {
    Unit* const carrier = world.unit(unit.carrierId);
    if (!carrier || !carrier->alive()) {
        unit.death.deathCause = death_cause::carrierLost;
        unit.health = Fixed();
        return combat::sweepDeath(world, unit);
    }
    if (carrier->type->isAirBase) return pads::tickOnPad(world, unit, *carrier);

    const Point3 place = cargoAttachPoint(world, *carrier, unit);
    unit.x = place[0];
    unit.z = place[2];
    (unit.type->canFly ? unit.flightHeight : unit.groundHeight) = place[1];
    if (unit.type->floater) {  // a ship behind a barge stays on the water
        const std::int32_t afloat = (world.terrain.seaLevel & 0xFF) - (unit.type->waterline & 0xFF);
        unit.groundHeight = std::max(unit.groundHeight, Fixed::fromInt(afloat));
    }
    carriedOrientation(world, unit, *carrier, unit.carrierPiece);

    // It takes orders again a moment after it has been set down.
    constexpr std::uint32_t dazedTicks = 10;
    std::uint32_t& dazedUntil = unit.transport.weaponsOnlyUntil;
    if (world.clock.tick >= dazedUntil) dazedUntil = world.clock.tick + dazedTicks;
}

}  // namespace vh::sim::transports
