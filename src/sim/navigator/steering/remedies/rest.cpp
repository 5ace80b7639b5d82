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

// True in the ticks in which one of the member's clocks makes a step do something new.
bool restDue(const Mover& mover) {
    constexpr Tick placePeriod = 20, cutOffPeriod = 4;
    const Member& member = mover.member;
    const Tick now = mover.now, held = heldFor(member, now);
    const std::uint32_t holds = member.restCount;
    if (now - member.windowTick >= patience::window || mover.sinceProgress() == patience::contact)
        return true;
    if (member.slot >= 0 && held > 0 && held % placePeriod == 0) return true;
    if (!mover.groupField && mover.hasTurn(patience::grope)) return true;
    if (holds == patience::giveWay || holds == patience::press || holds == patience::sidestep ||
        holds == patience::askAside || holds == patience::jamDetour || holds == member.restWake ||
        now == member.flowUntil)
        return true;
    const std::uint32_t sinceWalk = holds % patience::walkRetry;
    if (member.missionKind == MissionKind::Attack && (sinceWalk == 0 || sinceWalk == patience::press))
        return true;
    if (member.cutOff) return mover.hasTurn(cutOffPeriod);
    return standKind(member) && standingIsDue(member, now);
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

bool rests(Mover& mover) {
    Member& member = mover.member;
    if (!mover.isHeld() || hasWaypoint(member) || isPressing(member)) {
        member.restValid = false;
        return false;
    }
    if (!nothingChanged(mover) || mover.hasTurn(strideOf(mover)) || restDue(mover)) return false;
    ++member.restCount;
    // Its group is still on the way, and gets a better field as soon as one that drives.
    mover.group.stepTick = mover.now;
    if (member.reservedCell != noCell) member.reservedTick = mover.now;
    member.why = Why::HoldRest;
    stop(mover.unit);
    return true;
}

bool awaitsField(Mover& mover) {
    constexpr Tick period = 6;
    static_assert(patience::grope % period == 0, "it is awake when it looks for a way of its own");
    if (mover.member.state != MemberState::Waiting || mover.unit.speed != Fixed() || mover.readableField() ||
        mover.inFormation() || mover.hasTurn(period))
        return false;
    keepDemand(mover);
    mover.member.why = Why::Wait;
    stop(mover.unit);
    return true;
}

}  // namespace vh::sim::nav
