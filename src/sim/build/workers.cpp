/*
 * Holds the steps that builders share while they go to their work and begin it. aimAtBorder sets
 * an order's goal and startApproach asks for the path to it, so they run in that order.
 * stayForWork ends the approach on arrival, while putOff wipes its progress so that it can begin
 * anew. The remaining functions test distance and readiness or report what happened.
 */
#include "sim/build/workers.h"

#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/planes/footprint.h"
#include "sim/search/path_grid.h"
#include "sim/types/unit_type.h"
#include "sim/units/unit_scripts.h"
#include "sim/units/work_animation.h"
#include "sim/world/unit_facts.h"
#include "sim/world/world.h"

#include <utility>

namespace vh::sim::build {

void aimAtBorder(Order& order, const UnitType& walker, const CellRect& work) {
    // The border holds positions of the walker's corner cell where it touches the work without
    // covering it. With work.x 10, width 4 and a walker 2 wide, x runs from 8, covering 8 and 9,
    // to 14, covering 14 and 15.
    const RetailRectGoal border{work.x - walker.footprintX, work.x + work.width, work.z - walker.footprintZ,
                                work.z + work.height};
    order.rectGoal.emplace(border);
    order.x = footprintCentre((border.x0 + border.x1) / 2, walker.footprintX);
    order.z = footprintCentre(border.z1, walker.footprintZ);
}

void startApproach(World& world, Unit& unit, Order& order) {
    using namespace mission_event;
    order.segmentX = Fixed::fromInt(unit.x.floorInt());
    order.segmentZ = Fixed::fromInt(unit.z.floorInt());
    order.segmentStarted = true;
    order.reached = order.halted = false;
    order.missionA.waitMask |= wayOver;
    // Who follows a unit that moves asks again before the search has ended, and would never get a route.
    if (order.pathSerial != 0 && pathPending(world, unit)) return;
    order.pathSerial = ++world.clock.orderSerial;
    // Notes left by an earlier search go before the new request, or the mission could take them
    // for its answer.
    order.missionA.pending &= ~wayNotes;
    allowSearch(world, unit);
    cancelPath(world, unit);
    requestPath(world, unit, order.x, order.z);
}

void workOn(Unit& builder, std::int32_t target) {
    builder.work.buildTarget = target;
    builder.work.workStallTicks = 0;
    builder.work.workBestDistance = neverTick;
}

Order& stayForWork(World& world, Unit& builder) {
    cancelPath(world, builder);
    // The current order moves to the front here, so callers go on with the returned reference, not
    // one taken before.
    builder.orders.erase(builder.orders.begin(),
                         builder.orders.begin() + static_cast<std::ptrdiff_t>(currentIndex(builder)));
    Order& order = builder.orders.front();
    order.pathSerial = 0;
    order.halted = true;
    return order;
}

void putOff(World& world, Unit& builder, Order& order) {
    stopWorkAnimation(world, builder);
    order.rectGoal.reset();
    order.ringGoal.reset();
    order.reached = order.halted = order.segmentStarted = false;
    order.pathSerial = 0;
    order.missionA = {};
}

bool hasTakenOff(const Unit& flyer, Order& order) {
    using Goal = RetailFlightGoal;
    constexpr int risesTo = Goal::ExactHeight;
    // A goal of another kind, or none, means the rise is over, and such a goal stays in place.
    if (!order.flightGoal || (order.flightGoal->flags & (Goal::ExactHeight | Goal::ArriveHeading)) != risesTo)
        return true;
    if (!flight::accepts(*order.flightGoal, flight::positionOf(flyer))) return false;
    order.flightGoal.reset();
    return true;
}

bool withinBuildDistance(const Placed& builder, const Placed& work) {
    const std::int64_t dx = std::int64_t{work.x.raw()} - builder.x.raw(),
                       dz = std::int64_t{work.z.raw()} - builder.z.raw();
    // Raw values have 16 fraction bits, which the root keeps and the shift drops. With offsets 30
    // and 40 the centres are 50 apart; half diagonals of 11 and 22 leave 17 to compare.
    const auto apart =
        static_cast<std::int32_t>(isqrt64(static_cast<std::uint64_t>(dx * dx + dz * dz)) >> 16);
    return apart - halfDiagonal(builder.type) - halfDiagonal(work.type) <=
           static_cast<std::uint16_t>(builder.type.buildDistance);
}

bool readyToWork(const World& world, const Unit& worker) {
    const UnitScript& script = scriptOf(world, worker);
    return !script || script.inBuildStance;
}

void say(World& world, const Unit& worker, WorkNotice notice) {
    constexpr std::uint8_t trouble = 7, success = 8, begins = 11, captured = 16;
    // The notice is the index, so the rows keep the order of WorkNotice and a new notice needs its
    // row at the same place.
    constexpr std::pair<std::uint8_t, const char*> speech[] = {
        {trouble, "I can't reach the construction site"},
        {trouble, "I can't get there"},
        {success, "Building complete"},
        {trouble, "Capture failed"},
        {trouble, "That unit cannot be captured"},
        {trouble, "That unit is a cloud of vapor and cannot be captured"},
        {trouble, "That unit cannot be reclaimed"},
        {trouble, "Reclamation failed"},
        {begins, nullptr},
        {captured, nullptr},
        {trouble, "Unit limit reached"},
        {trouble, "The water is too shallow for that"},
        {trouble, "There is no way out of here"},
        {trouble, "Something stands in the way of the building"},
        {trouble, "There will never be room for that here"},
    };
    const auto [kind, text] = speech[static_cast<std::size_t>(notice)];
    world.output.speech.push_back({worker.id, kind, text});
}

}  // namespace vh::sim::build
