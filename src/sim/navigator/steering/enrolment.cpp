#include "sim/navigator/steering/enrolment.h"

#include "sim/membership/stamps.h"
#include "sim/navigator/fields/seeds.h"
#include "sim/navigator/members/accepts.h"
#include "sim/navigator/members/following.h"
#include "sim/navigator/members/registration.h"
#include "sim/navigator/steering/motion.h"
#include "sim/world/unit_facts.h"

namespace vh::sim::nav {
namespace {

constexpr Tick reseedPeriod = 16;

bool isStillNeeded(const World& world, const Aside& aside) {
    const Unit* const asker = living(world, aside.forUnit);
    if (aside.expires < world.clock.tick || !asker || asker->orders.empty()) return false;
    if (aside.openingRef == noVia) return indexOf(cellOf(*asker), world.terrain.mapWidth) == aside.forCell;
    const Opening& passage = world.navigator->openings[openingOf(aside.openingRef)];
    return passage.inside[1 - sideOf(aside.openingRef)] != 0;
}

bool mustStandAside(World& world, const Unit& unit) {
    Navigator& nav = *world.navigator;
    if (nav.steering.yields.contains(unit.id) && heldPart(nav, unit)) return true;
    const auto aside = nav.steering.asides.find(unit.id);
    if (aside == nav.steering.asides.end()) return false;
    if (heldPart(nav, unit) && isStillNeeded(world, aside->second)) return true;
    nav.steering.asides.erase(aside);
    return false;
}

// A member that could not reach its goal need not register again while that is plainly still so.
void confirmCutOff(const Plane& plane, Cell cell, Member& member, std::uint64_t epoch) {
    const std::int32_t own = plane.labelAt(cell), wanted = plane.labelAt(member.originCell);
    if (own == noLabel || own != plane.labelAt(member.goalCell) || wanted == noLabel || wanted == own) return;
    member.cutOffEpoch = member.trappedEpoch = epoch;
}

void reviewTrap(const World& world, const Unit& unit, Member& member, const Group& group,
                const Plane& plane) {
    if (trappedReopened(world, unit, member)) {
        const Cell cell = cellOf(unit);
        if (member.goalCell == noCell || !plane.fitsAt(cell) ||
            seedReach(group, plane, plane.indexOf(cell)) != SeedReach::Reachable)
            return;
        member.state = MemberState::Waiting;
    }
    member.trappedEpoch = world.navigator->ground.staticEpoch;
}

// True when the map has changed so that a member without a way may have one now.
bool mayHaveNewWay(World& world, const Unit& unit, Member& member) {
    const std::uint64_t epoch = world.navigator->ground.staticEpoch;
    const auto isOutdated = [&] {
        return (member.cutOff && member.cutOffEpoch != epoch) ||
               (member.state == MemberState::Trapped && member.trappedEpoch != epoch);
    };
    if (!isOutdated()) return false;
    const Group& group = world.navigator->core.groups[member.groupId];
    if (member.cutOff) {
        confirmCutOff(plane(world, group.plane), cellOf(unit), member, epoch);
    } else {
        reviewTrap(world, unit, member, group, plane(world, group.plane));
    }
    return isOutdated();
}

bool losesTrack(World& world, Unit& unit, Member& follower) {
    return world.clock.tick / reseedPeriod != follower.reseedTick / reseedPeriod &&
           !reseed(world, unit, follower, currentOf(unit));
}

}  // namespace

bool standsAside(World& world, Unit& unit) {
    Navigator& nav = *world.navigator;
    if (nav.steering.yields.empty() && nav.steering.asides.empty()) return false;
    Member* const member = nav.core.members.find(unit.id);
    if (!member || !mustStandAside(world, unit)) return false;
    member->why = Why::HoldYielding;
    stop(unit);
    return true;
}

Member* memberForOrder(World& world, Unit& unit) {
    const MissionKind kind = kindOf(unit);
    const bool follows = policy(kind).follows;
    if (!follows && (hasArrived(currentOf(unit)) || currentOf(unit).pathSerial == 0)) return nullptr;

    IdMap<Member>& members = world.navigator->core.members;
    Member* const member = members.find(unit.id);
    const bool serves = member && member->missionKind == kind && member->orderKey == orderKeyOf(unit, kind) &&
                        !(follows && losesTrack(world, unit, *member)) &&
                        !mayHaveNewWay(world, unit, *member);
    if (serves) return member;
    return registerNow(world, unit) ? members.find(unit.id) : nullptr;
}

void beginStep(Mover& mover) {
    Member& member = mover.member;
    member.aimSource = AimSource::None;
    member.stepTick = mover.now;
    if (member.state == MemberState::Engaged) unstamp(mover.nav.soft, member.unit);
}

}  // namespace vh::sim::nav
