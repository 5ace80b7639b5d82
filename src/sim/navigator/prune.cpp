#include "sim/navigator/prune.h"

#include "sim/membership/kinds.h"
#include "sim/membership/leaving.h"
#include "sim/membership/listing.h"
#include "sim/membership/warming.h"
#include "sim/navigator/ground/planes.h"
#include "sim/navigator/members/registration.h"
#include "sim/navigator/navigator.h"
#include "sim/navigator/steering/ending/ending.h"
#include "sim/navigator/steering/ending/standstills.h"
#include "sim/orders/queue.h"

#include <algorithm>
#include <utility>
#include <vector>

namespace vh::sim::nav {
namespace {

bool isOver(const Unit* unit, const Member& member) {
    return !unit || member.state == MemberState::Done || kindOf(*unit) != member.missionKind ||
           orderKeyOf(*unit, member.missionKind) != member.orderKey;
}

// A follower has no leg that could end, so its order goes.
void giveUp(World& world, Unit& unit, Member& member) {
    if (policy(member.missionKind).completes) return standDown(world, unit, member);
    dropLeg(world, unit);
    leave(world, unit.id);
}

// For a member that has not got going: it has no field yet, or no way.
void watchStuck(World& world, Unit& unit, Member& member) {
    const Tick now = world.clock.tick;
    if (member.stuckSince == never) member.stuckSince = now;
    if (now - member.stuckSince > (member.state == MemberState::Trapped ? trappedTicks : standDownTicks))
        giveUp(world, unit, member);
}

// The field of a group with several seeds leads to the nearest, and that may be somebody else's.
bool isAtWrongSeed(const World& world, const Member& member) {
    constexpr Tick patience = 90;
    return member.slot < 0 && policy(member.missionKind).shares && member.reachedEnd &&
           stillTicks(world, member.unit) >= patience &&
           world.navigator->core.groups[member.groupId].seeds.size() > 1;
}

// A member that drives or queues has compared its order in its last step, and will again in this tick. The
// rest has time, for its clocks run for minutes.
bool canWait(const Member& member, Tick now) {
    constexpr Tick period = 4;
    return (member.state == MemberState::Moving || member.state == MemberState::Held) &&
           now - member.stepTick <= 1 && now - member.registerTick > 1 &&
           (now + static_cast<Tick>(member.unit)) % period != 0;
}

void pruneMember(World& world, Member& member) {
    Navigator& nav = *world.navigator;
    const Tick now = world.clock.tick;
    Unit* const unit = world.unit(member.unit);
    if (isOver(unit, member)) return leave(world, member.unit);
    // Those who registered after it have made its crowd larger.
    if (now - member.registerTick <= 1 && !policy(member.missionKind).follows && member.targetCell != noCell)
        raiseAreaSize(nav, nav.core.groups[member.groupId], member);

    const MemberState state = member.state;
    if (state == MemberState::Moving || state == MemberState::Engaged) member.stuckSince = never;
    if (state == MemberState::Held && hasStoodInVain(world, member)) {
        nav.steering.standstills.erase(member.unit);
        giveUp(world, *unit, member);
    } else if (now - member.stepTick > 1) {
        // It is fighting, paralysed or making way, and that time does not count against it.
        member.liveTick = member.standTick = now;
        member.stuckSince = never;
    } else if (state == MemberState::Fresh || state == MemberState::Waiting ||
               state == MemberState::Trapped) {
        watchStuck(world, *unit, member);
    } else if (policy(member.missionKind).completes &&
               now - std::min(member.standTick, now) > standDownTicks) {
        standDown(world, *unit, member);
    } else if (isAtWrongSeed(world, member)) {
        member.alone = true;
        requestRegister(world, *unit);
    }
}

// A seed that is built over would go on drawing members to the wall before it, away from the seeds that are
// left. Only a ring sorts out such places by itself.
void checkSeeds(World& world, Group& group) {
    Navigator& nav = *world.navigator;
    group.seedEpoch = nav.ground.staticEpoch;
    const Plane& ground = plane(world, group.plane);
    const auto open = std::ranges::count_if(group.seeds, [&](CellIndex seed) { return ground.fitsAt(seed); });
    if (open > 0 && (open == std::ssize(group.seeds) || group.ring.exists())) return;
    closeGroup(nav, group);
    // The group goes with its last member.
    for (const std::int32_t id : std::vector(group.members)) requestRegister(world, *world.unit(id));
}

}  // namespace

void prune(World& world) {
    Navigator& nav = *world.navigator;
    MembersAhead ahead(world, OrderPart::WithRoute, canWait);
    for (Member& member : nav.core.members) {
        ahead.advance();
        if (canWait(member, world.clock.tick)) {
            if (member.state == MemberState::Moving) member.stuckSince = never;
            continue;
        }
        if (!nav.core.isPending(member.unit)) pruneMember(world, member);
    }
    if (std::exchange(nav.core.prunedEpoch, nav.ground.staticEpoch) == nav.ground.staticEpoch) return;
    for (Group& group : nav.core.groups)
        if (group.seedEpoch != nav.ground.staticEpoch) checkSeeds(world, group);
}

}  // namespace vh::sim::nav
