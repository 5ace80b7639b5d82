/*
 * Flies transports through picking up and setting down cargo, and moves whatever is carried along
 * with its carrier. tickTransport picks the routine by order and by whether the transport flies;
 * the flying ones advance a stage machine in order.missionB, where each stage sets a flight goal
 * and the events to wait for, and then fly one tick towards that goal. While cargo is being
 * approached the goal is refreshed from its position every tick. tickCarried works from the other
 * side, run for the carried unit, and kills it when its carrier is gone.
 */
#include "sim/missions/transports.h"

#include "sim/combat/death.h"
#include "sim/core/cells.h"
#include "sim/flight/flight.h"
#include "sim/missions/boom.h"
#include "sim/missions/cargo_orders.h"
#include "sim/missions/cargo_stages.h"
#include "sim/missions/pads.h"
#include "sim/orders/current_order.h"
#include "sim/orders/queue.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/cargo.h"
#include "sim/units/piece_points.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>

// Transports that fly take hold of their cargo by themselves. For all others see boom.h.
namespace vh::sim::transports {
namespace {

using namespace mission_event;

constexpr std::uint16_t toThePoint = RetailFlightGoal::PointGoal | RetailFlightGoal::ExactHeight;
constexpr std::uint16_t nearThePoint = RetailFlightGoal::WithinTolerance | RetailFlightGoal::ExactHeight;

// Up or down to a height above the ground at a point.
void flyTo(const World& world, Order& order, Fixed x, Fixed z, std::int32_t above, std::int16_t within = 0) {
    // Over water the height counts from the sea's surface, not its bed: with the sea at 75, ground
    // at 40 and 30 above, the goal is about 105.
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
    // modelTop holds whole units in its upper 16 bits, so 0x1E0000 gives an offset of 30.
    if (!script || type.transportPiece < 0 || type.modelPieces.empty())
        return Fixed::fromInt(cargo.type->modelTop >> 16);
    const auto claw = retailPieceOrigin(type.modelPieces, script.machine.pieces(), type.transportPiece,
                                        static_cast<Bam>(transport.heading + 0x8000), 0, 0);
    // The claw hangs below the transport's origin, so its height is negated: a claw at -20 means
    // that the transport must stop 20 above the cargo.
    return -Fixed::fromInt(claw[1] >> 16);
}

// A flight goal that follows the cargo, should it drive off.
enum Follow : std::int32_t { No, FromCruiseHeight, WithinReach };

// Needs goalMode to be set first, and attachOffset too when the mode is WithinReach, because the
// height is worked out from them.
void follow(const Unit& transport, Order& order, const Unit& cargo) {
    if (!order.flightGoal || order.goalMode == No) return;
    const Fixed above =
        order.goalMode == FromCruiseHeight ? Fixed::fromInt(transport.type->cruiseAlt) : order.attachOffset;
    order.flightGoal->x = cargo.x;
    // The goal is capped at 511: cargo at 480 with a cruise height of 60 gives 511, not 540.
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
        // Fills in the position at once; until then the new goal has only flags and a radius.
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
                // Cargo is measured by its width in footprint cells alone; one wider than
                // transportSize is refused before take-off.
                if (type.transportSize < cargo->type->footprintX) return dropLeg(world, transport);
                setSlotsAuto(world, transport);
                switchScriptEdge(world, transport, true);
                // From the ground it first climbs straight up to half its cruise height; one
                // already airborne goes on from where it is.
                if (transport.flightState != flight_state::airborne)
                    flyTo(world, order, transport.x, transport.z, type.cruiseAlt / 2);
                mission.stage = FlyOver;
                return;
            case FlyOver:
                // Arriving within 48 of the cargo at cruise height is enough here; the exact
                // approach belongs to the descent.
                flyWith(order, *cargo, FromCruiseHeight, nearThePoint, 48);
                mission.stage = Descend;
                return;
            case Descend:
                notifyUnitScript(world, transport, "BeginTransport", cargo->type->modelTop);
                // Must come before flyWith, whose call to follow reads this offset for the height.
                order.attachOffset = clawOffset(world, transport, *cargo);
                flyWith(order, *cargo, WithinReach, toThePoint, 0);
                mission.stage = Attach;
                return;
            case Attach:
                // The cargo may have moved or changed on the way down, so this is asked again at
                // the last moment. The transport climbs away whether or not it took hold.
                if (canAttachCargo(world, transport, *cargo))
                    attachCargo(world, transport, *cargo, type.transportPiece);
                flyTo(world, order, transport.x, transport.z, type.cruiseAlt);
                mission.stage = Leave;
                return;
            // Reached when nothing was attached. After a successful pick-up the check for cargo on
            // board has already ended the leg.
            case Leave:
                return dropLeg(world, transport);
        }
    });
    // The stages may have dropped the leg; then the body is free for other movement, and the order
    // must be fetched anew.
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
        // choosePlace may shift the order's point, so the old one is kept for comparison.
        const Fixed x = order.x, z = order.z;
        // Without a place, the order fails only for now if there is suitable ground near, and is
        // refused outright if there is none.
        if ((events & pathFailed) || !choosePlace(world, *cargo, order.x, order.z))
            return hasGroundNear(world, *cargo, order.x, order.z) ? failForNow(world, transport, order)
                                                                  : refuse(world, transport);
        // If the place shifts while the transport is already low, it flies to the new one and
        // checks again before letting go. The height leaves room for the cargo's own height
        // beneath the transport.
        if (mission.stage == Lower || order.x != x || order.z != z) {
            flyTo(world, order, order.x, order.z, cargo->type->modelTop >> 16);
            mission.stage = LetGo;
            return;
        }
        notifyUnitScript(world, transport, "EndTransport");
        releaseCargo(world, transport, *cargo, order.x, order.z);
        // The stage stays at LetGo. When the climb is over and nobody is left on board, the next
        // run finds no cargo and drops the leg.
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

// Needs a current order, so hasCargoOrder has to be true first; whatever is not a load is treated
// as an unload.
bool tickTransport(World& world, Unit& transport) {
    Order& order = currentOf(transport);
    const bool flies = transport.type->canFly;
    if (order.load) {
        const Unit* const cargo = world.unit(order.targetId);
        // Set before the stages are played, so a pick-up that waits for news of its target can
        // react in this same tick.
        if (!cargo || !cargo->alive()) order.missionB.pending |= targetGone;
        return flies ? tickFlyingPickup(world, transport) : tickGroundPickup(world, transport);
    }
    return flies ? tickFlyingUnload(world, transport) : tickGroundUnload(world, transport);
}

void tickCarried(World& world, Unit& unit) {
    Unit* const carrier = world.unit(unit.carrierId);
    if (!carrier || !carrier->alive()) {
        // The cause and the zero health are set before sweepDeath, which deals with the unit at
        // once; nothing below may run for it.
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
        // With the sea at 75 and a waterline of 10 the ship rides at 65: held at 60 it is raised
        // to 65, held at 80 it stays there.
        const std::int32_t afloat = (world.terrain.seaLevel & 0xFF) - (unit.type->waterline & 0xFF);
        unit.groundHeight = std::max(unit.groundHeight, Fixed::fromInt(afloat));
    }
    carriedOrientation(world, unit, *carrier, unit.carrierPiece);

    // It takes orders again a moment after it has been set down.
    constexpr std::uint32_t dazedTicks = 10;
    std::uint32_t& dazedUntil = unit.transport.weaponsOnlyUntil;
    // Renewed only once it has run out: set at tick 100 it lasts until 110, then until 120. A unit
    // set down is therefore held back for 1 to 10 ticks after its last carried tick.
    if (world.clock.tick >= dazedUntil) dazedUntil = world.clock.tick + dazedTicks;
}

}  // namespace vh::sim::transports
