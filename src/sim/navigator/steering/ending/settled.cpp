#include "sim/navigator/steering/ending/settled.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/members/accepts.h"
#include "sim/navigator/steering/ending/ranks.h"
#include "sim/navigator/steering/patience.h"
#include "sim/world/unit_facts.h"

namespace vh::sim::nav {
namespace {

const Unit* ownUnit(const Mover& mover, std::int32_t id) {
    const Unit* const unit = mover.world.unit(id);
    return unit && unit->owner == mover.unit.owner ? unit : nullptr;
}

// A player who clicks again and again at a place that cannot be reached means one crowd.
bool isAboutTheSame(const CommandKey& a, const CommandKey& b) {
    constexpr std::int64_t idsApart = 90, unitsApart = 512;
    const Vec apart = goalOf(a) - goalOf(b);
    return a.issuer == b.issuer &&
           (a.commandId == b.commandId || (std::abs(std::int64_t{a.commandId} - b.commandId) <= idsApart &&
                                           std::max(std::abs(apart.x), std::abs(apart.z)) <= unitsApart));
}

// Returns the command on which the unit has given up, or null.
const CommandKey* givenUp(const Core& core, const Unit& unit) {
    if (const auto stood = core.stoodDown.find(unit.id); stood != core.stoodDown.end())
        return unit.orders.empty() ? &stood->second : nullptr;
    const Member* const member = core.members.find(unit.id);
    return member && member->cutOff && member->state == MemberState::Trapped ? &member->commandKey : nullptr;
}

}  // namespace

bool contactArrival(const Mover& mover) {
    const Member& member = mover.member;
    if (mover.sinceProgress() < patience::contact || member.cutOff || member.slot != noSlot ||
        !mover.rules.completes || mover.inFormation())
        return false;
    if (lengthSq(mover.body.centreAt(mover.goal()) - positionOf(mover.unit)) > square(mover.body.span()))
        return false;
    const auto sharers = mover.group.targetCounts.find(member.targetCell);
    if (sharers != mover.group.targetCounts.end() && sharers->second > 1) return false;

    const auto isAtRest = [&](std::int32_t id) {
        const Unit* const other = ownUnit(mover, id);
        return other && (other->orders.empty() || hasArrived(currentOf(*other)));
    };
    return anyBody(mover.world, mover.body.at(mover.goal()), member.unit) &&
           anyBody(mover.world, grownBy(mover.body.at(mover.cell), 1), member.unit, isAtRest);
}

bool approachSettled(const Mover& mover) {
    const Vec goal = mover.body.centreAt(mover.goal());
    const std::int64_t ownSq = lengthSq(goal - positionOf(mover.unit));
    return anyBody(mover.world, grownBy(mover.body.at(mover.cell), mover.body.size()), mover.unit.id,
                   [&](std::int32_t id) {
                       const Unit* const other = ownUnit(mover, id);
                       if (!other || lengthSq(goal - positionOf(*other)) >= ownSq) return false;
                       const CommandKey* const key = givenUp(mover.nav.core, *other);
                       return key && isAboutTheSame(*key, mover.member.commandKey);
                   });
}

bool blockedBySettled(const Mover& mover, Cell cell) {
    constexpr Tick followerSettles = 30;
    const Member& member = mover.member;
    return anyBody(mover.world, mover.body.at(cell), member.unit, [&](std::int32_t id) {
        const Member* const other = mover.nav.core.members.find(id);
        if (!other || hasStopped(*other)) return true;
        if (other->state != MemberState::Held) return false;
        const Unit& unit = *mover.world.unit(id);
        if (mover.rules.completes)
            return other->point == member.point && waitOnSpot(mover.world, unit, *other);
        return other->orderKey == member.orderKey && heldFor(*other, mover.now) >= followerSettles &&
               unit.owner == mover.unit.owner;
    });
}

}  // namespace vh::sim::nav
