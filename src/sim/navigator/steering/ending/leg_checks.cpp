#include "sim/navigator/steering/ending/leg_checks.h"

#include "sim/navigator/members/accepts.h"
#include "sim/navigator/steering/ending/ending.h"
#include "sim/navigator/steering/ending/liveness.h"
#include "sim/navigator/steering/ending/progress.h"
#include "sim/navigator/steering/patience.h"
#include "sim/orders/park_lane.h"
#include "sim/planes/footprint.h"
#include "sim/planes/placement.h"
#include "sim/world/unit_facts.h"

namespace vh::sim::nav {
namespace {

// A member with a place in a layout drives on to it, however near the mission would let it stop.
bool missionIsContent(const Mover& mover) {
    const Member& member = mover.member;
    return mover.rules.accepts && !member.cutOff && (!mover.hasPlace() || mover.point.layout.empty()) &&
           accepts(mover.world, mover.unit, currentOf(mover.unit), member.missionKind);
}

// A unit that was sent out of the way and is stuck has done enough when it has left the spot, or when other
// orders have waited long for it.
bool exitIsDone(const Mover& mover, const Order& order) {
    const Tick still = stillFor(mover.member);
    if (!order.exitSet || still < patience::window) return false;
    const Vec away = positionOf(mover.unit) - Vec{order.exitX.floorInt(), order.exitZ.floorInt()};
    if (std::abs(away.x) >= cellSize * mover.body.x || std::abs(away.z) >= cellSize * mover.body.z)
        return true;
    return &order != &mover.unit.orders.back() && still >= 2 * patience::window;
}

// A new unit that gets no nearer to its parking place stays where it is, unless that is inside its factory.
// In the lane before the door it tries for twice as long.
bool parkingIsDone(const Mover& mover, const RetailParkState& park) {
    constexpr Tick toOwnSpot = 4 * patience::window, underWay = 4 * toOwnSpot;
    const Member& member = mover.member;
    const Unit& unit = mover.unit;
    const Tick still = std::max(stillFor(member), mover.isHeld() ? heldFor(member, mover.now) : 0);
    const Tick limit = park.parkSet ? toOwnSpot : patience::window;
    const bool drivesFast = member.state == MemberState::Moving &&
                            std::int64_t{unit.speed.raw()} * 4 > unit.type->maxVelocity.raw();
    if (still < (park.parkSet && drivesFast ? underWay : limit)) return false;

    const Unit* const factory = living(mover.world, park.targetId);
    if (!factory || !isStructure(*factory->type)) return false;
    if (still < 2 * limit && rirozoParkInLane(park, *factory->type, unit.x, unit.z, *unit.type, 0))
        return false;
    return !overlap(footprintOf(unit), footprintOf(*factory));
}

std::optional<Arrived> earlyArrival(const Mover& mover) {
    if (missionIsContent(mover)) return Arrived::AtGoal;
    if (!mover.rules.standChecks) return std::nullopt;
    const Order& order = currentOf(mover.unit);
    if (exitIsDone(mover, order)) return Arrived::InCrowd;
    if (order.goalArea && parkingIsDone(mover, *order.goalArea)) return Arrived::AtOnce;
    return std::nullopt;
}

void noteNearness(Mover& mover) {
    constexpr std::int64_t noticeable = 8;  // Map units.
    Member& member = mover.member;
    if (member.nearGoal != member.goalCell) {
        member.nearGoal = member.goalCell;
        member.nearDist = unreached;
        forgetBestCell(member);
    }
    const std::int64_t distance = lengthOf(mover.body.centreAt(mover.goal()) - positionOf(mover.unit));
    if (distance + noticeable > member.nearDist) return;
    member.nearDist = static_cast<std::uint32_t>(distance);
    liveGain(mover);
}

// Only for a member that is cut off: its clock lies far behind what every step reads.
bool hasTriedEnough(const Mover& mover) {
    return mover.member.state == MemberState::Trapped || mover.now - mover.member.cutOffTick >= trappedTicks;
}

}  // namespace

bool legIsOver(Mover& mover) {
    Member& member = mover.member;
    if (const std::optional<Arrived> how = earlyArrival(mover)) {
        complete(mover.world, mover.unit, member, *how);
        return true;
    }

    if (!isUnderWay(member)) showLife(member, mover.now);
    member.admitMark = noCell;
    member.admitRef = noVia;
    const bool hasGoal = member.goalCell != noCell;
    if (hasGoal && mover.rules.completes) noteNearness(mover);

    if (member.state == MemberState::Moving && standKind(member) &&
        standingFor(member, mover.now) >= standDownTicks) {
        standDown(mover.world, mover.unit, member);
        return true;
    }
    if (hasGoal && !(member.cutOff && hasTriedEnough(mover))) return false;
    trapped(mover.world, mover.unit, member);
    return true;
}

}  // namespace vh::sim::nav
