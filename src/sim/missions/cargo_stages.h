#pragma once

#include "sim/orders/current_order.h"
#include "sim/orders/entry.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <cstdint>

// What the missions of all transports share, whether they reach for their cargo with a boom or fly over it.
namespace vh::sim::transports {

constexpr std::uint32_t failedOnce = 0x800000;  // in missionBFlags: the next approach begins at a halt

// An order that stands behind a mission's wait is the current one already, but its turn has not come.
bool isWorkingOn(const Unit& transport, bool Order::*kind);

void sleep(const World& world, RetailMissionState& mission, std::int32_t ticks);

// Ends the order, and the player hears why.
void refuse(World& world, Unit& transport);
// What cannot be done now is put off, unless there is something else to do. Nor is it tried for ever, and the
// player hears of it.
void failForNow(World& world, Unit& transport, Order& order);

// Moves the point to where the cargo can stand. Several units may be sent to one point: who comes after the
// first gets a place beside it.
bool choosePlace(const World& world, const Unit& cargo, Fixed& x, Fixed& z);
// Whether the cargo could stand anywhere near, if all others drove off: not out at sea.
bool hasGroundNear(const World& world, const Unit& cargo, Fixed x, Fixed z);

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

}  // namespace vh::sim::transports
