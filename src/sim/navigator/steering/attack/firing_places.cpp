#include "sim/navigator/steering/attack/firing_places.h"

#include "sim/navigator/arrival/ring_claims.h"
#include "sim/navigator/arrival/ring_walk.h"
#include "sim/navigator/fields/descent.h"
#include "sim/navigator/fields/needs.h"
#include "sim/navigator/rings/reach.h"
#include "sim/navigator/rings/shots.h"
#include "sim/navigator/steering/attack/pressing.h"
#include "sim/navigator/steering/patience.h"

namespace vh::sim::nav {
namespace {

bool needsSpotRoute(const Mover& mover) {
    const Ring& ring = mover.group.ring;
    const std::int32_t slot = mover.member.slot;
    if (!ring.has(slot) || !ring.deep || mover.onGoal() || ring.bands[at(slot)] > band::blind ||
        ring.claimedBy[at(slot)] != mover.unit.id || !stillTarget(mover.world, mover.member))
        return false;
    return lengthSq(positionOf(mover.unit) - Vec{ring.centreX, ring.centreZ}) <=
           square(ring.reach + 2 * mover.body.span());
}

bool straightWayIsQuiet(Mover& mover) {
    RingShots shots(mover.world, mover.group, mover.body);
    const Cell goal = mover.goal();
    return trace(Track(mover.body, exactly(mover.unit), mover.middleOf(goal)), [&](Cell cell) {
        return mover.plane.fitsAt(cell) && (cell == goal || !shots.fromCell(cell));
    });
}

SpotRoute searchWay(Mover& mover) {
    Member& member = mover.member;
    if (member.spotFailCell == mover.here && !(mover.isHeld() && member.restCount % patience::walkRetry == 0))
        return SpotRoute::NoWay;

    RingWalk walk(mover.claimant(), 0);
    for (const RingWalk::Firing firing : {RingWalk::Firing::EndsTheWay, RingWalk::Firing::IsPassed}) {
        if (!walk.run(mover.cell, firing)) return SpotRoute::NotNeeded;
        if (walk.stepsTo(member.goalCell) < 0) continue;
        member.steps = walk.wayTo(member.goalCell);
        member.stepsTicks = 0;
        member.spotCell = member.spotFailCell = noCell;
        return SpotRoute::Around;
    }
    if (ringDeepClaim(mover.claimant(), HeldPlace::GiveUp)) return SpotRoute::NotNeeded;
    member.spotFailCell = mover.here;
    return SpotRoute::NoWay;
}

}  // namespace

bool firesBetterFromHere(const Mover& mover) {
    const Ring& ring = mover.group.ring;
    if (!ring.has(mover.member.slot)) return false;
    if (!ring.clearLineDropped && !(ring.hasBlind && ring.clearLine && mover.member.ringFlag &&
                                    pressHidden(mover.world, mover.unit, mover.member)))
        return false;
    const Unit* const target = targetOf(mover.world, mover.group);
    const std::int64_t reach = target ? reachPx(mover.unit, *target).distance : 0;
    const auto reaches = [&](Vec from) { return lengthSq(positionOf(*target) - from) <= square(reach); };
    return reach > 0 && reaches(positionOf(mover.unit)) && !reaches(mover.body.centreAt(mover.goal()));
}

bool isLevelWithRingPlace(Mover& mover) {
    if (!mover.field || !mover.field->readable() || !mover.group.ring.has(mover.member.slot)) return false;
    const std::int32_t label = mover.goalLabel();
    const Reading own = certainValue(mover.nav, *mover.field, mover.plane, label, mover.here);
    const Reading place = certainValue(mover.nav, *mover.field, mover.plane, label, mover.member.goalCell);
    if (!own.certain || !place.certain) {
        runOnRoute(mover.world, mover.group, RouteNeed::Uncertain);
        return false;
    }
    const std::uint32_t slack = 3 * straightCost * static_cast<std::uint32_t>(mover.body.size());
    return own.value != unreached && place.value != unreached && own.value <= place.value + slack;
}

SpotRoute spotRoute(Mover& mover) {
    if (!needsSpotRoute(mover)) return SpotRoute::NotNeeded;
    if (!straightWayIsQuiet(mover)) return searchWay(mover);
    mover.member.spotFailCell = noCell;
    return SpotRoute::Straight;
}

}  // namespace vh::sim::nav
