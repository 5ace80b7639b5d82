#include "sim/navigator/steering/attack/under_fire.h"

#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/membership/marks.h"
#include "sim/navigator/arrival/occupants.h"
#include "sim/navigator/arrival/ring_claims.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/rings/reach.h"
#include "sim/navigator/rings/ring_shape.h"
#include "sim/navigator/steering/attack/gap_walk.h"
#include "sim/navigator/steering/attack/pressing.h"
#include "sim/world/unit_facts.h"

#include <algorithm>
#include <ranges>
#include <utility>
#include <vector>

namespace vh::sim::nav {

namespace {

constexpr std::uint8_t mostWalks = 6;
constexpr Tick searchPause = 30;  // Between two searches from one cell.
constexpr Tick giveUpTicks = 30;  // A member that is held so long on its way in fires from where it is.

bool isOnShotWalk(Member& member, CellIndex here) {
    if (member.steps.empty() || member.steps.back() != member.shotWalkEnd || here == member.shotWalkEnd)
        member.shotWalkEnd = noCell;
    return member.shotWalkEnd != noCell;
}

// True for a member that is getting on towards an inner place of a widened ring.
bool isWalkingIn(const Claimant& who, CellIndex here) {
    const Ring& ring = who.group.ring;
    const Member& member = who.member;
    if (ring.deep || !holdsRingPlace(ring, member) || ring.bands[at(member.slot)] != band::firing ||
        here == member.goalCell)
        return false;
    const bool isStuck =
        member.pressX != noPress || member.stillSince != never ||
        (member.state == MemberState::Held && heldFor(member, who.world.clock.tick) >= giveUpTicks);
    const Footprint body = bodyOf(who.plane);
    const Cell place = who.plane.cellOf(member.goalCell);
    return !isStuck && ringInner(ring, body, place) &&
           lengthSq(body.centreAt(place) - middleOf(ring)) < lengthSq(positionOf(who.unit) - middleOf(ring));
}

// True for a member that has stopped to fire right in front of mates that are held up, while there are places
// in the ring to which no way leads any more.
bool plugsTheWay(const Claimant& who) {
    const Ring& ring = who.group.ring;
    const auto isCutOff = [&](std::size_t place) {
        return ring.isBlocked(place) && ring.bands[place] == band::firing &&
               !anyOccupant(who.world, bodyOf(who.plane).at(who.plane.cellOf(ring.cells[place])),
                            [&](std::int32_t id) { return willStay(who.world, id); });
    };
    const auto waits = [&](std::int32_t id) {
        const Member* const mate = who.world.navigator->core.members.find(id);
        return mate && mate->groupId == who.group.id && mate->state == MemberState::Held;
    };
    return anyOccupant(who.world, grownBy(bodyOf(who.plane).at(cellOf(who.unit)), 1), waits) &&
           std::ranges::any_of(std::views::iota(std::size_t{0}, ring.blocked.size()), isCutOff);
}

bool startShotWalk(const Claimant& who, const Unit& target, CellIndex here) {
    Member& member = who.member;
    const Tick now = who.world.clock.tick;
    if (member.shotWalks >= mostWalks || (here == member.shotCell && now - member.shotTick < searchPause))
        return false;
    if (target.type->canFly || !(plugsTheWay(who) || (reachPx(who.unit, target).clearLine &&
                                                      standsInGap(who.plane, cellOf(who.unit)))))
        return false;
    member.shotCell = here;
    member.shotTick = now;

    std::vector<CellIndex> steps = walkOutOfGap(who, target);
    if (steps.empty()) return false;
    ++member.shotWalks;
    member.shotFrom = here;
    member.shotWalkEnd = steps.back();
    member.steps = std::move(steps);
    member.stepsTicks = 0;
    member.spotCell = member.viaCell = noCell;
    member.pressX = noPress;
    return true;
}

}  // namespace

bool walkOnShot(World& world, const Unit& unit) {
    Member* const member = world.navigator ? world.navigator->core.members.find(unit.id) : nullptr;
    if (!member || member->missionKind != MissionKind::Attack || unit.type->moveKind == MoveKind::Naval)
        return false;
    const CellIndex here = indexOf(cellOf(unit), world.terrain.mapWidth);
    if (isOnShotWalk(*member, here)) return true;

    Group& group = world.navigator->core.groups[member->groupId];
    const Unit* const target = group.ring.exists() ? targetOf(world, group) : nullptr;
    if (!target || target->speed > Fixed() || unit.orders.empty() || currentOf(unit).targetId != target->id)
        return false;
    const Claimant who{world, unit, *member, group, plane(world, group.plane)};
    return isWalkingIn(who, here) || startShotWalk(who, *target, here);
}

void noteEngaged(World& world, const Unit& unit) {
    Member* const member = world.navigator ? world.navigator->core.members.find(unit.id) : nullptr;
    if (!member || kindOf(unit) == MissionKind::None) return;
    Navigator& nav = *world.navigator;
    if (nav.core.groups[member->groupId].ring.has(member->slot) &&
        indexOf(cellOf(unit), world.terrain.mapWidth) != member->goalCell) {
        releaseSlot(world, *member);
        markPass(world, unit, member->goalCell);
    }
    member->state = MemberState::Engaged;
    nav.steering.standstills.erase(unit.id);
    if (isPressing(*member)) pressEnd(*member);
    dropReservation(nav, *member);
    // It is no traffic any more, and must not keep the other side out of a passage that has room beside it.
    if (member->openingRef != noVia) dropAdmission(nav, *member);
}

}  // namespace vh::sim::nav
