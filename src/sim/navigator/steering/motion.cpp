/*
 * Applies a stride to a unit and brings its course, heading, claim and state into line with it.
 * moveBody comes first and noteMove after it, because noteMove compares the unit's new position
 * with `mover.cell`, which still holds the cell where the step began. Course and heading are
 * separate: the course turns only for an aim that steers, while the body follows a smoothed
 * bearing.
 */
#include "sim/navigator/steering/motion.h"

#include "sim/membership/stamps.h"
#include "sim/navigator/arrival/slots.h"
#include "sim/navigator/steering/course.h"
#include "sim/planes/ground_speed.h"
#include "sim/world/unit_facts.h"

#include <algorithm>

namespace vh::sim::nav {
namespace {

constexpr std::int32_t deadZone = 0x400;  // A smaller turn is left out, so that the body does not twitch.

void turnCourse(const Drive& drive) {
    Bam& course = drive.mover.member.courseBase;
    if (std::abs(drive.turn) > deadZone)
        course = static_cast<Bam>(course + std::clamp(drive.turn, -drive.turnRate, drive.turnRate));
}

// The body follows the mean of the last aims, so that a dodge of a few ticks does not make it twitch.
void turnBody(const Drive& drive) {
    Unit& unit = drive.mover.unit;
    Bam& drift = drive.mover.member.drift;
    // Each tick closes a quarter of the gap: a bearing 0x1000 away moves `drift` by 0x400, then by
    // 0x300. This happens before the return below, so the mean stays current even while the body
    // keeps its facing.
    drift = static_cast<Bam>(drift + turnBetween(drift, drive.bearing) / 4);
    const std::int32_t turn = turnBetween(unit.heading, drift);
    if (std::abs(turn) <= deadZone || keepsFacing(drive)) return;
    // `turnDelta` takes the whole turn that is wanted, while the heading gets no more than
    // `turnRate` of it.
    unit.motion.turnDelta = turn;
    unit.heading = static_cast<Bam>(unit.heading + std::clamp(turn, -drive.turnRate, drive.turnRate));
}

}  // namespace

std::int64_t onTerrain(const Unit& unit, std::int64_t value) {
    // The factor has 16 fraction bits, so a raw 0x8000 makes 500 of 1000. The product is formed in
    // 64 bits before the shift.
    return value * terrainFactor(unit).raw() >> 16;
}

std::int64_t speedHere(const Unit& unit, Fixed speed) {
    // The slope cap applies to the speed that the terrain has already changed, so the order
    // matters.
    return retailGroundPitchCap(Fixed::fromRaw(saturate32(onTerrain(unit, speed.raw()))), unit.motion.pitch)
        .raw();
}

bool keepsFacing(const Drive& drive) {
    const UnitWeapons& weapons = drive.mover.unit.weapons;
    const auto isSet = [](std::int32_t target) { return target != 0; };
    const bool hasTarget = fights(drive.mover.member.missionKind) &&
                           (weapons.slotPointMask != 0 || std::ranges::any_of(weapons.slotTarget, isSet));
    return !drive.aim.steers && (weapons.facingWish >= 0 || hasTarget);
}

bool moveBody(World& world, Unit& unit, Vec stride) {
    const Position before = exactly(unit);
    ground::commitGroundStep(world, unit, groundStepOf(stride), true);
    // A stride that was made only in part still counts as a move.
    return exactly(unit) != before;
}

void stop(Unit& unit) {
    unit.speed = Fixed();
    unit.motion.turnDelta = 0;
}

void noteMove(const Drive& drive, Course course) {
    Mover& mover = drive.mover;
    Unit& unit = mover.unit;
    Member& member = mover.member;
    // The claim changes only with the cell. The aim's own field goes first, and with no readable
    // field the claim stays as it was.
    if (const Cell cell = mover.cellAt(exactly(unit)); cell != mover.cell)
        if (const Field* const field = drive.aim.field ? drive.aim.field : mover.readableField())
            updateClaim(mover.claimant(), field, cell);

    const std::int32_t oldCourse = member.courseBase, oldHeading = unit.heading;
    unit.motion.turnDelta = 0;
    if (course == Course::Follows) {
        if (drive.aim.steers) turnCourse(drive);
        turnBody(drive);
    }
    member.courseHeading = static_cast<Bam>(unit.heading);
    member.turnTick = mover.now;
    // This is how far the course has turned beyond the body: 0x500 against 0x300 leaves 0x200. The
    // old angles are saved above because both turns overwrite them.
    member.turnTotal = turnBetween(oldCourse, member.courseBase) - turnBetween(oldHeading, unit.heading);
    setMoving(mover.nav, member);
}

void setMoving(Navigator& nav, Member& member) {
    // The old state must be tested before it is overwritten, or the stamp of a held unit would
    // stay behind.
    if (member.state == MemberState::Held) unstamp(nav.soft, member.unit);
    member.state = MemberState::Moving;
    member.heldSince = never;
    member.restCount = 0;
}

}  // namespace vh::sim::nav
