/*
 * Steps a flyer through its moves and patrols as small stage machines whose state lives in the
 * order at the front of the queue. run() takes step after step within a tick: takeEvents says
 * whether the mission runs and what has happened, one of three stage methods acts on it, and
 * apply() turns the returned Next into a new stage or a change of the queue. wait() and flyTo()
 * set what the mission waits for next. Helpers may put another order in front, so a reference
 * taken from front() must not be used after them.
 */
#include "sim/missions/flight_patrol.h"

#include "sim/combat/firing.h"
#include "sim/combat/own_attacks.h"
#include "sim/combat/targets.h"
#include "sim/core/trig.h"
#include "sim/flight/flight.h"
#include "sim/missions/look_outs.h"
#include "sim/missions/pads.h"
#include "sim/missions/standby.h"
#include "sim/orders/current_order.h"
#include "sim/orders/queue.h"
#include "sim/planes/terrain.h"
#include "sim/types/unit_type.h"
#include "sim/units/slots.h"
#include "sim/world/world.h"

#include <algorithm>

namespace vh::sim::missions {
namespace {

using namespace mission_event;

// Stages 3 and 4 have no case in moveStage, which gives up on them. FlyBack is not reached by
// Advance: lookForPrey sets it directly.
enum FlightStage : std::uint8_t { TakeOff, SetOut, Fly, FlyBack = 5 };
enum AirPatrolStage : std::uint8_t { BeginPatrol, ForgetOldWay, Sweep };
enum WorkPatrolStage : std::uint8_t { OpenWorkPatrol, LookOnTheWay };

// What a stage means for the queue.
enum class Next { Stay, Restart, Advance, LegDone, PointDone, GiveUp };

// Made anew for each call, so whatever must outlast the tick belongs in the order or the unit and
// not here.
class FlightPatrol {
  public:
    FlightPatrol(World& w, Unit& u) : world(w), unit(u) {}

    void run() {
        // The unit is tested again before each step, since a step can change its orders. After 100
        // steps the next turn clears the queue, so that a mission that never waits cannot hold up
        // the tick.
        for (int budget = 100; unit.alive() && isFree() && plainFlightPatrol(unit); --budget) {
            const auto [runs, events] = takeEvents(unit, front().missionA, world.clock.tick);
            if (!runs) return;
            if (budget == 0) return unit.orders.clear();
            const bool reclaims = unit.type->canReclamate != 0;
            const Next next = front().flightMove ? moveStage(events)
                              : reclaims         ? workPatrolStage(events)
                                                 : patrolStage(events);
            // This works on front(), so it has to restart the patrol point before the landing on
            // the pad is added to the queue.
            apply(next);
            if (pad != 0) return pads::pushAirPadLanding(world, unit, pad);
        }
    }

  private:
    Order& front() { return unit.orders.front(); }
    bool isFree() const { return unit.paralysisTicks < 1 && !unit.underConstruction && unit.carrierId == 0; }

    void apply(Next next) {
        switch (next) {
            case Next::Stay:
                return;
            case Next::Restart:
                front().missionA.stage = firstStage;
                return;
            case Next::Advance:
                ++front().missionA.stage;
                return;
            case Next::LegDone:
                unit.orders.erase(unit.orders.begin());
                return;
            case Next::PointDone:
                // The points A, B, C become B, C, A. A keeps its stage, so its next turn goes on
                // with the way and does not open the patrol again.
                std::ranges::rotate(unit.orders, unit.orders.begin() + 1);
                return;
            case Next::GiveUp:
                unit.orders.clear();
                return;
        }
    }

    void wait(RetailMissionState& mission, std::uint32_t events, std::int32_t ticks) {
        // The mask is replaced, not added to: a wait for 0 events after flyTo() leaves the timer
        // as the only thing to wake for.
        mission.waitMask = events | timer;
        mission.wakeTick = world.clock.tick + static_cast<std::uint32_t>(ticks);
    }

    void flyTo(const RetailFlightGoal& goal) {
        front().flightGoal.emplace(goal);
        // An arrival noted for the former goal would otherwise end the new way at once.
        front().missionA.pending &= ~wayOver;
        front().missionA.waitMask = wayOver;
    }

    bool takeOff() {
        if (unit.type->maxVelocity <= Fixed() || !unit.type->canFly) return false;
        for (int slot = 0; slot < weaponSlots; ++slot) dropSlotTarget(world, unit, slot);
        setSlotsAuto(world, unit);
        flight::beginFlight(world, unit);
        flight::flyerTakeOff(world, unit, front(), true);
        return true;
    }

    Next moveStage(std::uint32_t events) {
        Order& order = front();
        switch (FlightStage{order.missionA.stage}) {
            case TakeOff:
                if (order.goalArea && order.goalArea->attempts == 0)
                    flight::resolveFlyerPark(world, unit, order);
                return takeOff() ? Next::Advance : Next::GiveUp;
            case SetOut:
                order.x = snappedGoal(order.x, unit.type->footprintX);
                order.z = snappedGoal(order.z, unit.type->footprintZ);
                flyTo({.x = order.x,
                       .y = unit.flightHeight,
                       .z = order.z,
                       .flags = RetailFlightGoal::PointGoal});
                // An attack-move also needs a timer, as it has to wake on its way to look for
                // prey. A plain move waits for the end of the way alone.
                if (order.leashMode == leash_mode::roams)
                    wait(order.missionA, wayOver, 5 + world.gameRand(10));
                return Next::Advance;
            case Fly:
                if (order.leashMode == leash_mode::roams && !(events & wayOver)) return lookForPrey();
                // LegDone erases the order and its goal with it, so the last move of a queue first
                // leaves the goal with the flight.
                if (unit.orders.size() == 1) unit.flight.retainedGoal = order.flightGoal;
                return Next::LegDone;
            case FlyBack:
                // The stage is set first because returnFromAttack may put an order in front, and
                // front() is then no longer this move. Stay is returned for the same reason: it
                // touches no order.
                order.missionA.stage = TakeOff;
                returnFromAttack();
                return Next::Stay;
        }
        return Next::GiveUp;
    }

    // On an attack-move. The attack goes in front of the move, which remembers where it was left.
    Next lookForPrey() {
        std::int32_t target = combat::retailHostScan(world, unit);
        if (target == 0) target = retailMoveFallback(world, unit);
        const RetailGroundPoint here = wholePoint(unit.x, unit.z);
        const int reach = unit.type->isBomber() ? 0 : leash();
        std::optional<Order> attack;
        if (target != 0)
            attack =
                combat::retailBuiltAttack(world, unit, target, true, static_cast<std::uint16_t>(reach), here);
        Order& order = front();
        if (!attack) {
            wait(order.missionA, wayOver, 5 + world.gameRand(10));
            return Next::Stay;
        }
        order.leashSaved = here;
        const RetailGroundPoint post = wholePoint(order.x, order.z);
        order.postX = post.x;
        order.postZ = post.z;
        order.missionA.stage = FlyBack;
        // Notes and goal of the broken-off way are dropped. After FlyBack the move goes through
        // TakeOff and SetOut again, which sets a new goal.
        order.missionA.pending &= ~wayNotes;
        order.flightGoal.reset();
        unit.orders.insert(unit.orders.begin(), std::move(*attack));
        return Next::Stay;
    }

    // Whoever has let itself be drawn away flies back to where it left its way.
    void returnFromAttack() {
        const Order& order = front();
        const RetailGroundPoint post{order.postX, order.postZ};
        // The post is the goal of the move. With a leash of 300 and a way left 500 units before
        // the goal, the unit flies straight on while it is within 100 + 500 = 600 units of the
        // goal, and goes back first when it is farther off.
        if (distance(wholePoint(unit.x, unit.z), post) <= leash() / 3 + distance(order.leashSaved, post))
            return;
        unit.orders.insert(unit.orders.begin(), combat::wayBack(world, unit, order.leashSaved));
    }

    std::int32_t leash() const { return combat::leashOf(*unit.type); }

    // A single point makes a patrol together with the place it begins from.
    Next beginPatrol() {
        // The same test as in takeOff(), whose result can therefore be ignored below. It comes
        // before the queue is changed.
        if (unit.type->maxVelocity <= Fixed() || !unit.type->canFly) return Next::GiveUp;
        // With the points A and B the queue becomes A, B, start, and A gets the mark. When B and
        // the start open in their turn they find the mark and add nothing.
        if (std::ranges::none_of(unit.orders, [](const Order& o) {
                return (o.missionFlags & mission_flag::hasPatrolStart) != 0;
            })) {
            Order start = orderAt(world, unit.x, unit.z);
            start.patrol = true;
            start.convoyId = front().convoyId;
            start.commandId = front().commandId;
            start.missionFlags = mission_flag::flyingPatrolPoint;
            unit.orders.push_back(std::move(start));
        }
        front().missionFlags |= mission_flag::hasPatrolStart;
        takeOff();
        return Next::Advance;
    }

    Next patrolStage(std::uint32_t events) {
        // The goal lies beyond the point, so that the flyer sweeps over it and does not brake.
        constexpr std::int32_t beyond = 320, radius = beyond + 16;
        Order& order = front();
        RetailMissionState& mission = order.missionA;
        switch (AirPatrolStage{mission.stage}) {
            case BeginPatrol:
                return beginPatrol();
            case ForgetOldWay:
                // Sweep looks for an arrival before it calls flyTo(), so an old note has to go
                // here, or the point would count as done at once.
                mission.pending &= ~wayOver;
                return Next::Advance;
            case Sweep: {
                if (events & wayOver) return Next::PointDone;
                const Bam outward = retailDirection((unit.x - order.x).raw(), (unit.z - order.z).raw());
                // The goal is 320 units from the point and the radius is 336, so the point lies 16
                // units inside the circle. Each turn of this stage sets the goal anew from where
                // the unit is now.
                flyTo(flight::passBy(flight::runPoint({order.x, unit.flightHeight, order.z}, outward, beyond),
                                     radius));
                // After a Restart the point goes through beginPatrol again and takes off anew. The
                // mark set there keeps a second start from being added.
                if (needsPad()) return Next::Restart;
                const std::int32_t target = combat::retailHostScan(world, unit);
                if (target == 0 || !combat::retailIssueAutoAttackAllowed(world, unit, target, false)) {
                    wait(mission, wayOver, 30);
                    return Next::Stay;
                }
                // Set before the attack is issued, because the attack may change the queue that
                // this reference leads into.
                wait(mission, 0, 30 + world.gameRand(15));
                combat::retailMissionAttack(world, unit, target, MissionAttack::Flight);
                return Next::Stay;
            }
        }
        return Next::GiveUp;
    }

    Next workPatrolStage(std::uint32_t events) {
        Order& order = front();
        RetailMissionState& mission = order.missionA;
        if (events & pathFailed) {
            wait(mission, 0, 30);
            return Next::Restart;
        }
        switch (WorkPatrolStage{mission.stage}) {
            case OpenWorkPatrol:
                return beginPatrol();
            case LookOnTheWay: {
                if (events & wayOver) return Next::PointDone;
                // The height is measured at the goal, and over water from the surface: ground at
                // 40, sea at 75 and a cruise height of 100 make 175.
                const std::int32_t ground =
                    std::max(groundHeightAt(world.terrain, order.x, order.z), world.terrain.seaLevel);
                flyTo(flight::exactly({order.x, flight::nearHeight(ground + unit.type->cruiseAlt), order.z}));
                wait(mission, wayOver, 45);
                if (needsPad()) return Next::Restart;
                if (world.rules.patrolReclaim && unit.type->builder && unit.type->workerTime > 0)
                    lookForWork();
                return Next::Stay;
            }
        }
        return Next::GiveUp;
    }

    void lookForWork() {
        const std::int32_t found = flyingPatrolLook(world, unit);
        // For these two results the wait that the caller has just set stands.
        if (found == NothingToDo || found == RepairJob) return;
        // The look may have put a job in front, so the wait goes to the first patrol order and not
        // to front(). A reclaim job leaves only the timer to wake it; otherwise its mask is kept.
        const auto patrol = std::ranges::find(unit.orders, true, &Order::patrol);
        if (patrol == unit.orders.end()) return;
        const std::uint32_t events = found == ReclaimJob ? 0 : patrol->missionA.waitMask;
        wait(patrol->missionA, events, 30 + world.gameRand(15));
    }

    bool needsPad() {
        pad = pads::airPadDetour(world, unit);
        if (pad == 0) return false;
        front().flightGoal.reset();
        front().missionA.waitMask = 0;
        return true;
    }

    World& world;
    Unit& unit;
    // 0 while none is wanted. run() returns as soon as it is set.
    std::int32_t pad = 0;  // that it goes to
};

}  // namespace

void tickFlightPatrol(World& world, Unit& unit) { FlightPatrol(world, unit).run(); }

}  // namespace vh::sim::missions
