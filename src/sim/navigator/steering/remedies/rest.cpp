#include "sim/navigator/steering/remedies/rest.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/motion.h"
#include "sim/navigator/steering/patience.h"

namespace vh::sim::nav {
namespace {

// Returns a digest of who stands on the cells that touch the unit.
std::uint64_t neighbourhoodOf(const Mover& mover) {
    const Box own = boxOf(mover.body.at(mover.cell));
    const Box around = own.grown(1).clipped(mover.plane.width, mover.plane.height);
    std::uint64_t digest = 0x72696E67;  // "ring"
    for (Cell cell{0, around.minZ}; cell.z <= around.maxZ; ++cell.z)
        for (cell.x = around.minX; cell.x <= around.maxX; ++cell.x)
            if (!own.contains(cell)) digest = hashMix(digest, occAt(mover.world, mover.plane.indexOf(cell)));
    return digest;
}

// Remembers how things are, and returns true when they were the same in the last step.
bool nothingChanged(Mover& mover) {
    Member& member = mover.member;
    const Unit& unit = mover.unit;
    const std::uint64_t epoch = mover.nav.ground.staticEpoch, neighbours = neighbourhoodOf(mover);
    const bool same = member.restValid && member.restX == unit.x && member.restZ == unit.z &&
                      member.restHealth == unit.health && member.restEpoch == epoch &&
                      member.restHash == neighbours;
    member.restValid = true;
    member.restX = unit.x;
    member.restZ = unit.z;
    member.restHealth = unit.health;
    member.restEpoch = epoch;
    member.restHash = neighbours;
    return same;
}

bool standingIsDue(const Member& member, Tick now) {
    constexpr Tick staleProgress = 90;
    const Tick standing = standingFor(member, now);
    return standing == staleStandDownTicks || standing == standDownTicks ||
           (standing >= knotTicks && standing % patience::knotRetry == 0) ||
           (standing >= staleStandDownTicks && now - member.progressTick == staleProgress);
}

// Returns how many ticks lie between the steps of a resting member. After a long hold it takes still fewer,
// unless others count on its asking anew each time: those who let it through a passage, or keep off its cell.
Tick strideOf(const Mover& mover) {
    constexpr Tick veryLongHold = 300;
    const Member& member = mover.member;
    const Tick stride = std::max(mover.nav.tuning.restStride, 1U);
    const bool isAwaited = member.admitRef != noVia || member.reservedCell != noCell;
    return heldFor(member, mover.now) >= veryLongHold && !isAwaited ? 2 * stride : stride;
}

}  // namespace

bool restDue(const Member& member, Tick now) {
    constexpr Tick placePeriod = 20, cutOffPeriod = 4;
    const Tick held = heldFor(member, now);
    const std::uint32_t holds = member.restCount;
    if (now - member.windowTick >= patience::window || now - member.progressTick == patience::contact)
        return true;
    if (member.slot >= 0 && held > 0 && held % placePeriod == 0) return true;
    if (holds == patience::sidestep || holds == patience::askAside || holds == patience::jamDetour ||
        holds == member.restWake || now == member.flowUntil)
        return true;
    if (member.cutOff) return (now + static_cast<Tick>(member.unit)) % cutOffPeriod == 0;
    return standKind(member) && standingIsDue(member, now);
}

bool rests(Mover& mover) {
    Member& member = mover.member;
    if (!mover.isHeld() || heldFor(member, mover.now) < patience::longHold || hasWaypoint(member)) {
        member.restValid = false;
        return false;
    }
    const Tick turn = (mover.now + static_cast<Tick>(member.unit)) % strideOf(mover);
    if (!nothingChanged(mover) || turn == 0 || restDue(member, mover.now)) return false;
    ++member.restCount;
    member.why = Why::HoldRest;
    stop(mover.unit);
    return true;
}

}  // namespace vh::sim::nav
