#include "sim/missions/pads.h"

#include "sim/core/cells.h"
#include "sim/economy/payments.h"
#include "sim/flight/flight.h"
#include "sim/missions/transports.h"
#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/types/unit_type.h"
#include "sim/units/cargo.h"
#include "sim/units/slots.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/units.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <algorithm>
#include <ranges>
#include <utility>

namespace vh::sim::pads {
namespace {

using namespace mission_event;

constexpr std::uint32_t ticksBetweenLooks = 30;

bool isAircraft(const Unit* unit) {
    return unit && unit->alive() && unit->type && unit->type->canFly && unit->type->maxVelocity > Fixed();
}

bool isDamaged(const Unit& unit) { return unit.health.floorInt() < 3 * (unit.type->maxDamage >> 2); }

// Nobody lands on what a transport has picked up, or on a pad that has itself come down on another.
bool isThere(const Unit* pad) { return pad && pad->alive() && pad->type && pad->carrierId == 0; }

bool isWorkingPad(const World& world, const Unit* unit) {
    return isThere(unit) && unit->type->builder && unit->type->isAirBase && !unit->underConstruction &&
           isOn(world, *unit);
}

bool isPieceFree(const World& world, const Unit& pad, std::int32_t piece) {
    return std::ranges::none_of(pad.transport.attached, [&](std::int32_t id) {
        const Unit* const other = world.unit(id);
        return isCarriedBy(other, pad) && other->carrierPiece == piece;
    });
}

// The place where the pad's script lets units land, -1 while all are taken.
std::int32_t freePiece(const World& world, const Unit& pad) {
    for (const std::int32_t piece : queryLandingPads(world, pad))
        if (piece >= 0 && isPieceFree(world, pad, piece)) return piece;
    return -1;
}

void settle(const World& world, Unit& unit, const Unit& pad) {
    const Point3 place = cargoAttachPoint(world, pad, unit);
    unit.x = place[0];
    unit.z = place[2];
    (unit.type->canFly ? unit.flightHeight : unit.groundHeight) = place[1];
}

void sitDown(World& world, Unit& unit, Unit& pad, std::int32_t piece) {
    attachCargo(world, pad, unit, piece);
    settle(world, unit, pad);
    if (!unit.type->canFly) return;
    unit.flightState = flight_state::onPad;
    unit.flight.velocity = {};
    unit.flight.retainedGoal.reset();
    unit.flight.idleLanding.reset();
}

Order orderTo(const World& world, Fixed x, Fixed z, std::int32_t padId, std::uint8_t leg) {
    Order order = orderAt(world, x, z);
    order.padLanding = leg;
    order.carrierId = padId;
    if (leg == pad_landing::onItsWay) order.missionFlags = mission_flag::padLanding;
    return order;
}

// ---------------------------------------------------------------------------------------------------------

enum Stage : std::uint8_t { Start, LookForPlace, Approach, ChoosePlace, Descend };

void flyTo(Order& order, const RetailFlightGoal& goal, std::int32_t follow) {
    order.flightGoal.emplace(goal);
    order.goalMode = follow;
    order.missionA.pending &= ~wayNotes;
    order.missionA.waitMask |= wayOver | targetGone;
}

void begin(World& world, Unit& flyer, Order& order) {
    setSlotsManual(world, flyer, ordered);
    if (Unit* const carrier = world.unit(flyer.carrierId)) letOut(world, *carrier, flyer);
    flight::beginFlight(world, flyer);
    order.goalMode = goal_mode::followsNothing;
    flight::flyerTakeOff(world, flyer, order, true);
    order.circleAngle = static_cast<Bam>(world.gameRand(65536));
    order.missionA.stage = LookForPlace;
}

// One that is whole and has nothing to do gives up its place, the longest guest first.
void makeRoom(World& world, const Unit& pad) {
    constexpr std::int32_t aside = 160;
    for (const std::int32_t id : std::views::reverse(pad.transport.attached)) {
        const Unit* const guest = world.unit(id);
        if (!isCarriedBy(guest, pad) || !isAircraft(guest) || !guest->orders.empty()) continue;
        const RetailFlightVector ahead =
            flight::runPoint({pad.x, pad.groundHeight, pad.z}, static_cast<Bam>(guest->heading), -aside);
        return orders::order(world, id, ahead.x.toFloat(), ahead.z.toFloat(), false);
    }
}

// Waits its turn in the air, a quarter of a turn further each time.
void circle(const Unit& flyer, const Unit& pad, Order& order) {
    const auto& weapons = flyer.type->weapons;
    const std::int32_t range = weapons.empty() ? 0 : std::max(0, weapons.front().range);
    const RetailFlightVector centre{pad.x, pad.groundHeight, pad.z};
    flyTo(order, flight::passBy(flight::runPoint(centre, order.circleAngle, range), 128),
          goal_mode::followsNothing);
    order.circleAngle = static_cast<Bam>(order.circleAngle + 0x4000);
}

// To the pad and down to a place on it, which the goal follows.
RetailFlightGoal goalAt(const Unit& pad, std::uint16_t how, std::int16_t within) {
    return {
        .x = pad.x,
        .y = Fixed(),
        .z = pad.z,
        .flags = static_cast<std::uint16_t>(RetailFlightGoal::FaceTarget | RetailFlightGoal::PadLeg | how),
        .radius = within};
}

// A transport puts down what it carries and stays in the air.
void touchDown(World& world, Unit& flyer, Unit& pad, std::int32_t piece) {
    if (Unit* const cargo = newestCargo(world, flyer)) {
        notifyUnitScript(world, flyer, "EndTransport");
        std::erase(flyer.transport.attached, cargo->id);
        cargo->carrierId = 0;
        sitDown(world, *cargo, pad, piece);
        return dropLeg(world, flyer);
    }
    sitDown(world, flyer, pad, piece);
    dropLeg(world, flyer);
    if (flyer.health < Fixed::fromInt(flyer.type->maxDamage) && isWorkingPad(world, &pad))
        flyer.orders.insert(flyer.orders.begin(),
                            orderTo(world, flyer.x, flyer.z, pad.id, pad_landing::heldForRepair));
}

void fly(World& world, Unit& flyer, Unit& pad, std::uint32_t events) {
    Order& order = flyer.orders.front();
    std::uint8_t& stage = order.missionA.stage;
    switch (Stage{stage}) {
        case Start:
            return begin(world, flyer, order);
        case LookForPlace:
            if (freePiece(world, pad) < 0) {
                makeRoom(world, pad);
                return circle(flyer, pad, order);
            }
            stage = Approach;
            return;
        case Approach:
            flyTo(order, goalAt(pad, RetailFlightGoal::WithinTolerance, 160), goal_mode::followsPad);
            stage = ChoosePlace;
            return;
        case ChoosePlace:
            order.attachPiece = freePiece(world, pad);
            stage = order.attachPiece < 0 ? Start : Descend;
            if (stage == Descend)
                flyTo(order, goalAt(pad, RetailFlightGoal::WithinTolerance, 48), goal_mode::followsPlace);
            return;
        case Descend:
            break;
    }

    const bool isStillFree = isPieceFree(world, pad, order.attachPiece);
    if (order.goalMode == goal_mode::landsOnPlace && (events & arrived) && isStillFree)
        return touchDown(world, flyer, pad, order.attachPiece);
    if (!isStillFree) order.attachPiece = freePiece(world, pad);
    if (order.attachPiece < 0) {
        stage = Start;
        return;
    }
    // What it carries hangs below it.
    const Unit* const cargo = newestCargo(world, flyer);
    order.attachOffset = Fixed::fromInt(cargo ? cargo->type->modelTop >> 16 : 0);
    notifyUnitScript(world, flyer, "EndTransport");
    flyTo(order, goalAt(pad, RetailFlightGoal::ExactHeight, 0), goal_mode::landsOnPlace);
    order.missionA.waitMask |= timer;
    order.missionA.wakeTick = world.clock.tick + 15;
}

void repair(World& world, Unit& flyer, Unit& pad) {
    RetailMissionState& mission = flyer.orders.front().missionA;
    if (flyer.health >= Fixed::fromInt(flyer.type->maxDamage)) return dropLeg(world, flyer);
    economy::payRepair(world, pad, flyer);
    mission.waitMask = timer | targetGone;
    mission.wakeTick = world.clock.tick + 1;
}

std::int32_t airPadPick(World& world, const Unit& flyer) {
    constexpr std::int64_t reach = 3840;
    const auto& padsOf = world.movement.airPads;
    const auto player = static_cast<std::size_t>(flyer.owner);
    if (player >= padsOf.size()) return 0;
    std::vector<std::int32_t> inReach;
    for (const std::int32_t id : padsOf[player]) {
        const Unit* const pad = world.unit(id);
        if (pad != &flyer && isWorkingPad(world, pad) && pad->owner == flyer.owner &&
            distanceSq(flyer.x, flyer.z, pad->x, pad->z) <= reach * reach)
            inReach.push_back(id);
    }
    if (inReach.empty()) return 0;
    const std::int32_t pick = world.gameRand(static_cast<std::int32_t>(inReach.size()));
    return inReach[static_cast<std::size_t>(pick)];
}

}  // namespace

bool canLandOn(const World& world, const Unit& flyer, std::int32_t baseId) {
    const Unit* const base = world.unit(baseId);
    return isAircraft(&flyer) && &flyer != base && isThere(base) && base->type->isAirBase &&
           world.allied(flyer.owner, base->owner);
}

bool landOnAirBase(World& world, std::int32_t id, std::int32_t baseId, bool append) {
    Unit* const flyer = world.unit(id);
    if (!flyer || !canLandOn(world, *flyer, baseId)) return false;
    const Unit* const base = world.unit(baseId);
    if (!append) orders::clearOrders(world, *flyer);
    return orders::appendOrder(world, *flyer,
                               orderTo(world, base->x, base->z, baseId, pad_landing::onItsWay));
}

bool airRepairNow(World& world, std::int32_t id) {
    Unit* const flyer = world.unit(id);
    if (!isAircraft(flyer) || flyer->underConstruction || flyer->carrierId != 0 || isOnPadTrip(*flyer))
        return false;
    const std::int32_t pad = airPadPick(world, *flyer);
    if (pad != 0) pushAirPadLanding(world, *flyer, pad);
    return pad != 0;
}

std::int32_t airPadDetour(World& world, const Unit& flyer) {
    return isDamaged(flyer) ? airPadPick(world, flyer) : 0;
}

void pushAirPadLanding(World& world, Unit& flyer, std::int32_t padId) {
    flyer.orders.insert(flyer.orders.begin(), orderTo(world, flyer.x, flyer.z, padId, pad_landing::onItsWay));
    cancelPath(world, flyer);
    tickAirPad(world, flyer);
}

bool isOnPadTrip(const Unit& flyer) {
    return !flyer.orders.empty() && flyer.orders.front().padLanding != pad_landing::none;
}

void tickAirPad(World& world, Unit& flyer) {
    for (int budget = 100; flyer.alive() && isOnPadTrip(flyer); --budget) {
        const Unit* const carrier = world.unit(flyer.carrierId);
        if (flyer.paralysisTicks > 0 || flyer.underConstruction || (carrier && !carrier->type->isAirBase))
            return;
        Order& order = flyer.orders.front();
        Unit* const pad = world.unit(order.carrierId);
        const bool isLost = !isThere(pad);
        if (isLost) order.missionA.pending |= targetGone;
        const Dispatch turn = takeEvents(flyer, order.missionA, world.clock.tick);
        if (!turn.runs) return;
        if (budget == 0) return flyer.orders.clear();
        if (isLost) {
            dropLeg(world, flyer);
        } else if (order.padLanding == pad_landing::onItsWay) {
            fly(world, flyer, *pad, turn.events);
        } else {
            repair(world, flyer, *pad);
        }
    }
}

// A player who stops a flyer on its way means it: it sets out again only when it is hit once more.
void tickAutoAirRepair(World& world, Unit& flyer) {
    flyer.flight.autoRepairSent = false;
    if (!flyer.flight.autoRepair ||
        (world.clock.tick + static_cast<std::uint32_t>(flyer.id)) % ticksBetweenLooks != 0)
        return;
    Fixed& stoppedAt = flyer.flight.autoRepairHold;
    if (stoppedAt != Fixed()) {
        if (isDamaged(flyer) && flyer.health >= stoppedAt) return;
        stoppedAt = Fixed();
    }
    const std::int32_t pad = airPadDetour(world, flyer);
    if (pad == 0) return;
    flyer.flight.autoRepairSent = true;
    pushAirPadLanding(world, flyer, pad);
}

// Stays until it has somewhere to go.
void tickOnPad(World& world, Unit& unit, Unit& pad) {
    settle(world, unit, pad);
    if (isOnPadTrip(unit)) return tickAirPad(world, unit);
    if (!unit.orders.empty()) letOut(world, pad, unit);
}

void refreshCaches(World& world) {
    if (world.clock.tick % ticksBetweenLooks != 0) return;
    auto& padsOf = world.movement.airPads;
    for (std::vector<std::int32_t>& list : padsOf) list.clear();
    for (const Unit& unit : world.roster.units)
        if (unit.type && unit.type->isAirBase && static_cast<std::size_t>(unit.owner) < padsOf.size() &&
            isWorkingPad(world, &unit))
            padsOf[static_cast<std::size_t>(unit.owner)].push_back(unit.id);
}

}  // namespace vh::sim::pads
