/*
 * Brings members to rest, either for a tick, as a hold that counts up their patience, or for good,
 * by ending the leg of their order. The mission learns of an ending through pending event bits,
 * for arrival or for failure, and decides what follows. A refused step enters at holdBlocked,
 * which escalates from trading places to untangling and at last to standDown. Whatever ends a leg
 * also drops the member's claims in the navigator.
 */
#include "sim/navigator/steering/ending.h"

#include "sim/ground/steering.h"
#include "sim/membership/leaving.h"
#include "sim/membership/marks.h"
#include "sim/navigator/members/accepts.h"
#include "sim/navigator/steering/knots.h"
#include "sim/navigator/steering/mover.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/pressing.h"
#include "sim/navigator/steering/ranks.h"
#include "sim/navigator/steering/shoving.h"
#include "sim/navigator/steering/standstills.h"
#include "sim/navigator/steering/trades.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/world/unit_facts.h"

namespace vh::sim::nav {
namespace {

constexpr std::uint32_t legOver = mission_event::arrived | mission_event::flightGoalReached;

void reportArrival(const World& world, Unit& unit) {
    Order& order = currentOf(unit);
    pathMission(order).pending |= legOver;
    order.pathSerial = 0;
    order.halted = true;
    allowSearch(world, unit);
}

// The mission decides whether to try again.
void handBack(Unit& unit) { pathMission(currentOf(unit)).pending |= mission_event::pathFailed; }

// The remainder lets the search through at multiples of knotRetry alone, so a long standstill does
// not search for a knot in every tick.
bool knotIsDue(const Member& member, Tick standing) {
    return standing >= knotTicks && standing % patience::knotRetry == 0 && !hasWaypoint(member);
}

// Shoving is tried whenever the knot is not due or yields nothing.
bool untangles(Mover& mover, Cell wanted, Tick standing) {
    return (knotIsDue(mover.member, standing) && knotGiveWay(mover, wanted)) || shovesThrough(mover, wanted);
}

}  // namespace

bool hasArrived(const Order& order) {
    return (pathMission(const_cast<Order&>(order)).pending & legOver) != 0;
}

void stop(Unit& unit) {
    unit.speed = Fixed();
    unit.motion.turnDelta = 0;
}

void hold(World& world, Unit& unit, Member& member) {
    stop(unit);
    // Pressing in returns before the state and the counters below are touched, so such a tick does
    // not use up patience.
    if (pressIn(world, unit, member)) {
        member.why = Why::Press;
        return;
    }
    // Set on entering the hold alone. A search for a detour later moves restWake on, say to 100
    // after a wait of 60 at restCount 40, and a reset in each tick would lose that.
    if (member.state != MemberState::Held) member.restWake = patience::firstDetour;
    if (member.heldSince == never) member.heldSince = world.clock.tick;
    ++member.restCount;
    member.state = MemberState::Held;
}

void hold(Mover& mover, Why why) {
    mover.member.why = why;
    hold(mover.world, mover.unit, mover.member);
}

void holdAfterAsking(Mover& mover) {
    // The hold comes first because it raises restCount, which the restart then clears. In reverse
    // order the count would begin at 1.
    hold(mover, Why::HoldAsk);
    restartHold(mover.member, mover.now);
}

void holdBlocked(Mover& mover, Why why, CellIndex wanted, bool allStale) {
    Member& member = mover.member;
    member.admitMark = wanted;
    Standstill& standstill = noteStandstill(mover, wanted);
    if (wanted != noCell && tradesPlaces(mover, standstill, mover.plane.cellOf(wanted))) return;
    if (!standKind(member)) return hold(mover, why);

    const Tick standing = standingFor(member, mover.now);
    // The reason is stored here because standDown sets none itself.
    if (standing >= (allStale ? staleStandDownTicks : standDownTicks)) {
        member.why = why;
        standDown(mover.world, mover.unit, member);
    } else if (wanted != noCell && untangles(mover, mover.plane.cellOf(wanted), standing)) {
        holdAfterAsking(mover);
    } else {
        hold(mover, why);
    }
}

void waitForField(Mover& mover) {
    mover.member.why = Why::Wait;
    mover.member.state = MemberState::Waiting;
    ground::brakeGround(mover.world, mover.unit);
}

void complete(World& world, Unit& unit, Member& member, Arrived how) {
    const Policy& rules = policy(member.missionKind);
    // A member that is cut off must not report an arrival, so this comes before all else.
    if (member.cutOff) return trapped(world, unit, member);
    if (!rules.completes || (how != Arrived::AtOnce && waitOnSpot(world, unit, member)))
        return hold(world, unit, member);

    Navigator& nav = *world.navigator;
    ++(how == Arrived::AtGoal ? nav.stats.arrivals : nav.stats.settledArrivals);
    // Where the spot is not accepted, the mission gets a failure instead, though the member still
    // ends as Done.
    if (rules.handsBack && !accepts(world, unit, currentOf(unit), member.missionKind)) {
        handBack(unit);
    } else {
        reportArrival(world, unit);
    }
    dropClaims(nav, member);
    // A member that passes on keeps its speed and state, but its claims are gone by now.
    if (rules.passesOn) return;

    stop(unit);
    member.state = MemberState::Done;
    // With three orders, index 2 is the last and leaves an anchor; index 0 does not, as the unit
    // will leave again.
    if (rules.shares && currentIndex(unit) + 1 == unit.orders.size())
        addAnchor(nav, member, unit.owner, indexOf(cellOf(unit), world.terrain.mapWidth));
}

void standDown(World& world, Unit& unit, Member& member) {
    Navigator& nav = *world.navigator;
    ++nav.stats.standDowns;
    stop(unit);
    policy(member.missionKind).handsBack ? handBack(unit) : reportArrival(world, unit);
    nav.core.stoodDown[unit.id] = member.commandKey;
    markWatch(nav, unit.id);
    dropClaims(nav, member);
    member.state = MemberState::Done;
}

// Works in two stages. The first call marks the member and drops its claims; a later one that
// finds it still trapped may stand it down. Other kinds just stay trapped.
void trapped(World& world, Unit& unit, Member& member) {
    Navigator& nav = *world.navigator;
    const Policy& rules = policy(member.missionKind);
    member.why = Why::Trapped;
    stop(unit);
    if (member.state != MemberState::Trapped) {
        ++nav.stats.trapped;
        member.state = MemberState::Trapped;
        member.trappedEpoch = nav.ground.staticEpoch;
        dropClaims(nav, member);
    } else if (rules.completes && (member.cutOff || rules.handsBack)) {
        standDown(world, unit, member);
    }
}

}  // namespace vh::sim::nav
