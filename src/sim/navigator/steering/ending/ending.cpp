/*
 * Closes a member's leg and tells its mission the outcome through a bit in the current order's
 * path mission. The endings lead into one another: a cut-off member that arrives goes to trapped,
 * and one found trapped again may stand down. A member whose mission does not complete, or that
 * must let others past, holds instead.
 */
#include "sim/navigator/steering/ending/ending.h"

#include "sim/membership/leaving.h"
#include "sim/membership/marks.h"
#include "sim/navigator/members/accepts.h"
#include "sim/navigator/steering/ending/ranks.h"
#include "sim/navigator/steering/holding.h"
#include "sim/navigator/steering/motion.h"
#include "sim/orders/paths.h"
#include "sim/orders/queue.h"
#include "sim/world/unit_facts.h"

namespace vh::sim::nav {
namespace {

void reportArrival(const World& world, Unit& unit) {
    Order& order = currentOf(unit);
    pathMission(order).pending |= legOver;
    order.pathSerial = 0;
    order.halted = true;
    allowSearch(world, unit);
}

// The mission decides whether to try again.
void handBack(Unit& unit) { pathMission(currentOf(unit)).pending |= mission_event::pathFailed; }

}  // namespace

void complete(World& world, Unit& unit, Member& member, Arrived how) {
    const Policy& rules = policy(member.missionKind);
    if (member.cutOff) return trapped(world, unit, member);
    if (!rules.completes || (how != Arrived::AtOnce && waitOnSpot(world, unit, member)))
        return hold(world, unit, member);

    Navigator& nav = *world.navigator;
    ++(how == Arrived::AtGoal ? nav.stats.arrivals : nav.stats.settledArrivals);
    // A mission that hands back gets pathFailed instead of legOver when it does not accept the
    // spot reached.
    if (rules.handsBack && !accepts(world, unit, currentOf(unit), member.missionKind)) {
        handBack(unit);
    } else {
        reportArrival(world, unit);
    }
    dropClaims(nav, member);
    // Returning before stop leaves the unit's speed and the member's state as they are.
    if (rules.passesOn) return;

    stop(unit);
    member.state = MemberState::Done;
    // Index 2 of three orders passes, as 2 + 1 == 3; at index 1 another order follows, so no
    // anchor is set.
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

void trapped(World& world, Unit& unit, Member& member) {
    Navigator& nav = *world.navigator;
    const Policy& rules = policy(member.missionKind);
    member.why = Why::Trapped;
    stop(unit);
    // The first call marks the state and drops the claims. A later call that finds the state still
    // set may give up the leg.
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
