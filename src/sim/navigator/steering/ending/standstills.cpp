#include "sim/navigator/steering/ending/standstills.h"

#include "sim/world/unit_facts.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t samePlace = 4;  // Cells. Shuffling about within them gets a unit nowhere.

const Standstill* standstillOf(const Navigator& nav, const Unit& unit) {
    const Standstill* const record = nav.steering.standstills.find(unit.id);
    return record && cellsBetween(cellOf(unit), {record->x, record->z}) <= samePlace ? record : nullptr;
}

// Returns when waiting for this unit last made sense, or 0. It always does for an enemy and a fighting
// friend.
Tick liveTickOf(const Mover& mover, std::int32_t id) {
    const Unit* const other = living(mover.world, id);
    if (!other) return 0;
    if (!mover.world.allied(other->owner, mover.unit.owner)) return mover.now;
    const Member* const member = mover.nav.core.members.find(id);
    if (!member) return 0;
    if (member->state == MemberState::Engaged && member->missionKind == MissionKind::Attack) return mover.now;
    const Standstill* const record = standstillOf(mover.nav, *other);
    // That strangers come and go says nothing: a large body can stand in their traffic for ever. They hand on
    // only what they wait for themselves.
    if (!isMate(mover, id)) return record && record->liveTick > record->since ? record->liveTick : 0;
    if (record) return record->liveTick;
    return member->state == MemberState::Moving ? mover.now : 0;
}

// The step needs all who are in its way to leave, so the one that has stood longest decides. Without any, the
// member waits for its turn at a passage, and knows itself how the traffic there gets on.
Tick liveTickAhead(const Mover& mover, CellIndex wanted) {
    const Bodies blockers = wanted == noCell
                                ? Bodies()
                                : stepBodies(mover.world, mover.unit, mover.cell, mover.plane.cellOf(wanted));
    if (blockers.empty()) return mover.member.admitRef != noVia ? mover.member.liveTick : 0;
    Tick live = mover.now;
    for (const std::int32_t id : blockers) live = std::min(live, liveTickOf(mover, id));
    return live;
}

}  // namespace

Standstill& noteStandstill(Mover& mover, CellIndex wanted) {
    const bool goesOn = standstillOf(mover.nav, mover.unit) != nullptr;
    Standstill& record = mover.nav.steering.standstills.obtain(mover.unit.id);
    if (!goesOn) {
        record.x = mover.cell.x;
        record.z = mover.cell.z;
        record.since = record.liveTick = mover.now;
    }
    record.blockedTick = mover.now;
    record.liveTick = std::max(record.liveTick, liveTickAhead(mover, wanted));
    return record;
}

bool hasStoodInVain(const World& world, const Member& member) {
    const Tick now = world.clock.tick;
    const Standstill* const record = world.navigator->steering.standstills.find(member.unit);
    if (!record || now - record->liveTick <= standDownTicks || member.missionKind == MissionKind::Guard)
        return false;
    const Unit& unit = *world.unit(member.unit);
    return standstillOf(*world.navigator, unit) && now - currentOf(unit).issueTick >= staleStandDownTicks;
}

bool isMate(const Mover& mover, std::int32_t id) {
    const Member* const other = mover.nav.core.members.find(id);
    return other && (other->point == mover.member.point || other->groupId == mover.member.groupId);
}

bool wantsToGoOn(const World& world, const Member& member) {
    constexpr Tick lately = 30;
    if (member.state != MemberState::Held) return !hasStopped(member);
    const Standstill* const record = world.navigator->steering.standstills.find(member.unit);
    return record && world.clock.tick - record->blockedTick <= lately;
}

}  // namespace vh::sim::nav
