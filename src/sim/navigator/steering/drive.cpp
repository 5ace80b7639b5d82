#include "sim/navigator/steering/drive.h"

#include "sim/membership/leaving.h"
#include "sim/membership/stamps.h"
#include "sim/navigator/arrival/slots.h"
#include "sim/navigator/bodies/occupants.h"
#include "sim/navigator/steering/blocked.h"
#include "sim/navigator/steering/course.h"
#include "sim/navigator/steering/dodges.h"
#include "sim/navigator/steering/ending.h"
#include "sim/navigator/steering/overtaking.h"
#include "sim/navigator/steering/pressing.h"
#include "sim/world/unit_facts.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

constexpr std::int64_t arrivalDistance = 1 << 15;  // Half a map unit.
constexpr std::int32_t deadZone = 0x400;  // A smaller turn is left out, so that the body does not twitch.
constexpr std::int32_t gentleTurn = 0x1000, sharpTurn = 0x3000;

std::int64_t onTerrain(const Unit& unit, std::int64_t value) {
    return value * terrainFactor(unit).raw() >> 16;
}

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

std::int64_t speedCap(const Drive& drive) {
    const std::int32_t turn = std::abs(drive.turn);
    if (turn <= gentleTurn || !slowsInTurns(drive.mover, drive.aim)) return drive.fullSpeed;
    return drive.fullSpeed / (turn > sharpTurn ? 8 : 2);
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

bool mayMakeRoom(const Mover& mover, const Aim& aim) {
    const Member& member = mover.member;
    return !mover.nav.steering.reservations.empty() && aim.field && !aim.passing &&
           !fights(member.missionKind) && mover.inFormation() && member.openingRef == noVia &&
           mover.point.meetTick == never && member.aimSource != AimSource::Lane;
}

void turnBody(Unit& unit, std::int32_t turn, std::int32_t rate) {
    if (std::abs(turn) > deadZone)
        unit.heading = static_cast<Bam>(unit.heading + std::clamp(turn, -rate, rate));
    unit.motion.turnDelta = turn;
}

void followCourse(const Drive& drive) {
    Unit& unit = drive.mover.unit;
    Bam& course = drive.mover.member.courseBase;
    if (std::abs(drive.turn) > deadZone)
        course = static_cast<Bam>(course + std::clamp(drive.turn, -drive.turnRate, drive.turnRate));

    const std::int32_t toAim = turnBetween(unit.heading, drive.bearing);
    if (angleBetween(unit.heading, course) > std::max(drive.turnRate, 2 * deadZone))
        return turnBody(unit, toAim, drive.turnRate);
    unit.motion.turnDelta = unit.heading != course ? toAim : 0;
    unit.heading = course;
}

bool isAiming(const Unit& unit, MissionKind kind) {
    const UnitWeapons& weapons = unit.weapons;
    const auto isSet = [](std::int32_t target) { return target != 0; };
    return weapons.facingWish >= 0 ||
           (fights(kind) && (weapons.slotPointMask != 0 || std::ranges::any_of(weapons.slotTarget, isSet)));
}

// During a dodge the body turns to where the last few strides have taken it, if they agree.
void followDrift(const Drive& drive, std::int64_t stride) {
    constexpr std::int64_t leastDrift = 2048;
    Unit& unit = drive.mover.unit;
    const Member& member = drive.mover.member;
    unit.motion.turnDelta = 0;
    if (isAiming(unit, member.missionKind) || 4 * stride < drive.fullSpeed) return;
    const Vec drift{member.avgX.raw(), member.avgZ.raw()};
    const std::int64_t length = lengthOf(drift);
    if (length < leastDrift || 2 * length < member.avgStep.raw()) return;
    const std::int32_t turn = turnBetween(unit.heading, retailDirection(drift.x, drift.z));
    if (std::abs(turn) > deadZone) turnBody(unit, turn, drive.turnRate);
}

void average(Fixed& mean, std::int64_t value) {
    mean += Fixed::fromRaw(saturate32((value - mean.raw()) / 4));
}

}  // namespace

std::int64_t speedHere(const Unit& unit, Fixed speed) {
    return retailGroundPitchCap(Fixed::fromRaw(saturate32(onTerrain(unit, speed.raw()))), unit.motion.pitch)
        .raw();
}

bool moveBody(World& world, Unit& unit, Vec stride) {
    const Position before = exactly(unit);
    ground::commitGroundStep(world, unit, groundStepOf(stride), true);
    return exactly(unit) != before;
}

void setMoving(Navigator& nav, Member& member) {
    if (member.state == MemberState::Held) unstamp(nav.soft, member.unit);
    member.state = MemberState::Moving;
    member.heldSince = never;
    member.restCount = 0;
}

void drive(Mover& mover, const Aim& aim) {
    Unit& unit = mover.unit;
    Member& member = mover.member;
    const Vec way = wayTo(unit, aim.at);
    const std::int64_t distance = lengthOf(way);
    if (aim.atGoal && distance <= arrivalDistance)
        return complete(mover.world, unit, member, Arrived::AtGoal);

    member.courseBase = courseOf(unit, member);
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
    if (distance > 0 && 2 * motion.speed > cap) keepHeadway(motion, cap);
    if (aim.passing) member.aimSource = AimSource::Passing;

    const Vec stride = distance <= motion.speed ? way : way * motion.speed / distance;
    const Cell entered = mover.cellAt(movedBy(unit, stride));
    if (entered == mover.cell || mover.canStep(entered - mover.cell))
        return commit(motion, stride, Course::Follows);
    driveBlocked(motion, stride);
}

void commit(const Drive& drive, Vec stride, Course course) {
    Mover& mover = drive.mover;
    const Position before = exactly(mover.unit);
    const Cell direction = mover.cellAt(movedBy(mover.unit, stride)) - mover.cell;
    if (direction != Cell{} && mayMakeRoom(mover, drive.aim)) {
        if (const std::optional<Vec> round = makeRoom(mover, signsOf(direction), drive.speed)) {
            mover.member.why = Why::Room;
            stride = *round;
            course = Course::Stays;
        }
    }
    if (mover.member.reservedCell != noCell) dropReservation(mover.nav, mover.member);
    mover.unit.speed = Fixed::fromRaw(saturate32(drive.speed));
    if (!moveBody(mover.world, mover.unit, stride)) return holdBlocked(mover, Why::HoldRefused);
    noteMove(drive, before, course);
}

void noteMove(const Drive& drive, Position before, Course course) {
    Mover& mover = drive.mover;
    Unit& unit = mover.unit;
    Member& member = mover.member;
    const Field* const field = drive.aim.field ? drive.aim.field : mover.readableField();
    if (const Cell cell = mover.cellAt(exactly(unit)); field && cell != mover.cell)
        updateClaim(mover.claimant(), field, cell);

    const Vec stride = wayTo(unit, before) * -1;
    const std::int64_t length = lengthOf(stride);
    average(member.avgX, stride.x);
    average(member.avgZ, stride.z);
    average(member.avgStep, length);

    const std::int32_t oldCourse = member.courseBase, oldHeading = unit.heading;
    drive.aim.steers&& course == Course::Follows ? followCourse(drive) : followDrift(drive, length);
    member.courseHeading = static_cast<Bam>(unit.heading);
    member.turnTick = mover.now;
    member.turnTotal = turnBetween(oldCourse, member.courseBase) - turnBetween(oldHeading, unit.heading);
    setMoving(mover.nav, member);
}

}  // namespace vh::sim::nav
