#include "sim/navigator/steering/remedies/rest.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/attack/pressing.h"
#include "sim/navigator/steering/field_watch.h"
#include "sim/navigator/steering/motion.h"
#include "sim/navigator/steering/patience.h"

namespace vh::sim::nav {
namespace {

// Returns a digest of where the unit is bound and of who stands on the cells that touch it.
std::uint64_t situationOf(const Mover& mover) {
    const Box own = boxOf(mover.body.at(mover.cell));
    const Box around = own.grown(1).clipped(mover.plane.width, mover.plane.height);
    std::uint64_t digest = hashMix(mover.group.field, mover.member.goalCell);
    for (Cell cell{0, around.minZ}; cell.z <= around.maxZ; ++cell.z)
        for (cell.x = around.minX; cell.x <= around.maxX; ++cell.x)
            if (!own.contains(cell)) digest = hashMix(digest, occAt(mover.world, mover.plane.indexOf(cell)));
    return digest;
}

// Remembers how things are, and returns true when they were the same in the last step. The next full step is
// soon enough for a change of the map: in a war there is one in nearly every tick.
bool nothingChanged(Mover& mover) {
    Member& member = mover.member;
    const Unit& unit = mover.unit;
    const std::uint64_t situation = situationOf(mover);
    const bool same = member.restValid && member.restX == unit.x && member.restZ == unit.z &&
                      member.restHealth == unit.health && member.restHash == situation;
    member.restValid = true;
    member.restX = unit.x;
    member.restZ = unit.z;
    member.restHealth = unit.health;
    member.restHash = situation;
    return same;
}

bool standingIsDue(const Member& member, Tick now) {
    constexpr Tick staleProgress = 90;
    const Tick standing = standingFor(member, now);
    return standing == staleStandDownTicks || standing == standDownTicks ||
           (standing >= knotTicks && standing % patience::knotRetry == 0) ||
           (standing >= staleStandDownTicks && now - member.progressTick == staleProgress);
}

// Returns how many ticks lie at most between the steps of a resting member. Those who let it through a
// passage count on its asking anew each time.
Tick strideOf(const Mover& mover) {
    // Both divide the periods of trades and shoves, which find the member awake.
    constexpr Tick atFirst = 4, afterLongHold = 8;
    const Tick stride = std::max(mover.nav.tuning.restStride, 1U);
    if (stride == 1 || mover.member.admitRef != noVia) return stride;
    return heldFor(mover.member, mover.now) < patience::longHold ? atFirst : afterLongHold;
}

}  // namespace

bool restDue(const Member& member, Tick now) {
    constexpr Tick placePeriod = 20, cutOffPeriod = 4;
    const Tick held = heldFor(member, now);
    const std::uint32_t holds = member.restCount;
    if (now - member.windowTick >= patience::window || now - member.progressTick == patience::contact)
        return true;
    if (member.slot >= 0 && held > 0 && held % placePeriod == 0) return true;
    if (holds == patience::giveWay || holds == patience::press || holds == patience::sidestep ||
        holds == patience::askAside || holds == patience::jamDetour || holds == member.restWake ||
        now == member.flowUntil)
        return true;
    const std::uint32_t sinceWalk = holds % patience::walkRetry;
    if (member.missionKind == MissionKind::Attack && (sinceWalk == 0 || sinceWalk == patience::press))
        return true;
    if (member.cutOff) return (now + static_cast<Tick>(member.unit)) % cutOffPeriod == 0;
    return standKind(member) && standingIsDue(member, now);
}

bool awaitsField(Mover& mover) {
    // Divides the period in which a member without a field looks for a way of its own.
    constexpr Tick period = 6;
    const Member& member = mover.member;
    if (member.state != MemberState::Waiting || mover.unit.speed != Fixed() || mover.readableField() ||
        mover.inFormation() || (mover.now + static_cast<Tick>(member.unit)) % period == 0)
        return false;
    keepDemand(mover);
    mover.member.why = Why::Wait;
    stop(mover.unit);
    return true;
}

bool rests(Mover& mover) {
    Member& member = mover.member;
    if (!mover.isHeld() || hasWaypoint(member) || isPressing(member)) {
        member.restValid = false;
        return false;
    }
    const Tick turn = (mover.now + static_cast<Tick>(member.unit)) % strideOf(mover);
    if (!nothingChanged(mover) || turn == 0 || restDue(member, mover.now)) return false;
    ++member.restCount;
    if (member.reservedCell != noCell) member.reservedTick = mover.now;
    member.why = Why::HoldRest;
    stop(mover.unit);
    return true;
}

}  // namespace vh::sim::nav
