#include "sim/navigator/steering/drive.h"

#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/attack/pressing.h"
#include "sim/navigator/steering/blocked.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/ending/ending.h"
#include "sim/navigator/steering/ending/progress.h"
#include "sim/navigator/steering/field_watch.h"
#include "sim/navigator/steering/lanes/overtaking.h"
#include "sim/navigator/steering/patience.h"
#include "sim/navigator/steering/strides.h"

#include <algorithm>
#include <utility>

namespace vh::sim::nav {
namespace {

constexpr std::int64_t arrivalDistance = 1 << 15;  // Half a map unit.
constexpr std::int32_t gentleTurn = 0x1000, sharpTurn = 0x3000;

std::int32_t turnRateOf(const Unit& unit) {
    const auto rate = static_cast<Bam>(std::max(unit.type->turnRate, unit.type->turnInPlaceRate));
    return std::max(1, saturate32(onTerrain(unit, rate)));
}

// In a formation a dodge is part of the flow, and slowing down for it would ripple back through the crowd.
bool slowsInTurns(const Mover& mover, const Aim& aim) {
    const Member& member = mover.member;
    if (aim.passing || aim.brisk) return false;
    return aim.steers || isPressing(member) ||
           (member.viaCell != noCell && member.viaKind == ViaKind::Flow && !mover.inFormation());
}

// Whatever the manoeuvre, a body that faces far from its way creeps until it has come round: it would be seen
// to slide otherwise. One that sheers off for oncoming traffic has less time for that.
std::int64_t speedCap(const Drive& drive) {
    const std::int32_t turn = slowsInTurns(drive.mover, drive.aim) ? std::abs(drive.turn) : 0;
    if (turn > sharpTurn) return drive.fullSpeed / 8;
    if (angleBetween(drive.mover.unit.heading, drive.bearing) > sharpTurn && !keepsFacing(drive))
        return drive.fullSpeed / (drive.aim.passing ? 2 : 4);
    return turn > gentleTurn ? drive.fullSpeed / 2 : drive.fullSpeed;
}

std::int64_t speedTowards(const Unit& unit, std::int64_t cap) {
    const std::int64_t present = unit.speed.raw();
    const std::int64_t speed = cap >= present
                                   ? std::min(cap, present + onTerrain(unit, unit.type->acceleration.raw()))
                                   : std::max(cap, present - onTerrain(unit, unit.type->brakeRate.raw()));
    return speed > 0 ? speed : std::max<std::int64_t>(1, cap / 8);
}

// A member that would run into a slightly slower one of its owner takes that one's speed, rather than stop
// and start behind it. It overtakes one that is much slower.
void keepHeadway(Drive& drive, std::int64_t cap) {
    Mover& mover = drive.mover;
    const Cell direction = directionOf(drive.way);
    std::int64_t theirs = 0;
    const auto leads = [&](std::int32_t id) {
        const Unit* const other = mover.world.unit(id);
        if (!other || other->owner != mover.unit.owner) return false;
        theirs = other->speed.raw();
        return theirs > 0 && theirs < drive.speed && 2 * theirs >= cap &&
               angleBetween(courseOf(mover.nav, *other), mover.member.courseBase) < eighthTurn;
    };
    for (const std::int32_t ahead : {1, 2}) {
        const Cell cell = mover.cell + direction * ahead;
        if (!anyBody(mover.world, mover.body.at(cell), mover.unit.id, leads)) continue;
        if (!isMuchSlower(theirs, drive.fullSpeed) || !overtakeRoute(drive, cell))
            drive.speed = std::max(theirs, drive.speed / 2);
        return;
    }
}

// Works out how the member drives towards the aim in this tick.
Drive driveTowards(Mover& mover, const Aim& aim) {
    const Unit& unit = mover.unit;
    Member& member = mover.member;
    if (member.courseHeading != unit.heading)
        member.courseBase = member.drift = static_cast<Bam>(unit.heading);
    const Vec way = wayTo(unit, aim.at);
    const Bam bearing = retailDirection(way.x, way.z);
    Drive motion{.mover = mover,
                 .aim = aim,
                 .way = way,
                 .bearing = bearing,
                 .turn = turnBetween(member.courseBase, bearing),
                 .turnRate = turnRateOf(unit),
                 .fullSpeed = speedHere(unit, mover.pace)};
    const std::int64_t cap = speedCap(motion);
    motion.speed = speedTowards(unit, cap);
    if (way != Vec{} && 2 * motion.speed > cap) keepHeadway(motion, cap);
    return motion;
}

}  // namespace

void drive(Mover& mover, const Aim& aim) {
    if (aim.atGoal && lengthOf(wayTo(mover.unit, aim.at)) <= arrivalDistance)
        return complete(mover.world, mover.unit, mover.member, Arrived::AtGoal);

    const Drive motion = driveTowards(mover, aim);
    if (aim.passing) mover.member.aimSource = AimSource::Passing;
    const Vec stride = strideAlong(motion.way, motion.speed);
    const Cell entered = mover.cellAt(movedBy(mover.unit, stride));
    if (entered == mover.cell || mover.canStep(entered - mover.cell))
        return commit(motion, stride, Course::Follows);
    driveBlocked(motion, stride);
}

void keepAim(Mover& mover, const Aim& aim) {
    constexpr std::int32_t nearGoal = 4;  // Cells.
    // Near its goal it looks in every tick whether it has arrived. A formation sets out on its field as one.
    const bool isUnderWay =
        (mover.field || !mover.inFormation()) && cellsBetween(mover.cell, mover.goal()) > nearGoal;
    mover.member.kept = {.from = mover.here,
                         .waypoint = waypointOf(mover.member),
                         .at = aim.at,
                         .pace = mover.pace,
                         .until = isUnderWay ? mover.now + patience::keptAim : 0,
                         .onRoute = mover.readableField() != nullptr,
                         .steers = aim.steers,
                         .passing = aim.passing,
                         .brisk = aim.brisk};
}

bool drivesOn(Mover& mover) {
    Member& member = mover.member;
    const KeptAim& kept = member.kept;
    if (mover.now >= kept.until || member.state != MemberState::Moving || kept.from != mover.here ||
        kept.waypoint != waypointOf(member) || kept.onRoute != (mover.readableField() != nullptr) ||
        isPressing(member))
        return false;
    // Whoever gives it another goal clears its `spotCell`.
    if (kept.waypoint == noCell && member.spotCell != mover.here) return false;

    const Fixed ownPace = std::exchange(mover.pace, std::min(mover.pace, kept.pace));
    const Aim aim{.at = kept.at, .steers = kept.steers, .passing = kept.passing, .brisk = kept.brisk};
    const Drive motion = driveTowards(mover, aim);
    const Vec stride = strideAlong(motion.way, motion.speed);
    if (mover.cellAt(movedBy(mover.unit, stride)) != mover.cell) {
        mover.pace = ownPace;
        return false;
    }
    if (kept.waypoint != noCell) {
        excuseTick(mover);
        ++(member.steps.empty() ? member.viaTicks : member.stepsTicks);
    }
    keepDemand(mover);
    mover.group.stepTick = mover.now;
    commit(motion, stride, Course::Follows);
    return true;
}

}  // namespace vh::sim::nav
